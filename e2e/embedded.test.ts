import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys({ partitionsStores: true });

/** A page of the clinic with the app in a frame as tall as the whole list of appointments. */
async function embedded(viewport: typeof phone, route = "#reservations/print/7003") {
  const page = await app.open("#login", viewport);
  if (!route.startsWith("#login")) await app.signIn(page);
  const address = `${app.platform.url}/clinic.html`;
  const source = `/kiv/index.php?parent_location=${encodeURIComponent(address)}${route}`;
  await page.route(address, (route) =>
    route.fulfill({
      contentType: "text/html",
      body: `<body style="margin:0"><h1>Our clinic</h1><iframe id="kiv_iframe" src="${source}" style="width:100%;height:6000px;border:0"></iframe>`,
    }),
  );
  await page.goto(address);
  return { page, frame: page.frameLocator("iframe") };
}

test.each(sizes)("in a tall frame on %s a dialog opens where the person looks", async (_, viewport) => {
  app.platform.control({ settings: { displayReservationCancelReason: 1 } });
  const { page, frame } = await embedded(viewport);
  await frame.getByRole("button", { name: "Cancel appointment" }).click();
  const confirm = frame.getByRole("dialog").getByRole("button", { name: "Cancel appointment" });
  await confirm.waitFor();
  const scrolled = await page.evaluate(() => window.scrollY);
  await expect
    .poll(async () => {
      const box = await frame.getByRole("dialog").boundingBox();
      // The clinic's own heading may still be in sight above the frame.
      const top = Math.max(0, (await page.locator("iframe").boundingBox())?.y ?? 0);
      return box && Math.abs(box.y + box.height / 2 - (top + viewport.height) / 2);
    })
    .toBeLessThan(viewport === phone ? 40 : 2);
  expect(await page.evaluate(() => window.scrollY)).toBe(scrolled);
});

test("so does a dialog of a classic page", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const { page, frame } = await embedded(phone, "#login");
  await frame.getByRole("button", { name: "Sign in with SPID" }).click();
  const box = await frame.getByRole("dialog").boundingBox();
  expect(box?.y).toBeGreaterThan(0);
  expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThan(phone.height);
  expect(await page.evaluate(() => window.scrollY)).toBeLessThan(phone.height);
});

test("so does the warning before the session ends, for somebody who has typed and then scrolled", async () => {
  app.platform.control({ sessionLimits: { idle: 600 } });
  const { page, frame } = await embedded(phone, "#contactus");
  const message = frame.getByLabel("Your message");
  await message.fill("It hurts");
  await app.pass(575);
  const warning = frame.getByRole("dialog");
  await warning.waitFor();
  await page.evaluate(() => window.scrollTo(0, 3000));
  await message.evaluate((field) => field.blur());
  await frame.locator("dialog:modal").waitFor();
  // The page behind it has read more.
  await page.locator("iframe").evaluate((around) => Object.assign(around.style, { height: "9000px" }));
  const { y = 0, height = 0 } = (await warning.boundingBox()) ?? {};
  expect(y).toBeGreaterThan(0);
  expect(y + height).toBeLessThan(phone.height);
});

test("a visit can be cancelled although its clinic's reasons cannot be had", async () => {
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
  await page
    .getByText(/cancelled/i)
    .first()
    .waitFor();
});

const isInView = async (part: Locator) => {
  const y = (await part.boundingBox())?.y ?? Number.NaN;
  return y > 0 && y < phone.height;
};

test.each(["/kiv/index.php", "/demo/embed.html"])(
  "at %s whoever comes back from an appointment or a search finds the list where it stood",
  async (address) => {
    const page = await app.open("#login", phone);
    await app.signIn(page);
    await page.goto(`${app.platform.url}${address}#reservations`);
    const place = address.startsWith("/demo") ? page.frameLocator("iframe") : page;
    const entry = place.locator(".qv-appointment-card__open").nth(15);
    const again = place.getByRole("button", { name: "Book again" }).nth(3);
    for (const goBack of [
      () => page.evaluate(() => window.history.back()),
      () => place.getByText("Back to appointments").click(),
      async () => {
        await place.getByRole("button", { name: "Change date" }).click();
        await place.getByRole("heading", { name: "Choose a new time" }).waitFor();
        await place.getByRole("button", { name: /^Back/ }).click();
        await place.getByText("Back to appointments").click();
      },
    ]) {
      await entry.click();
      await place.getByText("Back to appointments").waitFor();
      await goBack();
      await expect.poll(() => isInView(entry)).toBe(true);
    }
    await again.click();
    await place.getByRole("button", { name: /^Which service/ }).waitFor();
    await page.evaluate(() => window.history.back());
    await expect.poll(() => isInView(again)).toBe(true);
  },
);

test("in the clinic's page whoever has read down a long health record comes back to their place in it", async () => {
  app.platform.control({
    healthDocuments: 300,
    settings: { dossierOTPVerification: 0 },
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.goto(`${app.platform.url}/demo/embed.html#dossier`);
  const rows = page.frameLocator("iframe").locator("[data-episode]");
  for (let read = 0; read <= 100; read += 5) await rows.nth(read).scrollIntoViewIfNeeded();
  await rows.nth(100).click();
  await rows.first().waitFor({ state: "detached" });
  await page.evaluate(() => window.history.back());
  await expect.poll(() => isInView(rows.nth(100))).toBe(true);
});

test("on a phone the app takes the clinic's page over, with whom its link has signed in", async () => {
  app.platform.control({ settings: { letKivIframeBecomeParentOnMobile: 1 } });
  const page = await app.open("", phone);
  const link = "token=demo-kez111&auth_mode=from_kez111&forcePage=reservations";
  await page.goto(`${app.platform.url}/demo/embed.html?${link}`);
  await page.waitForURL(/kiv\/index\.php.*#reservations/);
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
});

test("a phone that is turned keeps the page and the language of the app in a frame", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.goto(`${app.platform.url}/demo/embed.html?lang=en`);
  const frame = page.frameLocator("iframe");
  await hook(frame, "menu-bottom-bar").click();
  await hook(frame, "side-menu-language").click();
  await frame.locator("dialog [value=it]").click();
  await frame.locator("html[lang=it]").waitFor();
  await frame.getByRole("link", { name: "Appuntamenti" }).click();
  const title = frame.getByRole("heading", { name: "Appuntamenti", exact: true });
  await title.waitFor();
  const starts = () => app.platform.log().filter(({ call }) => call.includes("start_new_kiv")).length;
  const before = starts();
  await page.setViewportSize({ width: phone.height, height: phone.width });
  await expect.poll(starts).toBe(before + 1);
  await title.waitFor();
});

/** The clinic's page on a site to which the app's host is a stranger: the browser refuses the frame's cookies and stores. */
async function withForeignSite(visit: (address: string) => Promise<void>, namesItself = true): Promise<void> {
  const html = await (await fetch(`${app.platform.url}/demo/embed.html`)).text();
  const page = namesItself ? html : html.replace('query.set("parent_location", location.href);', "");
  expect(page.includes("parent_location")).toBe(namesItself);
  const site = createServer((_, answer) => {
    answer.setHeader("content-type", "text/html");
    answer.end(page);
  });
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  await visit(`http://127.0.0.1:${(site.address() as AddressInfo).port}/`).finally(() => site.close());
}

/** As high as the header that stays on top of the clinic's page. */
const HEADER = 72;

test.each(sizes)("in the clinic's page each step on %s begins where the app begins", (_, viewport) =>
  withForeignSite(async (site) => {
    const page = await app.open("#maintenance", viewport);
    const frame = page.frameLocator("iframe");
    const [scrolled, top] = [
      () => page.evaluate(() => window.scrollY),
      async () => Math.round((await page.locator("iframe").boundingBox())?.y ?? Number.NaN),
    ];
    await page.goto(site);
    const service = frame.getByRole("button", { name: /^Which service/ });
    await service.waitFor();
    expect(await scrolled()).toBe(0);
    await page.evaluate(() => window.scrollTo(0, 600));
    await service.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 300))));
    expect(await scrolled()).toBe(600);

    await page.goto(`${site}?lang=en#availabilities/query/activityid%3D102`);
    const time = hook(frame, "availabilities-slot-btn").first();
    await time.waitFor();
    await expect.poll(top).toBe(HEADER);
    await time.click();
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByLabel(/^Email or mobile/).fill("patient@demo.example");
    await expect.poll(top).toBe(HEADER);
    await frame.getByRole("button", { name: "Sign in", exact: true }).click();
    const book = hook(frame, "summary-book-btn");
    await book.waitFor();
    await expect.poll(top).toBe(HEADER);
    // Its bar stands at the end of the frame, which grows with what arrives: whoever was about to press scrolls again.
    const press = async () => {
      await page.evaluate(() => window.scrollTo(0, document.body.scrollHeight));
      const isInSight = ((await book.boundingBox())?.y ?? Number.NaN) < viewport.height;
      return isInSight ? book.click({ timeout: 1000 }).then(() => "pressed", String) : "beyond the window";
    };
    await expect.poll(press).toBe("pressed");
    const booked = frame.getByText("Your appointment is booked.");
    await booked.waitFor();
    await expect.poll(top).toBe(HEADER);
    expect((await booked.boundingBox())?.y).toBeGreaterThan(HEADER);

    // The same content takes more room, as on a phone that is turned.
    await booked.evaluate(() => document.documentElement.style.setProperty("font-size", "300%"));
    const hidden = async () => {
      const [own, around] = [await frame.locator("body").boundingBox(), await page.locator("iframe").boundingBox()];
      return (own?.height ?? Number.NaN) - (around?.height ?? 0);
    };
    await expect.poll(hidden).toBeLessThanOrEqual(0);
    // More arrives in the very moment in which the frame grows.
    const height = async () => (await page.locator("iframe").boundingBox())?.height ?? 0;
    const before = await height();
    await booked.evaluate(() => {
      const late = document.body.appendChild(document.createElement("div"));
      window.addEventListener("resize", () => late.style.setProperty("height", "900px"), { once: true });
      late.style.height = "300px";
    });
    await expect.poll(height).toBeGreaterThan(before + 850);
  }),
);

test("links of the clinic's page open the app's pages, and those to a place of the page go there", () =>
  withForeignSite(async (site) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${site}#find-us`);
    const frame = page.frameLocator("iframe");
    await frame.getByRole("button", { name: /^Which service/ }).waitFor();
    const place = page.locator("#find-us");
    expect(await place.boundingBox()).toMatchObject({ y: expect.closeTo(0, -2) });

    const follow = (route: string) =>
      place.evaluate((element, href) => {
        const link = Object.assign(document.createElement("a"), { href });
        element.append(link);
        link.click();
      }, route);
    const doctor = frame.getByRole("heading", { name: "Dr. Elena Marchetti" });
    for (const _time of ["first", "again"]) {
      await follow("#find_doctor/resource/301");
      await doctor.waitFor();
      await follow("#find-us");
      await expect.poll(() => place.boundingBox()).toMatchObject({ y: expect.closeTo(0, -2) });
      expect(await doctor.isVisible()).toBe(true);
      await follow("#search/query/activityid=201");
      await frame.getByText("Cardiology visit").first().waitFor();
    }
  }));

test("on another site's page the session outlasts a change of language and a payment", () =>
  withForeignSite(async (site) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${site}#login`);
    const frame = page.frameLocator("iframe");
    await frame.getByLabel(/^Email or mobile/).fill("petra.lenz@demo.example");
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByRole("button", { name: "Sign in" }).click();
    await hook(frame, "menu-bottom-bar").click();
    await hook(frame, "side-menu-language").click();
    await frame.locator("dialog [value=it]").click();
    await frame.locator("html[lang=it]").waitFor();
    await hook(frame, "menu-bottom-bar").click();
    await frame.getByText("Petra Lenz").waitFor();

    // The way back from the provider builds the frame anew, in an address without a route.
    await page.goto(`${site}?again=1`);
    await frame.getByRole("button", { name: /^Which service/ }).waitFor();
    await frame.locator("body").evaluate(() => window.location.assign("#payment/pay/7206/userid/1017"));
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goBack();
    await frame.getByText("If you have already paid, please do not pay again").waitFor();
    // Another of the clinic's links is followed. The same where the clinic's page has begun with free times
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goto(`${site}?again=free#availabilities/query/activityid%3D102`);
    await hook(frame, "availabilities-slot-btn").first().waitFor();
    await frame.locator("body").evaluate(() => window.location.assign("#payment/pay/7206/userid/1017"));
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).waitFor();
    await page.goBack();
    await frame.getByText("If you have already paid, please do not pay again").waitFor();
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.waitForURL(/reservations.*7206/);
    await frame.getByText("Posture analysis").first().waitFor();

    // A wallet behind a form that the provider's script has drawn in the frame
    await page.goto(`${site}?again=2#payment/pay/7209/userid/1017`);
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await frame.getByRole("button", { name: /wallet/ }).click();
    // The clinic hears of the money a minute later.
    await page.getByLabel("Card number").fill("4000 0000 0000 0008");
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.waitForURL(/reservations.*7209/);
    await frame.getByText("Payment being confirmed").waitFor();
    await expect.poll(() => page.url()).not.toContain("payment_end");
    expect(page.frames().map((one) => one.url())).not.toContainEqual(expect.stringContaining("sessionid"));
  }));

test.each([
  ["the free times", "availabilities/query/activityid%3D303", "Ask the clinic to contact me", /#availabilities\/query/],
  ["the search", "search/query/activityid%3D303", "Sign in to request an appointment", /#search/],
])("whoever signs on elsewhere to ask the clinic comes back to %s and reads on", (_, route, ask, place) =>
  withForeignSite(async (site) => {
    const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
    app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
    const page = await app.open("#maintenance", phone);
    await page.goto(`${site}#${route}`);
    const frame = page.frameLocator("iframe");
    await frame.getByRole("button", { name: ask }).click();
    await frame.getByRole("button", { name: "Sign in with SPID" }).click();
    await frame.getByRole("button", { name: "demo-identity" }).click();
    await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
    await page.waitForURL(place);
    // Browsers give the frame stores of its own.
    await page.getByText("please enter your details again").waitFor();
    expect(page.url()).not.toContain("unsent");
  }),
);

test("on another site's page the frame is as tall as the app, also after a centre was chosen", () =>
  withForeignSite(async (site) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${site}?lang=it#find_instances`);
    const frame = page.frameLocator("iframe");
    const gap = async () => {
      const [own, around] = [await frame.locator("body").boundingBox(), await page.locator("iframe").boundingBox()];
      // The clinic's page can always bring the beginning of the frame to its upper edge.
      return Math.abs(Math.max(own?.height ?? 0, phone.height) - (around?.height ?? Number.NaN));
    };
    await frame.getByRole("link", { name: "Tre Tigli Padova" }).click();
    await frame.getByRole("button", { name: /^Quale prestazione/ }).waitFor();
    await expect.poll(gap).toBeLessThan(3);
    await page.goto(`${site}?lang=it&again=1#prices`);
    await frame.locator("iframe").waitFor();
    await expect
      .poll(async () => (await page.locator("iframe").boundingBox())?.height)
      .toBeGreaterThan(phone.height * 0.8);
  }));

test("a frame that does not know its page leads from a payment to the app's own page, which thanks after the sign-in", () =>
  withForeignSite(async (site) => {
    const page = await app.open("#maintenance", phone);
    await page.goto(`${site}#payment/pay/7206/userid/1017`);
    const frame = page.frameLocator("iframe");
    await frame.getByLabel(/^Email or mobile/).fill("petra.lenz@demo.example");
    await frame.locator("input[type=password]").fill("demo-clinic");
    await frame.getByRole("button", { name: "Sign in" }).click();
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await app.signIn(page, "petra.lenz");
    await page.getByText("Your payment has arrived. Thank you.").waitFor();
    expect(page.url()).not.toContain("paid");
  }, false));

test.each(sizes)("on %s an old launcher's close button can be pressed", async (_, viewport) => {
  const page = await app.open("?kivLauncher=web#login", viewport);
  await app.signIn(page);
  await page.getByRole("button", { name: "Close", exact: true }).click({ trial: true });
});
