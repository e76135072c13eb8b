/*
 * Checks the app while it runs in a frame of a clinic's page: where dialogs open, what scrolls,
 * how high the frame is, and whether the session, language and payments survive reloads. Tests on
 * the platform's own origin sign in first and then load the page with the frame, so both share one
 * session. The others go through `runOnOtherSite`, which serves the same clinic page from a second
 * server, and there users sign in inside the frame. Locators on `page` look at the clinic's page
 * or whatever has replaced it, while those on `frame` look inside the app. Positions settle
 * asynchronously, so they are mostly polled.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests({ partitionsStorage: true });

/** Opens a clinic's page with the app in a frame that is as high as the whole list of appointments. */
async function openEmbeddedApp(viewport: typeof phone, route = "#reservations/print/7003") {
  // Signing in happens before the frame exists. The clinic's page has the platform's origin, so
  // the frame finds the session already there. Routes that start with #login skip this, because
  // their tests need a visitor who is signed out.
  const page = await app.open("#login", viewport);
  if (!route.startsWith("#login")) await app.signIn(page);
  const url = `${app.platform.url}/clinic.html`;
  // The clinic's URL is encoded to stay a single query value. The route follows it unencoded,
  // because its # has to start the fragment of the frame's URL.
  const iframeUrl = `/kiv/index.php?parent_location=${encodeURIComponent(url)}${route}`;
  // The platform's server is not asked for this page, as the browser gets the body below instead.
  // The inner `route` is Playwright's request handler and hides the parameter of the same name,
  // which is why `iframeUrl` is built beforehand.
  await page.route(url, (route) =>
    route.fulfill({
      contentType: "text/html",
      body: `<body style="margin:0"><h1>Our clinic</h1><iframe id="kiv_iframe" src="${iframeUrl}" style="width:100%;height:6000px;border:0"></iframe>`,
    }),
  );
  await page.goto(url);
  return { page, frame: page.frameLocator("iframe") };
}

test.each(viewports)("in a high frame on %s a dialog opens in the visible part", async (_, viewport) => {
  app.platform.control({ settings: { displayReservationCancelReason: 1 } });
  const { page, frame } = await openEmbeddedApp(viewport);
  await frame.getByRole("button", { name: "Cancel appointment" }).click();
  const confirmButton = frame.getByRole("dialog").getByRole("button", { name: "Cancel appointment" });
  await confirmButton.waitFor();
  // Read after the dialog has appeared and compared at the end, so the dialog has to reach the
  // middle by its own position and not by scrolling the clinic's page.
  const scrollPosition = await page.evaluate(() => window.scrollY);
  await expect
    .poll(async () => {
      // Playwright measures boxes relative to the window of the outer page, even for elements in a
      // frame. So the dialog, the frame and the viewport can be compared directly.
      const box = await frame.getByRole("dialog").boundingBox();
      // The heading of the clinic's page may still be visible above the frame.
      const visibleTop = Math.max(0, (await page.locator("iframe").boundingBox())?.y ?? 0);
      // Distance between the middle of the dialog and the middle of the visible part. With the
      // frame's top at 80 and a window height of 800, the middle is at 440, and a dialog 300 high
      // at y = 290 gives 0. Without a box the result is null, which fails the comparison, so the
      // poll tries again.
      return box && Math.abs(box.y + box.height / 2 - (visibleTop + viewport.height) / 2);
    })
    .toBeLessThan(viewport === phone ? 40 : 2);
  expect(await page.evaluate(() => window.scrollY)).toBe(scrollPosition);
});

test("a dialog of an older page opens in the visible part of the frame", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const { page, frame } = await openEmbeddedApp(phone, "#login");
  await frame.getByRole("button", { name: "Sign in with SPID" }).click();
  const box = await frame.getByRole("dialog").boundingBox();
  expect(box?.y).toBeGreaterThan(0);
  expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThan(phone.height);
  // The clinic's page may scroll a little to show the dialog, but by less than one screen.
  expect(await page.evaluate(() => window.scrollY)).toBeLessThan(phone.height);
});

test("the warning before the session expires opens in the visible part after the user has scrolled", async () => {
  app.platform.control({ sessionLimits: { idle: 600 } });
  const { page, frame } = await openEmbeddedApp(phone, "#contactus");
  const messageField = frame.getByLabel("Your message");
  await messageField.fill("It hurts");
  // Uses up 575 of the 600 allowed by the idle limit, so the warning is due but the session has
  // not ended.
  await app.advanceTime(575);
  const warning = frame.getByRole("dialog");
  await warning.waitFor();
  await page.evaluate(() => window.scrollTo(0, 3000));
  // The warning already exists as a dialog at this point. The test waits for it to become modal
  // only after the message field has lost the focus.
  await messageField.evaluate((field) => field.blur());
  await frame.locator("dialog:modal").waitFor();
  // The clinic's page makes the frame higher while the dialog is open.
  await page.locator("iframe").evaluate((iframeElement) => Object.assign(iframeElement.style, { height: "9000px" }));
  // A missing box becomes 0 and 0, which fails the first check below, so a warning that has
  // vanished cannot pass.
  const { y = 0, height = 0 } = (await warning.boundingBox()) ?? {};
  expect(y).toBeGreaterThan(0);
  expect(y + height).toBeLessThan(phone.height);
});

// The platform is told to offer reasons and at the same time to answer the request for them with
// an exception. The confirm button in the dialog must still work without a reason.
test("an appointment can be cancelled even if the list of reasons cannot be loaded", async () => {
  app.platform.control({
    settings: { displayReservationCancelReason: 1 },
    fail: [
      { match: "_cancellation_reasons", answer: { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "No" } },
    ],
  });
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  // Several elements may contain the word, and waiting on a locator with more than one match
  // throws, so the first is taken.
  await page
    .getByText(/cancelled/i)
    .first()
    .waitFor();
});

/**
 * Looks only at the top edge of the element, and against the phone's height, so it suits only
 * tests that use `phone`. An element without a box gives NaN, for which both comparisons are
 * false.
 */
const isInViewport = async (locator: Locator) => {
  const y = (await locator.boundingBox())?.y ?? Number.NaN;
  return y > 0 && y < phone.height;
};

test.each(["/kiv/index.php", "/demo/embed.html"])(
  "at %s the list keeps its scroll position when the user returns from an appointment or a search",
  async (url) => {
    const page = await app.open("#login", phone);
    await app.signIn(page);
    await page.goto(`${app.platform.url}${url}#reservations`);
    // The page and the frame offer the same locator methods, so the steps below work for the app
    // on its own and for the embedded one.
    const appFrame = url.startsWith("/demo") ? page.frameLocator("iframe") : page;
    // Counted from 0, so this is the sixteenth card, far enough down that the list has to scroll.
    // Locators search again at each use, so after returning they find the card in the newly shown
    // list.
    const appointmentButton = appFrame.locator(".qv-appointment-card__open").nth(15);
    const bookAgainButton = appFrame.getByRole("button", { name: "Book again" }).nth(3);
    // Three ways back to the list: the browser's history, the app's own link, and a detour through
    // the choice of a new time, which needs two steps back.
    for (const goBack of [
      () => page.evaluate(() => window.history.back()),
      () => appFrame.getByText("Back to appointments").click(),
      async () => {
        await appFrame.getByRole("button", { name: "Change date" }).click();
        await appFrame.getByRole("heading", { name: "Choose a new time" }).waitFor();
        await appFrame.getByRole("button", { name: /^Back/ }).click();
        await appFrame.getByText("Back to appointments").click();
      },
    ]) {
      await appointmentButton.click();
      await appFrame.getByText("Back to appointments").waitFor();
      await goBack();
      await expect.poll(() => isInViewport(appointmentButton)).toBe(true);
    }
    // The same check for a search started from the list, where the browser's history is the way
    // back.
    await bookAgainButton.click();
    await appFrame.getByRole("button", { name: /^Which service/ }).waitFor();
    await page.evaluate(() => window.history.back());
    await expect.poll(() => isInViewport(bookAgainButton)).toBe(true);
  },
);

test("in the clinic's page a long health record keeps its scroll position", async () => {
  app.platform.control({
    healthDocuments: 300,
    settings: { dossierOTPVerification: 0 },
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.goto(`${app.platform.url}/demo/embed.html#dossier`);
  const rows = page.frameLocator("iframe").locator("[data-episode]");
  // Goes down in steps of five rows, from 0 to 100. Each step waits until its row exists, so this
  // also works if rows are added during scrolling.
  for (let row = 0; row <= 100; row += 5) await rows.nth(row).scrollIntoViewIfNeeded();
  await rows.nth(100).click();
  // The list must be gone before going back. Otherwise the check below could pass on the old list,
  // which had never lost its position.
  await rows.first().waitFor({ state: "detached" });
  await page.evaluate(() => window.history.back());
  await expect.poll(() => isInViewport(rows.nth(100))).toBe(true);
});

test("on a phone the app replaces the clinic's page and keeps the user that the link has signed in", async () => {
  app.platform.control({ settings: { letKivIframeBecomeParentOnMobile: 1 } });
  const page = await app.open("", phone);
  // No form is used to sign in here. The token in the clinic's link has to do it, and it must
  // still count after the app has taken over the window.
  const linkQuery = "token=demo-kez111&auth_mode=from_kez111&forcePage=reservations";
  await page.goto(`${app.platform.url}/demo/embed.html?${linkQuery}`);
  // This looks at the URL of the window and not of a frame, so it matches only once the app has
  // replaced the clinic's page.
  await page.waitForURL(/kiv\/index\.php.*#reservations/);
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
});

test("rotating a phone keeps the page and the language of the embedded app", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.goto(`${app.platform.url}/demo/embed.html?lang=en`);
  const frame = page.frameLocator("iframe");
  await getByTestId(frame, "menu-bottom-bar").click();
  await getByTestId(frame, "side-menu-language").click();
  await frame.locator("dialog [value=it]").click();
  await frame.locator("html[lang=it]").waitFor();
  await frame.getByRole("link", { name: "Appuntamenti" }).click();
  const heading = frame.getByRole("heading", { name: "Appuntamenti", exact: true });
  await heading.waitFor();
  // Counts the starts of the app in the platform's log of calls, which shows a reload of the frame
  // even if the page looks the same afterwards.
  const countStarts = () => app.platform.log().filter(({ call }) => call.includes("start_new_kiv")).length;
  const previousStarts = countStarts();
  await page.setViewportSize({ width: phone.height, height: phone.width });
  // The heading is already visible before the rotation, so waiting for it alone would prove
  // nothing. The new start has to be seen first.
  await expect.poll(countStarts).toBe(previousStarts + 1);
  await heading.waitFor();
});

/**
 * Runs a test with the clinic's page on another site, where the browser blocks the frame's cookies and storage. The
 * page tells the frame its URL, unless `passesPageUrl` is false.
 */
async function runOnOtherSite(runTest: (siteUrl: string) => Promise<void>, passesPageUrl = true): Promise<void> {
  const html = await (await fetch(`${app.platform.url}/demo/embed.html`)).text();
  // The text must match the line in the clinic's page exactly, as `replace` leaves the page
  // unchanged if it finds nothing. The check below then fails, so a test cannot run with the wrong
  // kind of page.
  const pageHtml = passesPageUrl ? html : html.replace('query.set("parent_location", location.href);', "");
  expect(pageHtml.includes("parent_location")).toBe(passesPageUrl);
  // The server ignores the path and query and answers each request with the same page. Tests can
  // therefore add any query to the URL, which they do to force a real reload.
  const siteServer = createServer((_, response) => {
    response.setHeader("content-type", "text/html");
    response.end(pageHtml);
  });
  // Port 0 lets the system choose a free port, which can be read from the server once it is
  // listening.
  await new Promise<void>((resolve) => siteServer.listen(0, "127.0.0.1", resolve));
  // The server is closed after a failure too, and the error is still passed on to the test.
  await runTest(`http://127.0.0.1:${(siteServer.address() as AddressInfo).port}/`).finally(() => siteServer.close());
}

/**
 * The distance from the top of the window at which the frame has to come to rest after each step,
 * so that the clinic's header does not cover the app.
 */
const CLINIC_HEADER_HEIGHT_PX = 72;

test.each(viewports)("in the clinic's page each step of a booking on %s scrolls to the top of the app", (_, viewport) =>
  runOnOtherSite(async (siteUrl) => {
    const page = await app.open("#maintenance", viewport);
    const frame = page.frameLocator("iframe");
    // Positions can be fractions of a pixel, so the frame's top is rounded before it is compared
    // with a whole number. NaN equals no expected height, so a missing frame keeps the poll going.
    const [getScrollPosition, getFrameTop] = [
      () => page.evaluate(() => window.scrollY),
      async () => Math.round((await page.locator("iframe").boundingBox())?.y ?? Number.NaN),
    ];
    await page.goto(siteUrl);
    const serviceButton = frame.getByRole("button", { name: /^Which service/ });
    await serviceButton.waitFor();
    expect(await getScrollPosition()).toBe(0);
    await page.evaluate(() => window.scrollTo(0, 600));
    // Allows one animation frame and another 300 ms in which a late scroll by the app would show.
    // The position of 600 chosen by the user must remain.
    await serviceButton.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 300))));
    expect(await getScrollPosition()).toBe(600);

    // The added query makes this a new page load. With a different fragment alone, the browser
    // would stay in the loaded document.
    await page.goto(`${siteUrl}?lang=en#availabilities/query/activityid%3D102`);
    const slotButton = getByTestId(frame, "availabilities-slot-btn").first();
    await slotButton.waitFor();
    await expect.poll(getFrameTop).toBe(CLINIC_HEADER_HEIGHT_PX);
    await slotButton.click();
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByLabel(/^Email or mobile/).fill("patient@demo.example");
    await expect.poll(getFrameTop).toBe(CLINIC_HEADER_HEIGHT_PX);
    await frame.getByRole("button", { name: "Sign in", exact: true }).click();
    const bookButton = getByTestId(frame, "summary-book-btn");
    await bookButton.waitFor();
    await expect.poll(getFrameTop).toBe(CLINIC_HEADER_HEIGHT_PX);
    // The button is at the end of the frame, which grows while content loads. So the test scrolls again before each
    // click.
    const pressBookButton = async () => {
      await page.evaluate(() => window.scrollTo(0, document.body.scrollHeight));
      const isVisible = ((await bookButton.boundingBox())?.y ?? Number.NaN) < viewport.height;
      // The short timeout leaves time for further attempts if the button moves. A failed click
      // becomes its error text, which then appears in the message if the poll gives up.
      return isVisible ? bookButton.click({ timeout: 1000 }).then(() => "pressed", String) : "beyond the window";
    };
    await expect.poll(pressBookButton).toBe("pressed");
    const bookedMessage = frame.getByText("Your appointment is booked.");
    await bookedMessage.waitFor();
    await expect.poll(getFrameTop).toBe(CLINIC_HEADER_HEIGHT_PX);
    expect((await bookedMessage.boundingBox())?.y).toBeGreaterThan(CLINIC_HEADER_HEIGHT_PX);

    // The content becomes higher, as on a phone that is rotated.
    await bookedMessage.evaluate(() => document.documentElement.style.setProperty("font-size", "300%"));
    // The part of the content that the frame cuts off: a body of 2400 in a frame of 1800 gives
    // 600. Zero or less means that everything fits. If the body has no box, NaN keeps the poll
    // waiting.
    const getHiddenHeight = async () => {
      const [contentBox, iframeBox] = [
        await frame.locator("body").boundingBox(),
        await page.locator("iframe").boundingBox(),
      ];
      return (contentBox?.height ?? Number.NaN) - (iframeBox?.height ?? 0);
    };
    await expect.poll(getHiddenHeight).toBeLessThanOrEqual(0);
    // More content is added at the moment when the frame grows.
    const getFrameHeight = async () => (await page.locator("iframe").boundingBox())?.height ?? 0;
    const previousHeight = await getFrameHeight();
    // The first 300 pixels make the frame grow, and its resize event raises the element to 900. A
    // frame that missed the second change would end up about 300 higher, well below the 850
    // required. The listener is added before the height is set, so that it cannot miss the event.
    await bookedMessage.evaluate(() => {
      const lateElement = document.body.appendChild(document.createElement("div"));
      window.addEventListener("resize", () => lateElement.style.setProperty("height", "900px"), { once: true });
      lateElement.style.height = "300px";
    });
    await expect.poll(getFrameHeight).toBeGreaterThan(previousHeight + 850);
  }),
);

test("links in the clinic's page open pages of the app, and its anchors still scroll the page", () =>
  runOnOtherSite(async (siteUrl) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${siteUrl}#find-us`);
    const frame = page.frameLocator("iframe");
    await frame.getByRole("button", { name: /^Which service/ }).waitFor();
    const findUsElement = page.locator("#find-us");
    // A precision of -2 accepts a difference of less than 50 pixels, so the anchor only has to be
    // near the top of the window.
    expect(await findUsElement.boundingBox()).toMatchObject({ y: expect.closeTo(0, -2) });

    // Clicks a real link in the clinic's page, so that the browser and the page's own scripts
    // treat it as they would a user's click.
    const followLink = (route: string) =>
      findUsElement.evaluate((element, href) => {
        const link = Object.assign(document.createElement("a"), { href });
        element.append(link);
        link.click();
      }, route);
    const doctorHeading = frame.getByRole("heading", { name: "Dr. Elena Marchetti" });
    // The second round follows the same links when their routes have been used before and the app
    // shows the search.
    for (const _attempt of ["first", "again"]) {
      await followLink("#find_doctor/resource/301");
      await doctorHeading.waitFor();
      await followLink("#find-us");
      await expect.poll(() => findUsElement.boundingBox()).toMatchObject({ y: expect.closeTo(0, -2) });
      // Following an anchor of the clinic's page must leave the app on the page it was showing.
      expect(await doctorHeading.isVisible()).toBe(true);
      await followLink("#search/query/activityid=201");
      await frame.getByText("Cardiology visit").first().waitFor();
    }
  }));

test("on another site's page the session survives a change of language and a payment", () =>
  runOnOtherSite(async (siteUrl) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${siteUrl}#login`);
    const frame = page.frameLocator("iframe");
    await frame.getByLabel(/^Email or mobile/).fill("petra.lenz@demo.example");
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByRole("button", { name: "Sign in" }).click();
    await getByTestId(frame, "menu-bottom-bar").click();
    await getByTestId(frame, "side-menu-language").click();
    await frame.locator("dialog [value=it]").click();
    await frame.locator("html[lang=it]").waitFor();
    await getByTestId(frame, "menu-bottom-bar").click();
    // The name in the side menu shows that the user is still signed in after the change of
    // language.
    await frame.getByText("Petra Lenz").waitFor();

    // Returning from the payment provider loads the frame again, with a URL without a route.
    await page.goto(`${siteUrl}?again=1`);
    await frame.getByRole("button", { name: /^Which service/ }).waitFor();
    // Evaluated on an element of the frame, so `window` is the frame's own and only the app
    // changes its route. The wait above makes sure that the app has started by then.
    await frame.locator("body").evaluate(() => window.location.assign("#payment/pay/7206/userid/1017"));
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    // A locator on `page` does not look into frames. Finding the button here means that the
    // payment page fills the window instead of the frame.
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goBack();
    await frame.getByText("If you have already paid, please do not pay again").waitFor();
    // The warning must also appear after the user has opened free slots through another link of the clinic.
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goto(`${siteUrl}?again=free#availabilities/query/activityid%3D102`);
    await getByTestId(frame, "availabilities-slot-btn").first().waitFor();
    await frame.locator("body").evaluate(() => window.location.assign("#payment/pay/7206/userid/1017"));
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goBack();
    await frame.getByText("If you have already paid, please do not pay again").waitFor();
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.waitForURL(/reservations.*7206/);
    await frame.getByText("Posture analysis").first().waitFor();

    // Pays by wallet, which the provider's script offers in the frame.
    await page.goto(`${siteUrl}?again=2#payment/pay/7209/userid/1017`);
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await frame.getByRole("button", { name: /wallet/ }).click();
    // The clinic is notified of payments with this card number a minute later.
    await page.getByLabel("Card number").fill("4000 0000 0000 0008");
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.waitForURL(/reservations.*7209/);
    await frame.getByText("Payment being confirmed").waitFor();
    // The marker of the finished payment is removed from the address only after the page has
    // loaded, hence the poll.
    await expect.poll(() => page.url()).not.toContain("payment_end");
    // Covers the clinic's page as well as the frames in it, as `frames()` includes the main frame.
    expect(page.frames().map((frame) => frame.url())).not.toContainEqual(expect.stringContaining("sessionid"));
  }));

// Each row holds the words for the test's name, the route to start from, the button that sends the
// request, and the address to which the visitor must return.
test.each([
  ["the free slots", "availabilities/query/activityid%3D303", "Ask the clinic to contact me", /#availabilities\/query/],
  ["the search", "search/query/activityid%3D303", "Sign in to request an appointment", /#search/],
])(
  "a visitor who signs in externally to send a request returns to %s and is told to enter the request again",
  (_, route, buttonName, expectedUrl) =>
    runOnOtherSite(async (siteUrl) => {
      const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
      app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
      const page = await app.open("#maintenance", phone);
      await page.goto(`${siteUrl}#${route}`);
      const frame = page.frameLocator("iframe");
      await frame.getByRole("button", { name: buttonName }).click();
      await frame.getByRole("button", { name: "Sign in with SPID" }).click();
      await frame.getByRole("button", { name: "demo-identity" }).click();
      // The identity provider's page is looked up in the window, because the sign-in leaves the
      // clinic's page.
      await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
      await page.waitForURL(expectedUrl);
      // The form asks for the values again, because the browser gives the frame separate storage.
      await page.getByText("please enter your details again").waitFor();
      expect(page.url()).not.toContain("unsent");
    }),
);

test.each([
  ["that passes its URL to the frame", true, phone],
  // On a phone the page would scroll inside the frame, because the app does not know the clinic's page.
  ["that does not pass its URL", false, desktop],
])(
  "on another site's page %s the frame is as high as the app, also after choosing a centre",
  (_, passesUrl, viewport) =>
    runOnOtherSite(async (siteUrl) => {
      const page = await app.open("#maintenance", viewport);
      await page.goto(`${siteUrl}?lang=it#find_instances`);
      const frame = page.frameLocator("iframe");
      // For a window of 800, content of 500 expects a frame of 800, and content of 1500 expects
      // one of 1500. A missing frame gives NaN, which is not less than 3, so the poll continues.
      const getFrameHeightDifference = async () => {
        const [contentBox, iframeBox] = [
          await frame.locator("body").boundingBox(),
          await page.locator("iframe").boundingBox(),
        ];
        // The frame is at least as high as the window, so that the clinic's page can always scroll to its top.
        return Math.abs(Math.max(contentBox?.height ?? 0, viewport.height) - (iframeBox?.height ?? Number.NaN));
      };
      await frame.getByRole("link", { name: "Tre Tigli Padova" }).click();
      await frame.getByRole("button", { name: /^Quale prestazione/ }).waitFor();
      await expect.poll(getFrameHeightDifference).toBeLessThan(3);
      await frame.locator("body").evaluate(() => window.location.assign("#find_doctor"));
      // Waits until the frame has clearly outgrown the window. Without this, the next check could
      // compare the heights from before the change of route.
      await expect
        .poll(async () => (await page.locator("iframe").boundingBox())?.height)
        .toBeGreaterThan(viewport.height * 1.2);
      await expect.poll(getFrameHeightDifference).toBeLessThan(3);
      await page.goto(`${siteUrl}?lang=it&again=1#prices`);
      // This page of the app contains a frame of its own, so the clinic's frame must get a useful
      // height from nested content too.
      await frame.locator("iframe").waitFor();
      await expect
        .poll(async () => (await page.locator("iframe").boundingBox())?.height)
        .toBeGreaterThan(viewport.height * 0.8);
    }, passesUrl),
);

test("if the clinic's page does not pass its URL to the frame, the payment provider returns to the app without a frame", () =>
  runOnOtherSite(async (siteUrl) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${siteUrl}#payment/pay/7206/userid/1017`);
    const frame = page.frameLocator("iframe");
    await frame.getByLabel(/^Email or mobile/).fill("petra.lenz@demo.example");
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByRole("button", { name: "Sign in" }).click();
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    // The app now fills the window, where the session from the clinic's frame is not available, so
    // the user signs in a second time before the confirmation appears.
    await app.signIn(page, "petra.lenz");
    await page.getByText("We have received your payment. Thank you.").waitFor();
    expect(page.url()).not.toContain("paid");
  }, false));

test.each(viewports)(
  "on %s the button that closes the app inside a launcher is not covered by anything",
  async (_, viewport) => {
    const page = await app.open("?kivLauncher=web#login", viewport);
    await app.signIn(page);
    // A trial click does all the checks of a real one, including whether the button itself would
    // receive the click, but does not press it. An element lying on top makes it time out.
    await page.getByRole("button", { name: "Close", exact: true }).click({ trial: true });
  },
);
