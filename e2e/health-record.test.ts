import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { demoCode } from "../platform/demo/people.ts";
import { classic, everywhere, type FrontEnd, frontEnds, newer } from "./health-record.ts";
import { comeToRest, desktop, expectNoBarriers, hook, journeys, phone } from "./journey.ts";

const app = journeys();

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/** `route` is one of Anna's record. */
const waitForRoute = (page: Page, route: string) => page.waitForURL((url) => url.hash === `#${anna}${route}`);
const anna = "dossier/user/1001";

const isInView = (element: Locator) =>
  element.evaluate((part) => {
    const { top, bottom } = part.getBoundingClientRect();
    return top >= 0 && bottom <= window.innerHeight;
  });

/** Without the steps that are made once in a life. */
const activate = (...people: string[]) => {
  const done = { dossier_privacy: 1, dossier_strong_auth: 1 };
  app.platform.control({ people: Object.fromEntries(people.map((id) => [id, done])) });
};

async function enterCode(page: Page): Promise<void> {
  await page.getByLabel("Code", { exact: true }).fill(demoCode);
  await button(page, "Continue").click();
}

/** Anna's record, or the place in it that `route` names, with its code entered. */
async function openRecord({ query }: FrontEnd, route = "", viewport = desktop): Promise<Page> {
  activate("1001", "1002", "1003", "1012");
  const page = await app.open(`${query}#${route ? anna + route : "dossier"}`, viewport);
  await app.signIn(page);
  await enterCode(page);
  return page;
}

const goTo = (page: Page, { query }: FrontEnd, route: string) =>
  page.goto(`${app.platform.url}/kiv/index.php${query}#${route}`);

test.each(everywhere)("a patient reads a result in %s, from the menu on", async (_, front, viewport) => {
  const page = await app.open(`${front.query}#login`, viewport);
  await app.signIn(page);
  await page.getByRole("link", { name: "Health record" }).or(button(page, "Health record")).first().click();
  await page.getByLabel(/I have read the terms/).waitFor();
  await expectNoBarriers(page);
  await front.acceptTerms(page);
  await page.getByLabel("Report number").waitFor();
  await expectNoBarriers(page);
  await front.proveIdentity(page);
  const code = page.getByLabel("Code", { exact: true });
  // Until the code is on its way, the page is covered.
  await page.getByText("We have sent a code").waitFor();
  // Whoever has no code at hand finds the way out, before the field is touched.
  if (viewport === phone) await hook(page, "menu-bottom-bar").waitFor();
  await code.pressSequentially("111111");
  await code.press("Enter");
  // A refused code is gone, so that the next one can be typed at once.
  await expect.poll(() => code.inputValue()).toBe("");
  await page.keyboard.type(demoCode);
  await page.keyboard.press("Enter");

  await waitForRoute(page, front.list);
  await page.getByText("Cholesterol test").waitFor();
  await expectNoBarriers(page);
  await front.chooseResult(page);
  await button(page, "Open").waitFor();
  await expectNoBarriers(page);
  await button(page, "Open").click();
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  await expectNoBarriers(page);

  // Back leads through the pages as they were, and never to the code again.
  for (const route of front.wayBack) {
    await page.goBack();
    await waitForRoute(page, route);
  }
  await page.getByText("Cholesterol test").waitFor();
});

test.each(frontEnds)("each page of %s is the same after a reload", async (_, front) => {
  const page = await openRecord(front);
  await page.getByText("Cholesterol test").waitFor();
  for (const [route, text] of Object.entries(front.pages)) {
    await goTo(page, front, anna + route);
    await page.getByText(text).first().waitFor();
    await page.reload();
    await page.getByText(text).first().waitFor();
    await waitForRoute(page, route);
  }
});

test("links from the time of the classic record open the newer one", async () => {
  const page = await openRecord(newer);
  const old = {
    "/timeline": ["", "Cholesterol test"],
    "/timeline/tag/Lungs": ["/tags/Lungs", "Chest X-ray"],
    "/timeline/tag/Lungs/episodes/8304": ["/tag/Lungs/episode/8304", "Copy of your file"],
    "/timeline/tag/Lungs/episodes/8304/documents/9201": ["/tag/Lungs/documents/9201", "Send this document"],
    "/sendByEmail/9201": ["/documents/9201", "Send this document"],
  };
  for (const [route, [shown = "", text = ""]] of Object.entries(old)) {
    await goTo(page, newer, anna + route);
    await page.getByText(text).first().waitFor();
    await waitForRoute(page, shown);
  }
});

test.each(frontEnds)(
  "a right code is not called wrong in %s when the session has ended, and opens what was asked for",
  async (_, front) => {
    const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Not logged in" } as const;
    app.platform.control({ fail: [{ match: "_dossier_otp_verification", answer }] });
    const page = await openRecord(front, "/documents/9201");
    await page.getByText("you were signed out").waitFor();
    await app.signIn(page);
    await enterCode(page);
    await waitForRoute(page, "/documents/9201");
  },
);

test("in the phone app a face opens the record; a session that the phone has renewed needs one code, and no new choice", async () => {
  activate("1001");
  app.platform.control({ settings: { enableBiometricRecognition: 1 } });
  const page = await app.open("#login", phone);
  await page.addInitScript(() => {
    // The page of a browser would set its own.
    const value = { fromMobileApp: true, dbName: "demo", hostname: window.location.host };
    Object.defineProperty(window, "KIV_globals", { value });
    const secureHttp = { trustPinnedCertificates: async () => {} };
    const biometrics = { availableKind: async () => "face", verify: async () => true };
    Object.assign(window, { KIV_shell: { isReady: true, secureHttp, biometrics } });
  });
  await page.goto(`${app.platform.url}/kiv/index.php${newer.query}&dbName=demo#dossier`);
  await app.signIn(page);
  await enterCode(page);
  await button(page, "Use face or fingerprint").click();
  const result = page.getByText("Cholesterol test");
  await result.waitFor();
  for (const [away, asksForCode] of [
    [40 * 60, false],
    [3 * 3600, true],
    [40 * 60, false],
  ] as const) {
    await page.getByRole("link", { name: "Home" }).click();
    await result.waitFor({ state: "detached" });
    await app.lookAway(page, away);
    await page.getByRole("link", { name: "Health record" }).click();
    if (asksForCode) await enterCode(page);
    await result.waitFor();
  }
});

test.each(everywhere)("whoever comes back to a long list of %s finds their place", async (_, front, viewport) => {
  app.platform.control({ healthDocuments: 100 });
  const page = await openRecord(front, "", viewport);
  const row = page.getByText("Dr. Elena Marchetti");
  const isOpened = () => page.waitForURL(/(episodes|documents)\/\d+$/);
  await row.waitFor();
  expect(await isInView(row)).toBe(false);
  await row.click();
  await isOpened();
  await expect.poll(() => isInView(page.getByRole("heading", { level: 1 }))).toBe(true);
  await page.goBack();
  await row.waitFor();
  await expect.poll(() => isInView(row)).toBe(true);
  await page.goForward();
  await isOpened();
  // The page's own way back is the same step.
  await page.locator(viewport === phone ? ".qv-page-action-action" : ".ui-back-button").click();
  await row.waitFor();
  await expect.poll(() => isInView(row)).toBe(true);
  if (front === classic) {
    const [tab] = await Promise.all([page.context().waitForEvent("page"), row.click({ modifiers: ["Control"] })]);
    await tab.waitForURL(/episodes\/\d+$/);
  }
  await page.goForward();
  await isOpened();
});

test.each(everywhere)("the code leads back to the place in a long list of %s", async (_, front, viewport) => {
  app.platform.control({ healthDocuments: 100, sessionLimits: { idle: 7200, absolute: 7200 } });
  const page = await openRecord(front, "", viewport);
  const row = page.getByText("Dr. Elena Marchetti");
  const isOpened = () => page.waitForURL(/(episodes|documents)\/\d+$/);
  await row.click();
  await isOpened();
  // The code is asked for on the way back …
  await app.pass(31 * 60);
  await page.goBack();
  await enterCode(page);
  await expect.poll(() => isInView(row)).toBe(true);
  await row.click();
  await isOpened();
  // … or already on the page that was opened from the list.
  await app.lookAway(page, 31 * 60);
  await enterCode(page);
  await isOpened();
  await page.locator(viewport === phone ? ".qv-page-action-action" : ".ui-back-button").click();
  await waitForRoute(page, front.list);
  await expect.poll(() => isInView(row)).toBe(true);
});

test("a list that is drawn again on the way back stays where it was", async () => {
  app.platform.control({ healthDocuments: 100 });
  const page = await openRecord(classic, "", phone);
  // Only a phone's browser chooses its scroll anchor in such a way that the list could jump.
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setDeviceMetricsOverride", { ...phone, deviceScaleFactor: 1, mobile: true });
  const row = page.getByText("Dr. Elena Marchetti");
  await row.click();
  await page.locator("[data-document]").click();
  // The clinic counts how often a document is opened, which makes the next list another one.
  await button(page, "Open").click();
  await page.locator(".document-viewer__paging").waitFor();
  await app.pass(31);
  const back = page.locator(".qv-page-action-action");
  await back.click();
  await waitForRoute(page, "/documents/9212");
  await back.click();
  await waitForRoute(page, "/episodes/8306");
  // Time stands still, so that the next list comes while the first one is still protected from a double tap.
  app.platform.control({ delay: 300 });
  await page.clock.pauseAt(app.platform.clinic.now().getTime() + 60_000);
  await back.click();
  const list = await page.locator(".qv-dossier--long").elementHandle();
  await expect.poll(() => list?.evaluate((element) => element.isConnected)).toBe(false);
  await page.clock.resume();
  await comeToRest(page);
  expect(await isInView(row)).toBe(true);
});

test.each(frontEnds)("after half an hour an open document of %s asks for the code again", async (_, front) => {
  app.platform.control({ sessionLimits: { idle: 7200, absolute: 7200 } });
  const page = await openRecord(front, "/documents/9201");
  const open = button(page, "Open");
  await open.waitFor();
  await app.lookAway(page, 31 * 60);
  await enterCode(page);
  await waitForRoute(page, "/documents/9201");
  // Whoever stays there reads on, but gets nothing more out of it.
  await open.waitFor();
  await app.pass(31 * 60);
  await open.click();
  await enterCode(page);
  await open.click();
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
});

test.each(everywhere)("a document is paid for and opens in %s", async (_, front, viewport) => {
  const page = await openRecord(front, front.episode("8304"), viewport);
  await page.getByText("No longer available").waitFor();
  await expectNoBarriers(page);
  await front.askForDocument(page);
  await front.startPayment(page);
  await page.waitForURL(/#payment\/document\/9208/);
  await button(page, "Add a card").click();
  await page.getByLabel("Card number").fill("4000 0000 0000 1000");
  await page.getByLabel("Name on the card").fill("Anna Rinaldi");
  await page.getByLabel("Expiry date").pressSequentially("0931");
  await page.getByLabel("Security code").fill("123");
  await button(page, "Continue").click();
  await button(page, /^Pay €/).click();
  await waitForRoute(page, "/documents/9208");
  await button(page, "Open").click();
  await page.getByText("Restful sleep").waitFor({ state: "attached" });
});

test.each(frontEnds)("%s shows also what an earlier system knew hardly anything of", async (_, front) => {
  activate("1012");
  const page = await app.open(`${front.query}#dossier`, phone);
  await app.signIn(page, "jacopo.villa");
  await enterCode(page);
  await page.getByText("Knee examination").waitFor();
  await page.getByText("Plaster cast").click();
  await page.getByText("There are no documents for this appointment").waitFor();
  await expectNoBarriers(page);
  for (const id of ["8323", "8326"]) {
    await goTo(page, front, `dossier/user/1012${front.list}`);
    await page.locator(`[data-episode="${id}"], [data-e2eid="episode-${id}"]`).click();
    // The list, whose rows have the same name, stands until the visit has been fetched.
    if (front === classic) await page.locator("[data-document]").getByRole("link", { name: "Document" }).click();
    await button(page, "Open").click();
    await page.getByText(/arm/).first().waitFor({ state: "attached" });
  }
});

test.each(frontEnds)("a late payment opens a document by itself in %s", async (_, front) => {
  activate("1017");
  const page = await app.open(`${front.query}#dossier/user/1017/documents/8202`, phone);
  await app.signIn(page, "petra.lenz");
  await enterCode(page);
  await button(page, /^Pay.*€ 60/).click();
  await page.waitForURL(/#payment/);
  await button(page, /^Pay €/).click();
  await button(page, /wallet/).click();
  await page.waitForURL(/providers\/wallet/);
  await page.getByLabel("Card number").fill("4000 0000 0000 0008");
  await button(page, /^Pay €/).click();
  const onItsWay = page.getByText(/After that you can open the document/);
  await onItsWay.waitFor();
  await goTo(page, front, `dossier/user/1017${front.episode("8001")}`);
  await onItsWay.waitFor();
  expect(await page.getByText(/€ 60/).count()).toBe(0);
  await goTo(page, front, "dossier/user/1017/documents/8202");
  await onItsWay.waitFor();
  app.platform.control({ advance: 60 });
  await button(page, "Open").waitFor();
  await page.getByText("Your payment has arrived").waitFor();
});

test.each(frontEnds)("%s looks for a relative's new documents, and says what the clinic lacks", async (_, front) => {
  const answer = { result: "ERROR", specific_error: "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA", msg: "" } as const;
  app.platform.control({
    settings: { parentsDossierEnabled: 2 },
    start: { dossier: { integrated: 1 } },
    fail: [{ match: "_dossier_strong_auth", answer }],
  });
  const page = await openRecord(front);
  await page.getByText("Cholesterol test").waitFor();
  await goTo(page, front, `dossier/user/1002${front.list}`);
  const dialog = page.getByRole("dialog");
  const look = async () => {
    await button(page, "Check for new documents").click();
    await dialog.getByRole("textbox").fill("9221");
    await button(page, "Check for updates").click();
  };
  await look();
  await page.getByText("The clinic does not have this information about Leo Rinaldi yet").waitFor();
  if (front === newer) await page.keyboard.press("Escape");
  await look();
  await dialog.waitFor({ state: "detached" });
  await page.getByText("Vaccination").waitFor();
});

test("whose a relative's document is stands on its page, where it is sent, and in what is said later", async () => {
  const page = await openRecord(newer);
  await page.getByText("Cholesterol test").waitFor();
  await goTo(page, newer, "dossier/user/1002/documents/9221");
  await page.getByRole("main").getByText("Leo Rinaldi").waitFor();
  const dialog = page.getByRole("dialog");
  await button(page, "Send by email").click();
  await dialog.getByLabel("Who should get it?").fill("doctor@example.org");
  await dialog.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByText("We have sent the document to doctor@example.org.").waitFor();
  await newer.shareByLink(page);
  await dialog.getByText("Vaccination record").waitFor();
  await dialog.getByText("Leo Rinaldi").waitFor();
  app.platform.control({ delay: 1500 });
  await button(page, "Create a link").last().click();
  await page.evaluate(() => location.assign("#search"));
  await page.getByText("Vaccination record, Leo Rinaldi").waitFor();

  app.platform.control({ delay: 0, people: { "1003": { dossier_strong_auth: 0 } } });
  await goTo(page, classic, "dossier/user/1003/timeline");
  await page.getByLabel("ID number of Teresa Rinaldi").waitFor();
});

test("whoever has sent a document goes back from it, and not to the form", async () => {
  const page = await openRecord(classic, "/episodes/8302");
  await page.getByText("Cholesterol test result").click();
  await page.getByRole("link", { name: "Share" }).click();
  await page.getByRole("textbox", { name: /^Email/ }).fill("doctor@demo.example");
  await button(page, "Send").click();
  await page.getByText("We have sent the document to doctor@demo.example.").waitFor();
  await waitForRoute(page, "/documents/9201");
  await page.goBack();
  await waitForRoute(page, "/episodes/8302");
});

test("a document that is on its way appears by itself, and a lost one can be asked for again", async () => {
  const page = await openRecord(classic, "/documents/9206");
  await page.getByText("We are getting this document").waitFor();
  await app.pass(15);
  await app.pass(15);
  await button(page, "Open").waitFor();
  await goTo(page, classic, `${anna}/documents/9207`);
  await page.getByText("We are getting this document").waitFor();
  await app.pass(60);
  await button(page, "Try again").click();
  await page.getByText("We are getting this document").waitFor();
});

test("a file is downloaded, and the app stays and says so where the clinic hasn't got it", async () => {
  const page = await openRecord(classic, "/documents/9205", phone);
  const [file] = await Promise.all([page.waitForEvent("download"), button(page, "Download").click()]);
  expect(file.suggestedFilename()).toBe("chest-x-ray.png");
  app.platform.control({ fail: [{ match: "download/document", status: 403, answer: "Closed" }] });
  await button(page, "Download").click();
  await page.getByText(/could not be downloaded/).waitFor();
  await button(page, "Open").waitFor();
});

describe("a shared document", () => {
  test.each(everywhere)("of %s is opened by a stranger", async (_, front, viewport) => {
    const page = await openRecord(front, "/documents/9201", viewport);
    await front.shareByLink(page);
    await page.getByLabel("Passcode").last().fill(front.passcode);
    await expectNoBarriers(page);
    // A session that ends on the way takes nothing of the form along.
    const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" } as const;
    app.platform.control({ fail: [{ match: "POST downloads/9201/shares", answer }] });
    await button(page, "Create a link").last().click();
    await page.waitForURL(/#login/);
    await app.signIn(page);
    await enterCode(page);
    await expect.poll(() => page.getByLabel("Passcode").last().inputValue()).toBe(front.passcode);
    await button(page, "Create a link").last().click();
    const field = page.getByRole("dialog").locator("input[readonly]");
    const link = new URL(await field.inputValue());

    const stranger = await app.open(
      `${front.query ? `${front.query}&` : "?"}${link.search.slice(1)}${link.hash}`,
      viewport,
    );
    await stranger.getByLabel("Passcode").fill("1111");
    await button(stranger, "Open").click();
    await stranger.getByText("This passcode is not right.").waitFor();
    await expectNoBarriers(stranger);
    await stranger.getByLabel("Passcode").fill(front.passcode);
    await button(stranger, "Open").click();
    await stranger.getByText("Cholesterol test result").waitFor();
    await expectNoBarriers(stranger);
    await button(stranger, "Open").click();
    // Some browsers hand the file to a program of its own and close the window again.
    const isDelivered = () => app.platform.log().some(({ call, status }) => call.endsWith("/file") && status < 300);
    await expect.poll(isDelivered).toBe(true);
    // The passcode is asked for again, and nothing of the document is there before.
    await stranger.reload();
    await stranger.getByLabel("Passcode").waitFor();
    expect(await stranger.getByText("Cholesterol").count()).toBe(0);
  });

  test.each(frontEnds)("of %s opens also for a doctor who is signed in", async (_, { query }) => {
    const page = await app.open("#login");
    await app.signIn(page, "doctor");
    const address = `${query || "?"}&token=demo-share-7001#dossier/sharedDocuments/9201/shares/7001`;
    const shared = await app.openBeside(page, address);
    await shared.getByText("Cholesterol test result").waitFor();
  });

  test.each(frontEnds)("of %s is closed once its link has expired", async (_, { query }) => {
    const address = `${query || "?"}&token=demo-share-7003#dossier/sharedDocuments/9201/shares/7003`;
    const page = await app.open(address, phone);
    await page.getByText("This link has expired").waitFor();
    await expectNoBarriers(page);
  });
});

describe("nobody sees another person's papers", () => {
  /** Remembers every text that the page has shown, however short. */
  const watch = (page: Page) =>
    page.evaluate(() => {
      const seen = new Set<string>();
      const read = () => seen.add(document.querySelector("#main-region")?.textContent ?? "");
      new MutationObserver(read).observe(document.body, { childList: true, subtree: true, characterData: true });
      Object.assign(window, { seenTexts: seen });
    });
  const seen = (page: Page): Promise<string[]> =>
    page.evaluate(() => [...(window as unknown as { seenTexts: Set<string> }).seenTexts]);

  test.each(frontEnds)("after a change of person in %s", async (_, front) => {
    const page = await openRecord(front);
    await page.getByText("Cholesterol test").waitFor();
    await watch(page);
    await page.getByRole("button", { name: /Anna Rinaldi/ }).click();
    // No finger finds a name before the list has opened.
    await comeToRest(page);
    await page.getByRole("button", { name: /^Leo Rinaldi/ }).click();
    await page.getByText("Vaccination").waitFor();
    await page.goBack();
    await page.getByText("Cholesterol test").waitFor();
    // The page names first whose record it shows.
    const texts = await seen(page);
    const of = (name: string) => texts.filter((text) => /(Anna|Leo) Rinaldi/.exec(text)?.[1] === name).join();
    const [ofAnna, ofLeo] = [of("Anna"), of("Leo")];
    expect([ofAnna.includes("Cholesterol"), ofAnna.includes("Vaccination")]).toEqual([true, false]);
    expect([ofLeo.includes("Cholesterol"), ofLeo.includes("Vaccination")]).toEqual([false, true]);
  });

  test.each(frontEnds)("by a guessed id, and after a sign-out, in %s", async (_, front) => {
    const page = await openRecord(front, "/documents/9201");
    await button(page, "Open").waitFor();
    await goTo(page, front, "dossier/user/1012/documents/9231");
    await waitForRoute(page, front.list);
    expect(await page.getByText("Knee").count()).toBe(0);
    await goTo(page, front, `${anna}/documents/9231`);
    await page.getByText("We could not find this document").waitFor();
    await waitForRoute(page, front.list);

    await goTo(page, front, `${anna}/documents/9201`);
    await button(page, "Open").waitFor();
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
    await page.waitForURL((url) => !url.hash.startsWith("#dossier"));
    await watch(page);
    await page.goBack();
    await page.getByText("What do you need?").waitFor();
    await goTo(page, front, `${anna}/documents/9201`);
    await page.locator("input[type=password]").waitFor();
    expect((await seen(page)).join()).not.toContain("Cholesterol");
    await app.signIn(page, "jacopo.villa");
    await page.getByLabel("Code", { exact: true }).waitFor();
    await enterCode(page);
    await page.getByText("Knee examination").waitFor();
    expect((await seen(page)).join()).not.toContain("Cholesterol");
  });
});
