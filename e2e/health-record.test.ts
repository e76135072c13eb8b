/*
 * Runs the health record in a browser against a simulated platform, from activation and sign-in to
 * payment, sharing and sign-out. Most tests are repeated for two implementations, the classic and
 * the newer record, whose differences in routes and steps are kept in page objects. A typical test
 * first configures the platform through `app.platform.control`, then opens a record and enters the
 * code, and finally compares visible texts and the hash of the address. The order matters: a
 * setting that should affect the first requests has to be made before the page is opened. Time is
 * moved forward artificially, so that expiry can be tested without waiting.
 */
import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { demoVerificationCode } from "../platform/demo/people.ts";
import {
  classicRecordPageObject,
  type HealthRecordPageObject,
  healthRecordPageObjects,
  newerRecordPageObject,
  versionsAndViewports,
} from "./health-record.ts";
import { simulatePhoneShell } from "./phone-shell.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  phone,
  setUpBrowserTests,
  waitForAnimations,
} from "./setup.ts";

const app = setUpBrowserTests();

/**
 * `exact` applies only to names given as strings. Playwright ignores it for a regular expression,
 * which therefore needs its own anchors, as in /^Pay €/.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/** Waits for a route of Anna's record. `route` is the part after her id. */
const waitForRoute = (page: Page, route: string) =>
  page.waitForURL((currentUrl) => currentUrl.hash === `#${ANNA_ROUTE}${route}`);
/**
 * `waitForRoute` above may use this constant, because it reads it only when it is called. With the
 * route "/documents/9201" it expects exactly "#dossier/user/1001/documents/9201", so a longer or
 * shorter hash does not match.
 */
const ANNA_ROUTE = "dossier/user/1001";

/**
 * Requires the full height of the element to be visible: a row cut off at the top or bottom edge
 * counts as outside. The result is a snapshot, so callers either poll it or wait for animations
 * first.
 */
const isInViewport = (locator: Locator) =>
  locator.evaluate((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return top >= 0 && bottom <= window.innerHeight;
  });

/** Marks health records as activated, so that the tests can skip the steps of the activation. */
const activateRecords = (...userIds: string[]) => {
  const activatedFields = { dossier_privacy: 1, dossier_strong_auth: 1 };
  // For the ids "1001" and "1002" this sends `{ people: { "1001": {...}, "1002": {...} } }` with
  // the same two fields for both.
  app.platform.control({ people: Object.fromEntries(userIds.map((id) => [id, activatedFields])) });
};

/**
 * Needs a page that shows the code form or is about to, because `fill` waits for the field. The
 * exact label keeps "Code" from also matching "Passcode". It returns after the click, so the
 * caller has to wait for the page that follows.
 */
async function enterCode(page: Page): Promise<void> {
  await page.getByLabel("Code", { exact: true }).fill(demoVerificationCode);
  await button(page, "Continue").click();
}

/** Opens Anna's record, or a route in it, and enters the code. */
async function openHealthRecord({ query }: HealthRecordPageObject, route = "", viewport = desktop): Promise<Page> {
  // Besides Anna's own record this activates the others that tests visit later, so that no
  // activation step gets in the way.
  activateRecords("1001", "1002", "1003", "1012");
  // An empty route opens "#dossier" and leaves it to the app to choose the record, whereas
  // "/documents/9201" opens "#dossier/user/1001/documents/9201". The sign-in therefore starts from
  // the requested address, and the app has to remember it.
  const page = await app.open(`${query}#${route ? ANNA_ROUTE + route : "dossier"}`, viewport);
  await app.signIn(page);
  await enterCode(page);
  return page;
}

/**
 * Takes the whole route, unlike `waitForRoute`, which adds Anna's part itself. If only the hash
 * differs from the current address, the browser does not load the document again, so the state of
 * the app is kept.
 */
const goTo = (page: Page, { query }: HealthRecordPageObject, route: string) =>
  page.goto(`${app.platform.url}/kiv/index.php${query}#${route}`);

test.each(versionsAndViewports)(
  "a patient activates %s and opens a result, starting from the menu",
  async (_, pageObject, viewport) => {
    const page = await app.open(`${pageObject.query}#login`, viewport);
    await app.signIn(page);
    // The entry may be a link or a button, depending on the version and the screen. `first` is
    // needed because Playwright refuses to click if both match.
    await page.getByRole("link", { name: "Health record" }).or(button(page, "Health record")).first().click();
    await page.getByLabel(/I have read the terms/).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await pageObject.acceptTerms(page);
    await page.getByLabel("Report number").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await pageObject.enterWrongThenRightNumber(page);
    const code = page.getByLabel("Code", { exact: true });
    // The page is covered until the code has been sent.
    await page.getByText("We have sent a code").waitFor();
    // On a phone the menu is visible for patients who cannot enter a code now.
    if (viewport === phone) await getByTestId(page, "menu-bottom-bar").waitFor();
    await code.pressSequentially("111111");
    await code.press("Enter");
    // The field is emptied after a wrong code, so that the next one can be typed at once.
    await expect.poll(() => code.inputValue()).toBe("");
    // Types without naming a field, so this works only if the focus is still in the emptied code
    // field.
    await page.keyboard.type(demoVerificationCode);
    await page.keyboard.press("Enter");

    await waitForRoute(page, pageObject.episodeListRoute);
    await page.getByText("Cholesterol test").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await pageObject.openResult(page);
    await button(page, "Open").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await button(page, "Open").click();
    // "attached" asks only that the text exists in the document, not that it is visible. The same
    // state is used wherever a test checks the content of an opened file.
    await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
    await expectAccessibleWithoutOverflow(page);

    // Going back shows the previous pages, but never the code form.
    for (const route of pageObject.backRoutes) {
      // Each step waits for its route before the next one, because two quick steps back could skip
      // a page unnoticed. `backRoutes` must therefore list the routes in the order in which going
      // back reaches them.
      await page.goBack();
      await waitForRoute(page, route);
    }
    await page.getByText("Cholesterol test").waitFor();
  },
);

test.each(healthRecordPageObjects)("each page of %s shows the same content after a reload", async (_, pageObject) => {
  const page = await openHealthRecord(pageObject);
  await page.getByText("Cholesterol test").waitFor();
  // The keys are routes below Anna's record, and each value is a text that proves that the page
  // has loaded.
  for (const [route, text] of Object.entries(pageObject.textsByRoute)) {
    await goTo(page, pageObject, ANNA_ROUTE + route);
    await page.getByText(text).first().waitFor();
    await page.reload();
    await page.getByText(text).first().waitFor();
    // Checked last, because a reload that led to another page with the same text would otherwise
    // go unnoticed.
    await waitForRoute(page, route);
  }
});

test("links to pages of the classic record open the corresponding pages of the newer one", async () => {
  const page = await openHealthRecord(newerRecordPageObject);
  // Each key is a route of the classic record, followed by the expected newer route and a text of
  // that page. The empty route in the first entry stands for the start of the record, so
  // "/timeline" has to end at "#dossier/user/1001".
  const newRoutesByOldRoute = {
    "/timeline": ["", "Cholesterol test"],
    "/timeline/tag/Lungs": ["/tags/Lungs", "Chest X-ray"],
    "/timeline/tag/Lungs/episodes/8304": ["/tag/Lungs/episode/8304", "Copy of your file"],
    "/timeline/tag/Lungs/episodes/8304/documents/9201": ["/tag/Lungs/documents/9201", "Send this document"],
    "/sendByEmail/9201": ["/documents/9201", "Send this document"],
  };
  for (const [route, [expectedRoute = "", text = ""]] of Object.entries(newRoutesByOldRoute)) {
    await goTo(page, newerRecordPageObject, ANNA_ROUTE + route);
    await page.getByText(text).first().waitFor();
    await waitForRoute(page, expectedRoute);
  }
});

test.each(healthRecordPageObjects)(
  "when the session has expired, %s does not report a wrong code and opens the requested document after the sign-in",
  async (_, pageObject) => {
    const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Not logged in" } as const;
    // Set before the page is opened, so that the first code entered by `openHealthRecord` meets
    // the expired session. The code entered after the second sign-in has to be accepted, so the
    // test relies on the failure not being repeated.
    app.platform.control({ fail: [{ match: "_dossier_otp_verification", answer: response }] });
    const page = await openHealthRecord(pageObject, "/documents/9201");
    await page.getByText("you were signed out").waitFor();
    await app.signIn(page);
    await enterCode(page);
    await waitForRoute(page, "/documents/9201");
  },
);

test("in the phone app face recognition replaces the code for the health record, but a renewed session needs the code once", async () => {
  activateRecords("1001");
  app.platform.control({ settings: { enableBiometricRecognition: 1 } });
  // The simulated shell needs an existing page, so the app is first opened on a route outside the
  // record. The call then returns the start of the address under which the app runs inside the
  // shell.
  const page = await app.open("#maintenance", phone);
  await page.goto(`${await simulatePhoneShell(page, app.platform)}${newerRecordPageObject.query}#dossier`);
  await app.signIn(page);
  await enterCode(page);
  await button(page, "Use face or fingerprint").click();
  const result = page.getByText("Cholesterol test");
  await result.waitFor();
  // 40 minutes are longer than the half hour after which other tests have to enter a new code, so
  // here face recognition must have replaced it. Three hours need the code, and the last row
  // checks that entering it once is enough for the next absence.
  for (const [secondsAway, needsCode] of [
    [40 * 60, false],
    [3 * 3600, true],
    [40 * 60, false],
  ] as const) {
    await page.getByRole("link", { name: "Home" }).click();
    // Makes sure that the old list is gone. Otherwise the wait at the end of the loop could find
    // the text from before the absence.
    await result.waitFor({ state: "detached" });
    await app.hideAndReturn(page, secondsAway);
    await page.getByRole("link", { name: "Health record" }).click();
    // When no code is expected, a code form that appears anyway keeps the result hidden, and the
    // next wait fails.
    if (needsCode) await enterCode(page);
    await result.waitFor();
  }
});

test.each(versionsAndViewports)(
  "a long list of %s keeps its scroll position when the patient returns",
  async (_, pageObject, viewport) => {
    // Must come before the record is opened, because a short list would fit on the screen and have
    // no scroll position to lose.
    app.platform.control({ healthDocuments: 100 });
    const page = await openHealthRecord(pageObject, "", viewport);
    const row = page.getByText("Dr. Elena Marchetti");
    const waitForDetailPage = () => page.waitForURL(/(episodes|documents)\/\d+$/);
    await row.waitFor();
    // Proves that the row starts outside the screen. Without this, the later checks could pass
    // without any scrolling having been restored. The click below scrolls to the row by itself.
    expect(await isInViewport(row)).toBe(false);
    await row.click();
    await waitForDetailPage();
    // The detail page must start at its top and not take over the scroll position of the list.
    await expect.poll(() => isInViewport(page.getByRole("heading", { level: 1 }))).toBe(true);
    await page.goBack();
    await row.waitFor();
    await expect.poll(() => isInViewport(row)).toBe(true);
    await page.goForward();
    await waitForDetailPage();
    // The back button of the page has the same effect as going back in the browser.
    await page.locator(viewport === phone ? ".qv-page-action-action" : ".ui-back-button").click();
    await row.waitFor();
    await expect.poll(() => isInViewport(row)).toBe(true);
    if (pageObject === classicRecordPageObject) {
      // Both promises are started together, because the new tab could open before a listener added
      // after the click. The list stays in the first tab.
      const [tab] = await Promise.all([page.context().waitForEvent("page"), row.click({ modifiers: ["Control"] })]);
      await tab.waitForURL(/episodes\/\d+$/);
    }
    // Going forward is possible only if the page's own back button has really gone back. If it had
    // opened the list as a new entry, there would be nothing to go forward to.
    await page.goForward();
    await waitForDetailPage();
  },
);

test.each(healthRecordPageObjects)(
  "a long list of %s shows the opened item when the patient returns, also in large text on a small phone",
  async (_, pageObject) => {
    app.platform.control({ healthDocuments: 100 });
    const page = await openHealthRecord(pageObject, "", { width: 320, height: 568 });
    // The style stays in place during the following steps because they change only the hash. A
    // reload would remove it.
    await page.addStyleTag({ content: "html { font-size: 24px; }" });
    const row = page.getByText("Dr. Elena Marchetti");
    await row.click();
    await page.waitForURL(/(episodes|documents)\/\d+$/);
    await page.goBack();
    await row.waitFor();
    // The position is read once below, not polled, so all movement has to be over first.
    await waitForAnimations(page);
    expect(await isInViewport(row)).toBe(true);
  },
);

test.each(versionsAndViewports)(
  "a long list of %s keeps its scroll position when the patient has to enter a new code",
  async (_, pageObject, viewport) => {
    // Allows the session two hours, so that the two absences of 31 minutes, 3,720 seconds
    // together, stay below 7,200. What expires is only the code, not the sign-in.
    app.platform.control({ healthDocuments: 100, sessionLimits: { idle: 7200, absolute: 7200 } });
    const page = await openHealthRecord(pageObject, "", viewport);
    const row = page.getByText("Dr. Elena Marchetti");
    const waitForDetailPage = () => page.waitForURL(/(episodes|documents)\/\d+$/);
    await row.click();
    await waitForDetailPage();
    // After half an hour, going back to the list requires a new code.
    await app.advanceTime(31 * 60);
    await page.goBack();
    await enterCode(page);
    // The position has to survive the code form, which replaces the list in between.
    await expect.poll(() => isInViewport(row)).toBe(true);
    await row.click();
    await waitForDetailPage();
    // If the app was in the background for half an hour, the open page already requires the code.
    await app.hideAndReturn(page, 31 * 60);
    await enterCode(page);
    // Entering the code must lead back to the same detail page and not to the list.
    await waitForDetailPage();
    await page.locator(viewport === phone ? ".qv-page-action-action" : ".ui-back-button").click();
    await waitForRoute(page, pageObject.episodeListRoute);
    await expect.poll(() => isInViewport(row)).toBe(true);
  },
);

test.each([16, 24])(
  "in letters of %i px, going back to a long list keeps its scroll position, even if a refresh renders the list again",
  async (fontSize) => {
    app.platform.control({ healthDocuments: 100 });
    const page = await openHealthRecord(classicRecordPageObject, "", phone);
    // Emulates a phone's browser, because only there the browser's scroll anchoring could make the list jump.
    const devtools = await page.context().newCDPSession(page);
    // `phone` provides the width and height, and `mobile` switches on the behaviour of a phone's
    // browser. The method belongs to the DevTools protocol, so this test needs a Chromium browser.
    await devtools.send("Emulation.setDeviceMetricsOverride", { ...phone, deviceScaleFactor: 1, mobile: true });
    await page.addStyleTag({ content: `html { font-size: ${fontSize}px; }` });
    const row = page.getByText("Dr. Elena Marchetti");
    await row.click();
    await page.locator("[data-document]").click();
    // The clinic counts how often a document is opened, so the refreshed list differs from the previous one.
    await button(page, "Open").click();
    await page.locator(".document-viewer__paging").waitFor();
    // The unit is seconds, so this is about half a minute and not the half hour that requires a
    // new code.
    await app.advanceTime(31);
    const backButton = page.locator(".qv-page-action-action");
    await backButton.click();
    await waitForRoute(page, "/documents/9212");
    await backButton.click();
    await waitForRoute(page, "/episodes/8306");
    // Stops the clock, so that the refreshed list arrives while the first list is still protected from a double tap.
    app.platform.control({ delay: 300 });
    // The target is one minute ahead of the clinic's time, because a paused clock can only be
    // moved forward. From here on, timers in the page stand still until `resume`.
    await page.clock.pauseAt(app.platform.clinic.now().getTime() + 60_000);
    await backButton.click();
    // Keeps this particular element, whereas a locator would look for the link again and find its
    // replacement. Once `isConnected` is false, the refresh has rendered the list anew, and only
    // then does the check of the position mean anything.
    const link = await page.locator("a[href$='/episodes/8306']").elementHandle();
    await expect.poll(() => link?.evaluate((element) => element.isConnected)).toBe(false);
    await page.clock.resume();
    await waitForAnimations(page);
    expect(await isInViewport(row)).toBe(true);
  },
);

test.each(healthRecordPageObjects)(
  "an open document of %s needs a new code after half an hour",
  async (_, pageObject) => {
    // The session outlasts both periods of 31 minutes, so the test meets the code form and not the
    // sign-in.
    app.platform.control({ sessionLimits: { idle: 7200, absolute: 7200 } });
    const page = await openHealthRecord(pageObject, "/documents/9201");
    const openButton = button(page, "Open");
    await openButton.waitFor();
    await app.hideAndReturn(page, 31 * 60);
    await enterCode(page);
    await waitForRoute(page, "/documents/9201");
    // The open page stays readable, but opening the document needs a new code.
    await openButton.waitFor();
    await app.advanceTime(31 * 60);
    await openButton.click();
    await enterCode(page);
    // The first click only led to the code form. After the code the patient is back on the
    // document's page and has to press the button again.
    await openButton.click();
    await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  },
);

test.each(versionsAndViewports)("a patient pays for a document and opens it in %s", async (_, pageObject, viewport) => {
  const page = await openHealthRecord(pageObject, pageObject.getEpisodeRoute("8304"), viewport);
  await page.getByText("No longer available").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await pageObject.requestDocument(page);
  await pageObject.startPayment(page);
  // The payment has its own route outside the record, which is why `waitForRoute` cannot be used
  // here.
  await page.waitForURL(/#payment\/document\/9208/);
  await button(page, "Add a card").click();
  await page.getByLabel("Card number").fill("4000 0000 0000 1000");
  await page.getByLabel("Name on the card").fill("Anna Rinaldi");
  // Sends single key presses, as a patient would, instead of setting the whole value at once.
  await page.getByLabel("Expiry date").pressSequentially("0931");
  await page.getByLabel("Security code").fill("123");
  await button(page, "Continue").click();
  await button(page, /^Pay €/).click();
  await waitForRoute(page, "/documents/9208");
  await button(page, "Open").click();
  await page.getByText("Restful sleep").waitFor({ state: "attached" });
});

test.each(healthRecordPageObjects)("%s also shows old episodes without categories", async (_, pageObject) => {
  activateRecords("1012");
  // Does not use `openHealthRecord`, because that helper signs in with the default account, and
  // this record belongs to another one.
  const page = await app.open(`${pageObject.query}#dossier`, phone);
  await app.signIn(page, "jacopo.villa");
  await enterCode(page);
  await page.getByText("Knee examination").waitFor();
  await page.getByText("Plaster cast").click();
  await page.getByText("There are no documents for this appointment").waitFor();
  await expectAccessibleWithoutOverflow(page);
  for (const id of ["8323", "8326"]) {
    // Starts from the list in each round, because the previous round ended in an opened document.
    await goTo(page, pageObject, `dossier/user/1012${pageObject.episodeListRoute}`);
    // The two versions mark their rows with different attributes, so the selector accepts either.
    await page.locator(`[data-episode="${id}"], [data-e2eid="episode-${id}"]`).click();
    // Clicks inside the document list, because the previous list has rows with the same name until the episode has
    // loaded.
    if (pageObject === classicRecordPageObject)
      await page.locator("[data-document]").getByRole("link", { name: "Document" }).click();
    await button(page, "Open").click();
    await page.getByText(/arm/).first().waitFor({ state: "attached" });
  }
});

test.each(healthRecordPageObjects)(
  "a document in %s can be opened without a reload when its late payment arrives",
  async (_, pageObject) => {
    activateRecords("1017");
    const page = await app.open(`${pageObject.query}#dossier/user/1017/documents/8202`, phone);
    await app.signIn(page, "petra.lenz");
    await enterCode(page);
    await button(page, /^Pay.*€ 60/).click();
    await page.waitForURL(/#payment/);
    await button(page, /^Pay €/).click();
    await button(page, /wallet/).click();
    await page.waitForURL(/providers\/wallet/);
    await page.getByLabel("Card number").fill("4000 0000 0000 0008");
    await button(page, /^Pay €/).click();
    const pendingPaymentMessage = page.getByText(/After that you can open the document/);
    await pendingPaymentMessage.waitFor();
    await goTo(page, pageObject, `dossier/user/1017${pageObject.getEpisodeRoute("8001")}`);
    await pendingPaymentMessage.waitFor();
    // Once a payment is pending, the patient must not be asked to pay the 60 euros a second time.
    // The count does not wait, so it has to follow the message that proves that the page has
    // loaded.
    expect(await page.getByText(/€ 60/).count()).toBe(0);
    await goTo(page, pageObject, "dossier/user/1017/documents/8202");
    await pendingPaymentMessage.waitFor();
    // Lets the platform's time pass until the payment arrives. Nothing in the page is clicked or
    // reloaded afterwards, so the app has to notice the change on its own.
    app.platform.control({ advance: 60 });
    await button(page, "Open").waitFor();
    await page.getByText("We have received your payment").waitFor();
  },
);

test.each(healthRecordPageObjects)(
  "%s checks for a relative's new documents, and says if the clinic lacks information about the relative",
  async (_, pageObject) => {
    const response = {
      result: "ERROR",
      specific_error: "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA",
      msg: "",
    } as const;
    app.platform.control({
      settings: { parentsDossierEnabled: 2 },
      start: { dossier: { integrated: 1 } },
      fail: [{ match: "_dossier_strong_auth", answer: response }],
    });
    const page = await openHealthRecord(pageObject);
    await page.getByText("Cholesterol test").waitFor();
    await goTo(page, pageObject, `dossier/user/1002${pageObject.episodeListRoute}`);
    const dialog = page.getByRole("dialog");
    // Called twice: the first request receives the error configured above, and the second has to
    // succeed, so the failure must not be repeated.
    const checkForDocuments = async () => {
      await button(page, "Check for new documents").click();
      await dialog.getByRole("textbox").fill("9221");
      await button(page, "Check for updates").click();
    };
    await checkForDocuments();
    await page
      .getByText("The clinic does not have all the details that we need to check the identity of Leo Rinaldi")
      .waitFor();
    if (pageObject === newerRecordPageObject) await page.keyboard.press("Escape");
    await checkForDocuments();
    // The dialog closes only after a successful check, and the new document has to appear in the
    // list without a reload.
    await dialog.waitFor({ state: "detached" });
    await page.getByText("Vaccination").waitFor();
  },
);

test("a relative's document names the relative on its page, in the sharing dialog and in later messages", async () => {
  const page = await openHealthRecord(newerRecordPageObject);
  await page.getByText("Cholesterol test").waitFor();
  await goTo(page, newerRecordPageObject, "dossier/user/1002/documents/9221");
  await page.getByRole("main").getByText("Leo Rinaldi").waitFor();
  const dialog = page.getByRole("dialog");
  await button(page, "Send by email").click();
  await dialog.getByLabel("Who should get it?").fill("doctor@example.org");
  await dialog.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByText("We have sent the document to doctor@example.org.").waitFor();
  await newerRecordPageObject.openLinkForm(page);
  await dialog.getByText("Vaccination record").waitFor();
  await dialog.getByText("Leo Rinaldi").waitFor();
  // Slows the platform down, so that the link is still being created when the next lines leave the
  // page. The message then appears on the search page, where only the name tells whose document it
  // was.
  app.platform.control({ delay: 1500 });
  await button(page, "Create a link").last().click();
  // Changes only the hash, so the app keeps running and the pending request is not cancelled.
  await page.evaluate(() => location.assign("#search"));
  await page.getByText("Vaccination record, Leo Rinaldi").waitFor();

  // Removes the delay and withdraws part of the activation that `openHealthRecord` had set for
  // 1003, so that the page asks for an identification again.
  app.platform.control({ delay: 0, people: { "1003": { dossier_strong_auth: 0 } } });
  await goTo(page, classicRecordPageObject, "dossier/user/1003/timeline");
  await page.getByLabel("ID number of Teresa Rinaldi").waitFor();
});

test("going back after sending a document does not show the form again", async () => {
  const page = await openHealthRecord(classicRecordPageObject, "/episodes/8302");
  await page.getByText("Cholesterol test result").click();
  await page.getByRole("link", { name: "Share" }).click();
  await page.getByRole("textbox", { name: /^Email/ }).fill("doctor@demo.example");
  await button(page, "Send").click();
  await page.getByText("We have sent the document to doctor@demo.example.").waitFor();
  await waitForRoute(page, "/documents/9201");
  // The patient went from the episode to the document and on to the form. One step back from the
  // document has to reach the episode, so the form must have left the history.
  await page.goBack();
  await waitForRoute(page, "/episodes/8302");
});

test("a document that is being fetched appears automatically, and a failed one can be requested again", async () => {
  const page = await openHealthRecord(classicRecordPageObject, "/documents/9206");
  await page.getByText("We are getting this document").waitFor();
  await app.advanceTime(15);
  await app.advanceTime(15);
  await button(page, "Open").waitFor();
  await goTo(page, classicRecordPageObject, `${ANNA_ROUTE}/documents/9207`);
  await page.getByText("We are getting this document").waitFor();
  // After 70 seconds without the document, the page has to stop waiting and offer another attempt.
  await app.advanceTime(70);
  await button(page, "Try again").click();
  await page.getByText("We are getting this document").waitFor();
});

test("a file is downloaded, also if it cannot be checked before, and a missing file causes a message", async () => {
  const page = await openHealthRecord(classicRecordPageObject, "/documents/9205", phone);
  // The listener is registered before the click, because a fast download could start before a
  // later one exists.
  const [file] = await Promise.all([page.waitForEvent("download"), button(page, "Download").click()]);
  expect(file.suggestedFilename()).toBe("chest-x-ray.png");
  app.platform.control({ fail: [{ match: "download/document", status: 403, answer: "Closed" }] });
  await button(page, "Download").click();
  await page.getByText(/could not be downloaded/).waitFor();
  await button(page, "Open").waitFor();
  // The platform redirects to another server, which allows the download, but not the check before it.
  await page.route(/readonly=1/, (route) => route.abort());
  await Promise.all([page.waitForEvent("download"), button(page, "Download").click()]);
});

test("a document that could not be opened is not called expired", async () => {
  // Set before opening, because the first refusal is expected as soon as the document's page is
  // shown, before anything is clicked.
  app.platform.control({ fail: [{ match: "POST token", status: 503 }] });
  const page = await openHealthRecord(classicRecordPageObject, "/documents/9201");
  const dialog = page.getByRole("dialog");
  const expectRefusal = () => dialog.getByText("We could not open this document just now.").waitFor();
  await expectRefusal();
  await button(page, "Cancel").click();
  await button(page, "Open").click();
  await expectRefusal();
  // The button "Open" waits for the new link.
  app.platform.control({ delay: 700 });
  await button(page, "Try again").click();
  await dialog.waitFor({ state: "detached" });
  await button(page, "Open").click();
  await waitForRoute(page, "/documents/9201/viewer");
});

describe("a shared document", () => {
  test.each(versionsAndViewports)(
    "of %s is opened by a recipient with the passcode",
    async (_, pageObject, viewport) => {
      const page = await openHealthRecord(pageObject, "/documents/9201", viewport);
      await pageObject.openLinkForm(page);
      // `last` picks the field that was added most recently, in case the page behind the form also
      // has one with this label.
      await page.getByLabel("Passcode").last().fill(pageObject.passcode);
      await expectAccessibleWithoutOverflow(page);
      // The form keeps its values when the session expires while it is being sent.
      const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" } as const;
      app.platform.control({ fail: [{ match: "POST downloads/9201/shares", answer: response }] });
      await button(page, "Create a link").last().click();
      // The expired session sends the patient to the sign-in in the middle of the form. Afterwards
      // the passcode has to be in the field again without being typed.
      await page.waitForURL(/#login/);
      await app.signIn(page);
      await enterCode(page);
      await expect.poll(() => page.getByLabel("Passcode").last().inputValue()).toBe(pageObject.passcode);
      await button(page, "Create a link").last().click();
      const linkField = page.getByRole("dialog").locator("input[readonly]");
      const link = new URL(await linkField.inputValue());

      // Joins the query of the version with that of the link, whose own question mark is cut off.
      // From "?a=1" and "?b=2#c" this makes "?a=1&b=2#c", and without a version query it makes
      // "?b=2#c".
      const recipientPage = await app.open(
        `${pageObject.query ? `${pageObject.query}&` : "?"}${link.search.slice(1)}${link.hash}`,
        viewport,
      );
      await recipientPage.getByLabel("Passcode").fill("1111");
      await button(recipientPage, "Open").click();
      await recipientPage.getByText("This passcode is not right.").waitFor();
      await expectAccessibleWithoutOverflow(recipientPage);
      await recipientPage.getByLabel("Passcode").fill(pageObject.passcode);
      await button(recipientPage, "Open").click();
      await recipientPage.getByText("Cholesterol test result").waitFor();
      await expectAccessibleWithoutOverflow(recipientPage);
      await button(recipientPage, "Open").click();
      // Checks the platform's log, because some browsers close the window after passing the file to another program.
      const hasSentFile = () => app.platform.log().some(({ call, status }) => call.endsWith("/file") && status < 300);
      await expect.poll(hasSentFile).toBe(true);
      // After a reload the passcode is needed again before anything of the document is shown.
      await recipientPage.reload();
      await recipientPage.getByLabel("Passcode").waitFor();
      // Has to follow the wait for the passcode field, because the count does not wait and would
      // also be zero on a page that is still empty.
      expect(await recipientPage.getByText("Cholesterol").count()).toBe(0);
    },
  );

  test.each(healthRecordPageObjects)(
    "of %s can be downloaded by a signed-in doctor with a link that opens only once",
    async (_, { query }) => {
      const page = await app.open("#login");
      await app.signIn(page, "doctor");
      // Without a version query the address starts with "?&token=", which browsers read like
      // "?token=".
      const url = `${query || "?"}&token=demo-share-7004#dossier/sharedDocuments/9205/shares/7004`;
      const sharedPage = await app.openAnotherWindow(page, url);
      const downloadButton = button(sharedPage, "Download");
      // Starts listening before the first click but is awaited only after it, so that the download
      // cannot be missed.
      const download = sharedPage.waitForEvent("download");
      const clickDownload = () => Promise.all([sharedPage.waitForEvent("popup"), downloadButton.click()]);
      await clickDownload();
      await download;
      // The platform refuses the second download in another window, so the app stays open.
      const [errorPage] = await clickDownload();
      // The window of the refused download shows the message, while the page with the button has
      // to remain usable.
      await errorPage.getByText("This link can no longer be used.").waitFor();
      await downloadButton.waitFor();
    },
  );

  test.each(healthRecordPageObjects)("of %s shows a message when its link has expired", async (_, { query }) => {
    const url = `${query || "?"}&token=demo-share-7003#dossier/sharedDocuments/9201/shares/7003`;
    // Opened without signing in, because a recipient has to learn about the expiry without having
    // an account.
    const page = await app.open(url, phone);
    await page.getByText("This link has expired").waitFor();
    await expectAccessibleWithoutOverflow(page);
  });
});

describe("no document of another person is shown", () => {
  /** Records every text that the page shows, even for a moment. */
  const recordShownTexts = (page: Page) =>
    page.evaluate(() => {
      // A set keeps each different text once, however often the page changes.
      const shownTexts = new Set<string>();
      const addShownText = () => shownTexts.add(document.querySelector("#main-region")?.textContent ?? "");
      // The observer runs after each batch of changes and before the browser paints, so a text
      // that is replaced a moment later is recorded too. Recording starts with the next change,
      // not with what is already shown.
      new MutationObserver(addShownText).observe(document.body, {
        childList: true,
        subtree: true,
        characterData: true,
      });
      // The texts are kept on `window`, so they survive changes of the hash but not a reload.
      // After a reload `getShownTexts` would fail, because spreading undefined throws, so lost
      // records cannot pass as a good result.
      Object.assign(window, { seenTexts: shownTexts });
    });
  const getShownTexts = (page: Page): Promise<string[]> =>
    page.evaluate(() => [...(window as unknown as { seenTexts: Set<string> }).seenTexts]);

  test.each(healthRecordPageObjects)("after switching to a relative's record in %s", async (_, pageObject) => {
    const page = await openHealthRecord(pageObject);
    await page.getByText("Cholesterol test").waitFor();
    await recordShownTexts(page);
    await page.getByRole("button", { name: /Anna Rinaldi/ }).click();
    // Waits for the animation, because the list opens gradually.
    await waitForAnimations(page);
    await page.getByRole("button", { name: /^Leo Rinaldi/ }).click();
    await page.getByText("Vaccination").waitFor();
    await page.goBack();
    await page.getByText("Cholesterol test").waitFor();
    // The first name in each text tells whose record the page shows.
    const shownTexts = await getShownTexts(page);
    // Takes the first of the two names in a text: "Anna Rinaldi ... Leo Rinaldi" counts as Anna's.
    // Texts without either name, such as those of a page that is still loading, belong to neither
    // group.
    const getTextsOfRecord = (name: string) =>
      shownTexts.filter((text) => /(Anna|Leo) Rinaldi/.exec(text)?.[1] === name).join();
    const [annaTexts, leoTexts] = [getTextsOfRecord("Anna"), getTextsOfRecord("Leo")];
    // The positive half of each pair matters as much as the negative one, because an empty
    // recording would also contain no foreign document.
    expect([annaTexts.includes("Cholesterol"), annaTexts.includes("Vaccination")]).toEqual([true, false]);
    expect([leoTexts.includes("Cholesterol"), leoTexts.includes("Vaccination")]).toEqual([false, true]);
  });

  test.each(healthRecordPageObjects)("for a guessed id or after signing out in %s", async (_, pageObject) => {
    const page = await openHealthRecord(pageObject, "/documents/9201");
    await button(page, "Open").waitFor();
    // Combines the id of a person who is not available to this account with one of that person's
    // documents. The app has to fall back to Anna's own list.
    await goTo(page, pageObject, "dossier/user/1012/documents/9231");
    await waitForRoute(page, pageObject.episodeListRoute);
    expect(await page.getByText("Knee").count()).toBe(0);
    // Now the person is right but the document belongs to someone else, which must look the same
    // as a document that does not exist.
    await goTo(page, pageObject, `${ANNA_ROUTE}/documents/9231`);
    await page.getByText("We could not find this document").waitFor();
    await waitForRoute(page, pageObject.episodeListRoute);

    await goTo(page, pageObject, `${ANNA_ROUTE}/documents/9201`);
    await button(page, "Open").waitFor();
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
    await page.waitForURL((url) => !url.hash.startsWith("#dossier"));
    // Recording starts only after the sign-out, because the result was rightly visible before.
    // From here on it must not appear again, not even for a moment.
    await recordShownTexts(page);
    await page.goBack();
    await page.getByText("What do you need?").waitFor();
    await goTo(page, pageObject, `${ANNA_ROUTE}/documents/9201`);
    await page.locator("input[type=password]").waitFor();
    expect((await getShownTexts(page)).join()).not.toContain("Cholesterol");
    // Another patient signs in in the same window, where data of the previous one could still be
    // held in memory. The address still names Anna's document, but the new patient has to arrive
    // at their own record.
    await app.signIn(page, "jacopo.villa");
    await page.getByLabel("Code", { exact: true }).waitFor();
    await enterCode(page);
    await page.getByText("Knee examination").waitFor();
    expect((await getShownTexts(page)).join()).not.toContain("Cholesterol");
  });
});
