/*
 * Runs browser tests of how the app reacts when it is opened through a link: external sign-ins,
 * payment links, the clinic's own link, phone app URLs, notifications and plain deep links. The
 * tests share one `app`, whose simulated platform holds the clinic's data, a request log and a
 * clock that a test can move. A typical test creates a session or a token, puts it into a URL,
 * opens that URL in a page and waits for visible text. Windows of one browser context share
 * cookies and local storage, and many tests check whose session each window then uses. Platform
 * settings, data changes and request routes have to be in place before the step that depends on
 * them.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { documentBills } from "../platform/providers/bills.ts";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { issueToken, tokenReasons } from "../platform/resources/tokens-store.ts";
import { simulatePhoneShell } from "./phone-shell.ts";
import { desktop, getByTestId, phone, setUpBrowserTests, waitForAnimations } from "./setup.ts";

/**
 * Code outside the tests reads `app.platform` only inside functions. Vitest evaluates the
 * `test.each` tables while it collects the tests, before any test or hook runs, so the tables too
 * contain functions that create links and not finished links.
 */
const app = setUpBrowserTests();

/**
 * `startAppByLink` sends the same two parameters in the opposite order, so its query string
 * differs from this one.
 */
const PHONE_APP_QUERY = "?forceMobileApp=1&dbName=demo";
/**
 * The token must be followed by another parameter: one test removes it with `/token=[^&]+&/`,
 * which needs the closing `&` and leaves `?auth_mode=from_kez111&forcePage=...`.
 */
const CLINIC_LINK = "?token=demo-kez111&auth_mode=from_kez111&forcePage=reservations&forceRoute=print/7003";

/**
 * `exact` matters because Playwright otherwise matches a name as a substring and ignores case, so
 * longer labels containing these words would match too. A wait on a locator fails if several
 * elements match.
 */
const signInButton = (page: Page) => page.getByRole("main").getByRole("button", { name: "Sign in", exact: true });

/** Creates a link with which Petra pays for an appointment. */
function createPaymentLink(): string {
  // The ids 7206 and 1017 are written both here and in the route below, so change them together. A
  // test that needs a token and a route that disagree replaces the route afterwards.
  const tokenData = { entity: "reservation", entity_id: "7206", reason: tokenReasons.payReservation, userid: "1017" };
  return `?token=${issueToken(app.platform.clinic, tokenData).token}&auth_mode=from_payment#payment/pay/7206/userid/1017`;
}

/**
 * Creates the link for paying document 8202. It differs from the appointment link in the token's
 * entity and reason, in the extra `pay_document=1` and in the route. The id is also the key under
 * which the test finds the bill.
 */
function createDocumentPaymentLink(): string {
  const tokenData = { entity: "download", entity_id: "8202", reason: tokenReasons.payDocument, userid: "1017" };
  const { token } = issueToken(app.platform.clinic, tokenData);
  return `?token=${token}&auth_mode=from_payment&pay_document=1#payment/document/8202/userid/1017`;
}

/** Enters a card, because a link does not give access to the patient's stored card. */
const enterCard = (page: Page) => page.getByLabel("Card number").fill("4000 0000 0000 1000");

/**
 * Signs in the default user in a page of its own and returns the session id for use in a link.
 * Nobody signs out here, so the session can be handed over to another page. Without a `sessionid`
 * cookie the result is an empty string, and the test then fails only later, when it waits for the
 * signed-in page.
 */
async function createPatientSession(): Promise<string> {
  const page = await app.open("#login");
  await app.signIn(page);
  // The storage state also contains cookies that scripts in the page cannot read, which
  // `document.cookie` would leave out.
  const { cookies } = await page.context().storageState();
  return cookies.find(({ name }) => name === "sessionid")?.value ?? "";
}

/** Opens the phone app with a link that arrives `delayMs` milliseconds after the app can handle links. */
async function startAppByLink(page: Page, link: string, delayMs = 0): Promise<void> {
  // The script has to be registered before `goto`, because it runs at the start of each document
  // that the context loads from then on. That also means that a later reload in this context would
  // deliver the link again. The function runs in the browser and cannot see the variables of this
  // file, so the link and the delay are passed as an argument.
  await page.context().addInitScript(
    ([url, delay]) => {
      const appWindow = window as unknown as { handleOpenURL?: (url: string) => void };
      // Checks every 5 ms whether the app has defined its handler. The delay is counted from the
      // check that finds it, not from the page load, so a delay of 0 still delivers the link in a
      // separate task after the handler exists.
      const timer = setInterval(() => {
        if (!appWindow.handleOpenURL) return;
        clearInterval(timer);
        // Looks the handler up again when the delay is over, so a handler that the app has
        // replaced in the meantime gets the link.
        setTimeout(() => appWindow.handleOpenURL?.(String(url)), Number(delay));
      }, 5);
    },
    [link, delayMs] as const,
  );
  // Changes the query too, because a new route alone would not restart the app.
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo&forceMobileApp=1`);
}

// The delays are chosen around the platform's delay of 300 set below: 0 and 60 are shorter, 300 is
// equal and 900 is longer. The link therefore arrives at different stages of the app's first
// requests.
test.each([0, 60, 300, 900])(
  "a link that arrives %i ms after the phone app has started signs the user in and opens its page",
  async (delayMs) => {
    // The session is created before the platform is slowed down, so the delay affects only the
    // phone app that is being tested.
    const sessionid = await createPatientSession();
    app.platform.control({ delay: 300 });
    const page = await app.open(PHONE_APP_QUERY, phone);
    await startAppByLink(page, `clinicdemo://?sessionid=${sessionid}&forcePage=reservations`, delayMs);
    await page
      .getByRole("heading", { name: /appointments/i })
      .first()
      .waitFor();
    expect(page.url()).toMatch(/#reservations/);
  },
);

test("returning from a payment starts the phone app and shows the result", async () => {
  const page = await app.open(`${PHONE_APP_QUERY}#login`, phone);
  await app.signIn(page);
  // Waits until the sign-in has left the login route, whichever page follows. The next step loads
  // another document, which could otherwise interrupt a sign-in that is still in progress. Other
  // tests wait in the same way for this reason.
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  // The space in the message is not encoded. The text reaches the handler as a string argument and
  // not through the address bar, so it arrives exactly as written. The link names no page; the
  // test expects the appointments because the result is for a reservation.
  const paymentResult = "response=error&alertType=error&alertMsg=Card refused&resid=7007&userid=1001&type=reservation";
  await startAppByLink(page, `clinicdemo://?auth_mode=from_payment&${paymentResult}`);
  await page.waitForURL(/#reservations/);
  await page
    .getByRole("heading", { name: /appointments/i })
    .first()
    .waitFor();
  await page.getByText("Card refused").waitFor();
});

test("a link from an external sign-in opens its page, and an expired one shows a message", async () => {
  const sessionid = await createPatientSession();
  // The same session id opens the profile twice, first with a fast and then with a slow platform.
  // The delay of 600 stays in force for the expired link after the loop.
  for (const delay of [0, 600]) {
    app.platform.control({ delay });
    const page = await app.open(`?oauthSession=${sessionid}#profile/edit`, phone);
    await page.getByRole("heading", { name: "My profile" }).waitFor();
  }
  const expiredLinkPage = await app.open("?oauthSession=used-up", phone);
  await expiredLinkPage.getByText("This link can no longer be used").waitFor();
});

test("an external sign-in replaces another user who is still signed in", async () => {
  const sessionid = await createPatientSession();
  const page = await app.open("#login", phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  const main = page.getByRole("main");

  // An expired link does not sign the current user out.
  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=used-up#profile/edit`);
  await page.getByText("This link can no longer be used").waitFor();
  await main.getByText("Petra Lenz").waitFor();

  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=${sessionid}#profile/edit`);
  await page.getByText("You are now signed in as Anna Rinaldi.").waitFor();
  await main.getByText("Anna Rinaldi").waitFor();
  // The route must survive the change of user, so the whole hash is compared and not just its
  // beginning.
  expect(new URL(page.url()).hash).toBe("#profile/edit");

  const newPage = await app.open("#login", phone);
  await app.signIn(newPage, "petra.lenz");
  await newPage.waitForURL(({ hash }) => !hash.startsWith("#login"));
  // Removes the cookies but leaves local and session storage. The app then starts with data stored
  // for the previous user and no session cookie for them, and still has to announce the change.
  // This part uses `sessionid` where the links above use `oauthSession`.
  await newPage.context().clearCookies();
  await newPage.goto(`${app.platform.url}/kiv/index.php?sessionid=${sessionid}#profile/edit`);
  await newPage.getByText("You are now signed in as Anna Rinaldi.").waitFor();
});

test.each([
  [
    "a link",
    async () => `/kiv/index.php?oauthSession=${await createPatientSession()}#profile/edit`,
    "Anna Rinaldi",
    "What do you need?",
    "Somebody else has signed in",
  ],
  // The other window waits until the invited person has entered a password.
  ["an invitation", () => "/demo/invitation", "Rita C.", "Forgot your password?", "Please sign in again."],
])(
  "opening %s for another person replaces the signed-in user, and the other window shows a message",
  async (_, createLink, expectedName, expectedText, expectedMessage) => {
    const otherWindow = await app.open("#login");
    await app.signIn(otherWindow, "petra.lenz");
    await otherWindow.waitForURL(({ hash }) => !hash.startsWith("#login"));
    // A page of the same context shares cookies and local storage with the other window, as a
    // second tab does. A page with its own context could not affect the other window.
    const page = await otherWindow.context().newPage();
    // The link is created only now, after the first user has signed in, because the external case
    // needs a new session for the other person.
    await page.goto(`${app.platform.url}${await createLink()}`);
    await page.getByRole("main").getByText(expectedName).waitFor();
    await otherWindow.getByText(expectedText).waitFor();
    await otherWindow.getByText(expectedMessage).waitFor();
    // After a reload nothing is left in the page's memory, so the name can appear again only if
    // the new session was really stored.
    await page.reload();
    await page.getByRole("main").getByText(expectedName).waitFor();
  },
);

test("unsaved text is kept for its user when an invitation for another person was opened in the same browser", async () => {
  const otherWindow = await app.open("#login");
  await app.signIn(otherWindow, "petra.lenz");
  await otherWindow.evaluate(() => location.assign("#contactus/support"));
  // `fill` waits for the field, so it also covers the time that the route change needs.
  await otherWindow.getByLabel("Your message").fill("Where can I park?");
  const page = await otherWindow.context().newPage();
  await page.goto(`${app.platform.url}/demo/invitation`);
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await signInButton(page).waitFor();
  // The same user signs in again in the window where the text was typed. The text has to come back
  // although the invitation has ended that user's session in between.
  await app.signIn(otherWindow, "petra.lenz");
  // Polls, because the form may be shown before the kept text is filled in.
  await expect.poll(() => otherWindow.getByLabel("Your message").inputValue()).toBe("Where can I park?");
});

test("no personal data are shown while an external sign-in cannot be checked", async () => {
  const sessionid = await createPatientSession();
  const page = await app.open("#login", phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));

  const signInPattern = /fn=login/;
  // Lets only the sign-in requests fail, so the app itself still loads. The route must exist
  // before `goto`, or the check of the new session could get through.
  await page.route(signInPattern, (route) => route.abort());
  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=${sessionid}#profile/edit`);
  const retryButton = page.getByRole("button", { name: "Try again now" });
  await retryButton.waitFor();
  // `textContent` also returns text that is in the document but hidden, so the name must not even
  // be present invisibly. The retry button is awaited first, because an empty page would pass this
  // check too.
  expect(await page.textContent("body")).not.toMatch(/Petra|Lenz/);
  // Uses the same pattern object as `route`, so that exactly this block is removed and the retry
  // can succeed.
  await page.unroute(signInPattern);
  await retryButton.click();
  await page.getByRole("main").getByText("Anna Rinaldi").waitFor();
});

test("a link that opens the phone app replaces the signed-in user", async () => {
  const sessionid = await createPatientSession();
  const page = await app.open(`${PHONE_APP_QUERY}#login`, phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await startAppByLink(page, `clinicdemo://?sessionid=${sessionid}&forcePage=profile&forceRoute=profile/edit`);
  await page.waitForURL(/#profile\/edit/);
  await page.getByRole("main").getByText("Anna Rinaldi").waitFor();
});

test("a link can contain the key of a message, which the app then shows", async () => {
  // `forceMsg` carries a key and not the text itself: `Alert%20Title` is decoded to "Alert Title",
  // and the app shows a different sentence for it.
  const page = await app.open("?forcePage=login&forceMsg=Alert%20Title");
  await page.getByText("That did not work. Please try again in a moment.").waitFor();
});

test("a notification that starts the phone app opens its page", async () => {
  const page = await app.open("#maintenance", phone);
  const phoneAppUrl = await simulatePhoneShell(page, app.platform);
  await page.goto(`${phoneAppUrl}#login`);
  await app.signIn(page);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await page.evaluate(() => {
    const notification = { additionalData: { custom: { kiv: { forcePage: "reservations" } } } };
    // Session storage survives a navigation within the same tab and origin, so the tap is still
    // there when the app starts below. It is stored as JSON because storage holds only strings.
    sessionStorage.tappedNotification = JSON.stringify(notification);
  });
  // Delays the code of the first page, so that the notification arrives before this page is shown.
  await page.route(/assets\/.*search.*\.js/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  // The added `?` makes the address differ in more than its hash, so the browser loads the app
  // again and does not just change the route.
  await page.goto(`${phoneAppUrl}?`);
  await page.waitForURL(/#reservations/);
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  // The delayed code of the first page may arrive after the appointments are shown. The address is
  // therefore checked again once the network is quiet, which would reveal that the first page had
  // taken over the route.
  await page.waitForLoadState("networkidle");
  expect(page.url()).toMatch(/#reservations/);
});

test("the phone app stays signed in for days, and a notification shows the appointment's current status", async () => {
  const page = await app.open("#maintenance", phone);
  await page.goto(`${await simulatePhoneShell(page, app.platform)}#login`);
  await app.signIn(page);
  // The filter is encoded so that it stays one segment of the route:
  // `activityid%3D102%26insuranceid%3D1` stands for `activityid=102&insuranceid=1`.
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await getByTestId(page, "availabilities-slot-btn").last().click();
  const bookButton = getByTestId(page, "summary-book-btn");
  await bookButton.waitFor();
  // Counts the sign-in requests in the platform's log. The expected values build on each other: 1
  // after signing in, 2 after the session was renewed for the booking and 3 after the first return
  // to the app. An additional sign-in before this point would shift them all.
  const countSignIns = () => app.platform.log().filter(({ call }) => call.includes("fn=login")).length;
  /**
   * Waits until the app sends no more requests, because the test then moves the platform's clock and shortly afterwards
   * the phone's. The app would renew its session for a request in between, and could not renew it again in the same
   * minute.
   */
  const waitForRequests = async () => {
    // Compares the number of logged requests before and after a second. With 40 and then 42
    // requests it waits again; with 42 and 42 it ends. The body runs at least once, so a full
    // second passes in any case.
    let requestCount: number;
    do {
      requestCount = app.platform.log().length;
      await page.waitForTimeout(1000);
    } while (app.platform.log().length > requestCount);
  };

  // Moves only the platform's clock, because the phone has suspended the app for a night. The session has expired, and
  // the connection is slow.
  app.platform.control({ advance: 9 * 3600 });
  await page.route(/\/reservations\?/, async (route) => {
    // The first booking attempt is sent while only one sign-in has been counted, so it passes
    // without delay. Once the second sign-in is in the log, a POST is the attempt that the app
    // repeats with the renewed session, and this one is held back.
    const isRepeated = route.request().method() === "POST" && countSignIns() === 2;
    // Moves the clock by 20 seconds in steps of one while the request waits, so timers in the page
    // run one after another as on a slow connection. For other requests the condition is false at
    // once.
    for (let seconds = 0; isRepeated && seconds < 20; seconds += 1) await app.advanceTime(1);
    await route.continue();
  });
  await bookButton.click();
  await page.getByText("Your appointment is booked.").waitFor();
  // `count` does not wait, so it is read only after the confirmation is visible. The slow repeated
  // request must not have led to the warning about an unclear booking.
  expect(await page.getByText("Please do not book it again").count()).toBe(0);
  // Exactly one renewal is expected. A higher number would mean that the app signed in again for
  // the same booking.
  expect(countSignIns()).toBe(2);
  await waitForRequests();

  await app.hideAndReturn(page, 9 * 3600);
  await expect.poll(countSignIns).toBe(3);
  await page.getByText("Follow-up visit").first().waitFor();

  // Takes the new appointment's id from the route, for example `7300` from `print/7300`. Without a
  // match it is an empty string, and the last wait of the test then fails.
  const resid = /print\/(\d+)/.exec(page.url())?.[1] ?? "";
  const appointment = appointments(app.platform.clinic).get(resid);
  await page.evaluate(() => location.assign("#reservations"));
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await waitForRequests();
  // Changes the record directly in the platform's data, without a request from the app. The phone
  // still holds the old status, so "Cancelled" can appear only if the app loads the appointment
  // again.
  Object.assign(appointment ?? {}, { is_pending: appointmentStatus.cancelledByClinic });
  await app.hideAndReturn(page, 9 * 3600);
  // Here the notification arrives while the app is running, through a function of the window,
  // whereas the test above leaves it in storage before the start. The id is passed as an argument
  // because the function runs in the browser.
  await page.evaluate((id) => {
    const kiv = { forcePage: "reservations", forceRoute: `print/${id}` };
    (window as unknown as { notify(notification: object): void }).notify({ additionalData: { custom: { kiv } } });
  }, resid);
  await page.waitForURL(/print/);
  await page.getByRole("main").getByText("Cancelled").first().waitFor();
});

test("when the session expires in the phone app, unsaved text is kept, and an appointment can still be cancelled", async () => {
  const page = await app.open("#maintenance", phone);
  await page.goto(`${await simulatePhoneShell(page, app.platform)}#login`);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#contactus"));
  const message = page.getByRole("main").getByRole("textbox").last();
  await message.fill("Where can I park?");
  await app.hideAndReturn(page, 9 * 3600);
  // One sign-in comes from the test and the second from the app's renewal. Waiting for it matters,
  // because the text read before the renewal would prove nothing.
  await expect.poll(() => app.platform.log().filter(({ call }) => call.includes("fn=login")).length).toBe(2);
  expect(await message.inputValue()).toBe("Where can I park?");

  await page.evaluate(() => location.assign("#reservations/print/7003"));
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  await page.getByRole("option").first().click();
  // The session expires while the dialog is open, after the reason was chosen. The confirmation
  // below is therefore the first action that the user takes with an expired session.
  await app.advanceTime(9 * 3600);
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("main").getByText("Cancelled").first().waitFor();
});

test.each([
  ["older", ""],
  ["newer", "&enableNewSearch=1"],
])(
  "a link to a service that is no longer offered shows a button that opens the %s search",
  async (_, searchParameter) => {
    const page = await app.open(`?activityid=999${searchParameter}`, phone);
    await page.getByRole("button", { name: "Search again" }).click();
    await page
      .getByRole("button", { name: /^(Which service|What are you looking for)/ })
      .first()
      .waitFor();
    // The address must lose the missing service, or a reload would lead to the same message again.
    expect(page.url()).not.toContain("activityid=999");
  },
);

test.each([
  ["the app without the link", () => "#reservations"],
  ["the same URL", (page: Page) => page.url().replace(/^[^?]+/, "")],
  [
    "the URL to which the payment provider returned",
    (_: Page, returnUrl: string) => `${new URL(returnUrl).search}#reservations`,
  ],
])("the clinic's link signs in only its own window, not a window that opens %s", async (_, getUrl) => {
  // This link has no `forceRoute`, so it opens the list and the test can choose the appointment to
  // pay for.
  const page = await app.open("?token=demo-kez111&auth_mode=from_kez111&forcePage=reservations", phone);
  const title = page.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  await page.reload();
  // Pays, because the payment provider returns to another URL of the app. One case opens this URL in a new window.
  await page.getByRole("button", { name: "Tue 10 February, 08:30" }).click();
  // A locator is evaluated again for each action. This one finds first the button in the app and
  // later the one on the payment provider's page, whose label begins in the same way.
  const payButton = page.getByRole("button", { name: /^Pay €/ });
  await page.getByRole("button", { name: "Pay now" }).or(payButton).click();
  await payButton.click();
  await page.getByLabel("Card number").fill("4000 0000 0000 1000");
  // Starts listening before the click and awaits the result later. If the wait began after the
  // click, the request could already be over.
  const returnRequest = page.waitForRequest(/payment_end/);
  await payButton.click();
  await page.getByText("We have received your payment.").waitFor();

  // The functions in the table return only the part after `index.php`. For the same URL, the
  // expression removes the characters before the first `?` and keeps the query and the hash.
  const newWindowUrl = getUrl(page, (await returnRequest).url());
  const newWindow = await app.openAnotherWindow(page, newWindowUrl);
  const newWindowSignInButton = newWindow.getByRole("button", { name: "Sign in", exact: true });
  await newWindowSignInButton.waitFor();
  // Reloads because the first load and a later one may read different stored data; the window must
  // be signed out both times.
  await newWindow.reload();
  await newWindowSignInButton.waitFor();
  // The window with the link stays signed in, because a payment may be in progress there.
  await page.reload();
  await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
  // With the link's window closed, the same address is opened once more. The remaining window must
  // not take over the session that the closed one used.
  await page.close();
  await newWindow.goto(`${app.platform.url}/kiv/index.php${newWindowUrl}`);
  await newWindow.reload();
  await newWindowSignInButton.waitFor();
  await app.signIn(newWindow, "petra.lenz");
  await newWindow.getByText("Nutrition advice").first().waitFor();
  // The other patient's own appointment is awaited first, so this check runs on a list that has
  // been loaded and not on an empty page.
  expect(await newWindow.textContent("main")).not.toContain("Rinaldi");
});

test.each([
  ["the signed-in user", "patient"],
  ["another user", "petra.lenz"],
])("opening the clinic's link for %s does not change the session in other windows", async (_, userName) => {
  const signedInWindow = await app.open("#login");
  await app.signIn(signedInWindow, userName);
  await signedInWindow.evaluate(() => location.assign("#contactus"));
  const message = signedInWindow.getByLabel("Your message");
  await message.fill("Where can I park?");
  // The link is opened in the same browser, so its session has to exist beside the shared one
  // without replacing it, even if both belong to the same person.
  const linkWindow = await app.openAnotherWindow(signedInWindow, CLINIC_LINK);
  const cancelButton = linkWindow.getByRole("button", { name: "Cancel appointment" });
  await cancelButton.waitFor();
  await linkWindow.reload();
  await cancelButton.waitFor();
  expect(await message.inputValue()).toBe("Where can I park?");
  await signedInWindow.reload();
  await getByTestId(signedInWindow, "logged-user-menu").click();
  await getByTestId(signedInWindow, "logout-button").click();
  // The message also survived the reload, so signing out asks for confirmation first. Without this
  // step the user would stay signed in and the wait for the sign-in button would fail.
  const unsentMessageDialog = signedInWindow
    .getByRole("dialog")
    .filter({ hasText: "Your message has not been sent yet" });
  await unsentMessageDialog.getByRole("button", { name: "Sign out" }).click();
  await signInButton(signedInWindow).waitFor();
  // Signing out in one window must not end the session of the link, and the reload shows that this
  // session is still valid.
  await linkWindow.reload();
  await cancelButton.waitFor();
});

test("nobody is signed in after the browser was closed, even if a window with the clinic's link was open", async () => {
  const signedInWindow = await app.open("#login");
  await app.signIn(signedInWindow);
  const linkWindow = await app.openAnotherWindow(signedInWindow, CLINIC_LINK);
  await linkWindow.getByRole("button", { name: "Cancel appointment" }).waitFor();
  const { cookies, origins } = await signedInWindow.context().storageState();
  // Playwright reports -1 as the expiry of a cookie that ends with the browser. A positive value
  // would mean a cookie that is still there after a restart.
  expect(cookies.filter(({ expires }) => expires > 0)).toEqual([]);
  // A new browser profile with the saved storage, but without the cookies, is like a browser that was opened again.
  const newPage = await app.open("#maintenance");
  // Local storage belongs to an origin, so a page of the app must be open before the items are
  // written. Session storage is not part of the saved state, and a closed browser would lose it as
  // well.
  await newPage.evaluate((items) => {
    for (const { name, value } of items) localStorage.setItem(name, value);
  }, origins[0]?.localStorage ?? []);
  // The token is removed from the second address, because opening the link with it would be a new
  // sign-in. What remains stands for a restored window that has only its address left.
  for (const url of ["#reservations", CLINIC_LINK.replace(/token=[^&]+&/, "")]) {
    await newPage.goto(`${app.platform.url}/kiv/index.php${url}`);
    await signInButton(newPage).waitFor();
    await newPage.reload();
    await signInButton(newPage).waitFor();
  }
});

test("after a payment by link each window keeps its own session, even if another link was opened meanwhile", async () => {
  const page = await app.open(createPaymentLink(), phone);
  const payButton = page.getByRole("button", { name: /^Pay €/ });
  await payButton.click();
  await page.waitForURL(/providers/);
  // The second link is opened while the payment is in progress, so its session is newer than that
  // of the paying window when the provider returns.
  const linkWindow = await app.openAnotherWindow(page, CLINIC_LINK);
  await linkWindow.getByRole("button", { name: "Cancel appointment" }).waitFor();
  let returnUrl = "";
  // Lets the request reach the provider but keeps the redirect away from the page, so the payment
  // is made and the window stays outside the app. The route is added only now, after the
  // provider's page has loaded, and applies to this page alone.
  await page.route(/providers/, async (route) => {
    const redirect = await route.fetch({ maxRedirects: 0 });
    returnUrl = redirect.headers().location ?? "";
    await route.fulfill({ body: "Please go back to your bank's app." });
  });
  await enterCard(page);
  await payButton.click();
  await expect.poll(() => returnUrl).toContain("paid");
  // The bank's app may open another window.
  const bankWindow = await app.openAnotherWindow(page, returnUrl.replace(/^[^?]+/, ""));
  await bankWindow.getByText("Your payment is being confirmed.").waitFor();
  await signInButton(bankWindow).waitFor();
  await app.signIn(bankWindow);
  // Leaves the app first, so that the next `goto` loads it again even if the address has hardly
  // changed.
  await bankWindow.goto("about:blank");
  await bankWindow.goto(returnUrl);
  await bankWindow.getByText("Your payment is being confirmed.").waitFor();
  expect(await bankWindow.getByText("We could not find").count()).toBe(0);
  // The window that started the payment shows the final result, while the bank's window could only
  // say that the payment is being confirmed.
  await page.goto(returnUrl);
  await page.getByText("We have received your payment.").waitFor();
  await linkWindow.reload();
  await linkWindow.getByRole("button", { name: "Cancel appointment" }).waitFor();
});

test("a user who signs in in another window stays signed in when the session of the clinic's link expires", async () => {
  const linkWindow = await app.open(CLINIC_LINK);
  await linkWindow.getByRole("button", { name: "Cancel appointment" }).waitFor();
  // The two steps separate the ages of the sessions. At the end 1800 + 1900 = 3700 seconds have
  // passed since the link was opened, but only 1900 since the sign-in, so just the link's session
  // has expired.
  await app.advanceTime(1800);
  const signedInWindow = await app.openAnotherWindow(linkWindow, "#login");
  await app.signIn(signedInWindow);
  await app.advanceTime(1900);
  await linkWindow.getByText("You were signed out because").waitFor();
  await signedInWindow.reload();
  await getByTestId(signedInWindow, "logged-user-menu").waitFor();
  // The window whose session ended must still be usable, here for creating an account.
  await linkWindow.getByRole("link", { name: "Create an account" }).click();
  await linkWindow.getByLabel("Choose a password").waitFor();
});

test.each([
  [
    "for a payment",
    "petra.lenz",
    () => createPaymentLink(),
    /^Pay €/,
    ["reservations", "reservations/print/7201"],
    "Pay now",
  ],
  ["from the clinic's own page", "patient", () => CLINIC_LINK, "Cancel appointment", [], "What do you need?"],
])(
  "a link %s gives access to only a part of the app",
  async (_, userName, createLink, buttonName, otherRoutes, expectedText) => {
    // Both patients get an expired password and no validation, because the two cases sign in with
    // different accounts. This has to be set before the link is opened.
    const unverifiedFields = { pwd_expired: 1, validated: "" };
    app.platform.control({ people: { "1001": unverifiedFields, "1017": unverifiedFields } });
    const page = await app.open(createLink(), phone);
    const allowedButton = page.getByRole("button", { name: buttonName });
    await allowedButton.waitFor();
    // Changes only the hash, so the running app handles the route and the page is not loaded
    // again.
    const openRoute = (route: string) => page.evaluate((targetRoute) => location.assign(targetRoute), `#${route}`);
    const forbiddenRoutes = ["password", "family/new", "payment_method", "advanced_options"].map(
      (section) => `profile/${section}`,
    );
    // The payment link is tested with seven routes: four profile sections, the dossier and two for
    // appointments. The clinic's link has five, because it may show appointments. Going back after
    // each route shows that the refusal did not end the link's session.
    for (const route of [...forbiddenRoutes, "dossier", ...otherRoutes]) {
      await openRoute(route);
      await page.getByText("The clinic’s link opens only part of the app.").waitFor();
      await signInButton(page).waitFor();
      await page.goBack();
      await allowedButton.waitFor();
    }
    await openRoute("contactus/support");
    // The contact form is allowed, but it must not reveal the patient's address to whoever holds
    // the link.
    expect(await page.getByLabel("Email").inputValue()).toBe("");
    await page.goBack();
    await allowedButton.waitFor();
    await openRoute("login/vcode");
    await page.getByText(expectedText).waitFor();
    await page.goBack();
    await allowedButton.waitFor();
    await page.reload();
    await allowedButton.waitFor();
    // The link itself does not lead to the new password field. It appears only after a real
    // sign-in, and the reload must not get past it.
    await openRoute("profile/expired");
    await app.signIn(page, userName);
    await page.getByLabel("New password").waitFor();
    await page.reload();
    await page.getByLabel("New password").waitFor();
  },
);

test("a payment link opens no other page when its route is changed", async () => {
  // Keeps the token and replaces only the hash, so the session is valid while the route is one
  // that the link does not cover.
  const page = await app.open(createPaymentLink().replace(/#.*/, "#profile/password"), phone);
  await page.getByText("The clinic’s link opens only part of the app.").waitFor();
});

test.each([
  ["on a phone", phone, "petra.lenz", "Nutrition advice"],
  ["on a desktop for somebody else", desktop, "patient", "Cardiology visit"],
])(
  "a user who pays by link %s can try again after cancelling, and has to sign in to see other appointments",
  async (_, viewport, userName, ownAppointment) => {
    const page = await app.open(createPaymentLink(), viewport);
    const payButton = page.getByRole("button", { name: /^Pay €/ });
    await page.getByRole("button", { name: "Pay later" }).click();
    const payAgainButton = page.getByRole("button", { name: "Pay now" });
    // Changing the date needs more rights than the link gives, so the app asks for a sign-in.
    // Going back must leave the payment possible.
    await page.getByRole("button", { name: "Change date" }).click();
    await signInButton(page).waitFor();
    await page.getByRole("button", { name: /^(Back|Go back)$/ }).click();
    await payAgainButton.click();
    await payButton.click();
    // Cancels on the provider's page, after which the app has to offer the payment again. The
    // second attempt below then uses the same link.
    await page.getByRole("button", { name: "Cancel and go back" }).click();
    await page.getByText("You have not paid for the appointment yet.").waitFor();
    await payAgainButton.click();
    await payButton.click();
    await enterCard(page);
    await payButton.click();
    await page.getByText("We have received your payment.").waitFor();
    await page.getByText(/^Back to (my )?appointments$/).click();
    await app.signIn(page, userName);
    await page.getByRole("main").getByText(ownAppointment).first().waitFor();
  },
);

test("a note for a booking is kept when another patient's payment link is opened in the same tab", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102"));
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  await page.getByRole("dialog").getByRole("textbox").fill("Two weeks of headache");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  const note = page.getByRole("main").getByText("Two weeks of headache");
  await note.waitFor();
  // The query differs from that of the booking, so the whole app is loaded again in this tab and
  // the note cannot survive in memory alone.
  await page.goto(`${app.platform.url}/kiv/index.php${createPaymentLink()}`);
  await page.getByRole("button", { name: /^Pay €/ }).waitFor();
  await page.reload();
  await page.getByRole("button", { name: /^Pay €/ }).waitFor();
  // A reload adds no entry to the history, so a single step back leads from the payment to the
  // booking.
  await page.goBack();
  await note.waitFor();
});

test("when the session of a payment link expires, the app asks the patient to open the link again", async () => {
  const page = await app.open(createPaymentLink(), phone);
  const payButton = page.getByRole("button", { name: /^Pay €/ });
  const expiredMessage = page.getByText("Please open the clinic’s link again.");
  await payButton.waitFor();
  await app.advanceTime(7200);
  await expiredMessage.waitFor();
  // Creates another link, because the session of the first one has expired. Its payment button
  // must appear in the same tab that has just shown the message.
  await page.goto(`${app.platform.url}/kiv/index.php${createPaymentLink()}`);
  await payButton.waitFor();
  // A phone with little memory reloads the page when the user returns.
  app.platform.control({ advance: 7200 });
  // Only the platform's clock was moved, so no timer in the page has reported the end of the
  // session. The app learns of it from the platform after loading.
  await page.reload();
  await expiredMessage.waitFor();
});

test("a patient who pays for a document by link can try again after cancelling, and has to sign in to read the document", async () => {
  const bill = documentBills(app.platform.clinic).get("8202");
  // Sets the payment method in the platform's data before the page loads the bill, so that paying
  // leads to the provider's page, where the test can cancel.
  if (bill) bill.method = "redsys";
  const page = await app.open(createDocumentPaymentLink(), phone);
  const payButton = page.getByRole("button", { name: /^Pay €/ });
  await payButton.click();
  await page.getByRole("button", { name: "Cancel and go back" }).click();
  await page.getByRole("button", { name: "Pay later" }).waitFor();
  await payButton.click();
  await enterCard(page);
  await payButton.click();
  await page.getByText("We have received your payment.").waitFor();
  // Paying does not give access to the content: the link is enough for the payment, but reading
  // the document needs a sign-in.
  await page.getByText("Sign in to see your").waitFor();
});

test("a user who still has to enter the sign-in code cannot avoid it by opening the clinic's link", async () => {
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const page = await app.open("#login");
  await app.signIn(page);
  await page.getByLabel("Code").waitFor();
  // The clinic's link gets a session of its own in the same browser. The first window must not use
  // it to skip the code, neither when the route changes nor after a reload.
  const linkWindow = await app.openAnotherWindow(page, CLINIC_LINK);
  await linkWindow.getByRole("button", { name: "Cancel appointment" }).waitFor();
  await page.evaluate(() => location.assign("#reservations"));
  await page.getByLabel("Code").waitFor();
  await page.reload();
  await page.getByLabel("Code").waitFor();
});

test.each([
  ["a payment", "#payment/pay/7201/userid/1017", "Sign in to pay", /Pay €/],
  ["an appointment", "#reservations/userid/1017/print/7201", "Sign in to see your", "Nutrition advice"],
  ["a document", "#dossier/user/1017/documents/8202", "Sign in to see your", "Second opinion"],
  [
    "a document in the newer health record",
    "?enableNewDossier=1#dossier/user/1017/documents/8202",
    "Sign in to see your",
    "Second opinion",
  ],
])(
  "a link to %s tells another user that it may be for another account, and opens when the right user signs in",
  async (_, link, signInMessage, expectedContent) => {
    app.platform.control({
      people: { "1017": { dossier_privacy: 1, dossier_strong_auth: 1 } },
      settings: { dossierOTPVerification: 0 },
    });
    const page = await app.open(link);
    await page.getByText(signInMessage).waitFor();
    // Signs in the default user, who is not the patient with id 1017 in the link.
    await app.signIn(page);
    await page
      .getByText("This link may be for another account. If so, please sign out and open the link again.")
      .waitFor();
    const signOut = async () => {
      await getByTestId(page, "logged-user-menu").click();
      await getByTestId(page, "logout-button").click();
      await signInButton(page).waitFor();
    };
    await signOut();
    // The next user may not have opened a link, so the login page does not mention it.
    expect(await page.getByText(signInMessage).count()).toBe(0);
    await app.signIn(page, "ines.costa");
    // `count` does not wait, so a message that is still being animated could be missed without
    // this step.
    await waitForAnimations(page);
    expect(await page.getByText("This link may be for another account").count()).toBe(0);
    await signOut();
    // Three of the links consist only of a hash. From a page of the app, `goto` would then just
    // change the route, so the test leaves the app to make the link open like new.
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${link}`);
    await page.getByText(signInMessage).waitFor();
    await app.signIn(page);
    await page.getByText("This link may be for another account").waitFor();
    await signOut();
    // This time the patient from the link signs in directly after the wrong user has signed out,
    // without opening the link again, and still gets to its page.
    await app.signIn(page, "petra.lenz");
    await page.getByRole("main").getByText(expectedContent).first().waitFor();
  },
);

test("an expired link opens its page after signing in", async () => {
  const offerParameters = "forcePage=reservations&forceRoute=print/7048&reason=e_wait";
  // The token is not valid, but the page, the route and the reason are separate parameters. They
  // have to be kept during the sign-in, so that the offer opens afterwards.
  const page = await app.open(`?token=used-up&auth_mode=from_kez111&${offerParameters}`, phone);
  await page.getByText("This link no longer works.").waitFor();
  await app.signIn(page);
  await page.getByRole("button", { name: "Take the earlier time" }).waitFor();
});

test.each([
  ["#profile/advanced_options", "Privacy"],
  ["#dossier/user/1017/documents/8202", "This link may be for another account"],
  ["?enableNewDossier=1#dossier/user/1017/documents/8202", "This link may be for another account"],
  ["#dossier/user/1017/auth", "This link may be for another account"],
])('after signing in, a link to %s shows "%s"', async (url, text) => {
  const page = await app.open(url, phone);
  await app.signIn(page);
  // The text is in the page's main area in some cases and in an alert in others. `first` avoids an
  // error if both contain it.
  await page.getByRole("main").or(page.getByRole("alert")).getByText(text).first().waitFor();
});

test("the phone app reports the next morning that a booking without a response was not made", async () => {
  const page = await app.open("#maintenance", phone);
  const phoneAppUrl = await simulatePhoneShell(page, app.platform);
  await page.goto(`${phoneAppUrl}#login`);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await getByTestId(page, "availabilities-slot-btn").last().click();
  await getByTestId(page, "summary-book-btn").waitFor();
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // Aborts the booking request, so the app gets no response and cannot know whether the
  // appointment was made.
  await page.route(/\/reservations\?/, (route) => route.abort());
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Please do not book it again").waitFor();
  const context = page.context();
  // Closing the page discards its memory and session storage. A new page of the same context keeps
  // cookies and local storage, so the pending booking must have been saved there. The blocked
  // route belonged to the closed page and does not affect the new one.
  await page.close();
  await app.advanceTime(9 * 3600);
  const newPage = await context.newPage();
  await newPage.goto(phoneAppUrl);
  await newPage.getByText(/^Leo Rinaldi, General medicine: Follow-up visit, .* Nothing has been booked/).waitFor();
});

test("the example links in the clinics' guide open the pages that it describes", async () => {
  // The path is relative, so the tests have to run in the directory that contains the guide.
  const guide = readFileSync("ONLINE.md", "utf8");
  // Finds table rows with a description and a link in backticks. The first group is the
  // description and the second is the part after `index.php`, so a row for "a doctor" gives that
  // name and its query or hash.
  const links = [...guide.matchAll(/^\| (.+) \| `https:\/\/clinic\.example\/kiv\/index\.php(.+)` \|$/gm)];
  const texts: Record<string, string[]> = {
    "a doctor": ["Dr. Elena Marchetti", "Book an appointment"],
    "a location": ["Tre Tigli Centro", "Get directions"],
    "the search with a selected service": ["Cardiology visit", "See available times"],
    "the slots of a service": ["Cardiology visit", "Dr. Paolo Ferrante", "Tre Tigli Padova", "10:30"],
    "the slots of a service with one doctor": ["Cardiology visit", "Dr. Elena Marchetti", "10:30"],
    "the slots of a service at one location": ["Cardiology visit", "Tre Tigli Centro", "10:30"],
    "the slots of a service with the prices of an insurance": [
      "Cardiology visit",
      "Times and prices for “Salus Mutua”",
    ],
    "the sign-in page": ["Forgot your password?"],
    "any of these in another language": ["Dr. Elena Marchetti", "Prenota"],
    "any of these from a newsletter's campaign": ["Dr. Elena Marchetti", "Book an appointment"],
  };
  // Compares the names and their order. A new, renamed or moved row in the guide fails here until
  // `texts` is adapted, and a pattern that finds no rows cannot pass with an empty loop.
  expect(links.map(([, name = ""]) => name)).toEqual(Object.keys(texts));
  const page = await app.open("#maintenance");
  for (const [, name = "", url = ""] of links) {
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${url}`);
    const main = page.getByRole("main");
    for (const text of texts[name] ?? []) await main.getByText(text).first().waitFor();
    // A filter is proved by what is missing as well: the unfiltered slots show this doctor, so the
    // check runs after the expected texts are visible. The names here must equal the keys above.
    if (name === "the slots of a service with one doctor")
      expect(await main.innerText()).not.toContain("Dr. Paolo Ferrante");
    if (name === "the slots of a service at one location")
      expect(await main.innerText()).not.toContain("Tre Tigli Padova");
  }
});

test("a link to something that the clinic no longer has shows a message and a button to continue", async () => {
  const page = await app.open("#maintenance", phone);
  const getButton = (name: string) => page.getByRole("button", { name }).first();
  // Each case holds a route, the beginning of the message and a function that returns the next
  // thing to click. For a doctor or a place that is an existing entry in the list, otherwise a
  // button of the search.
  const cases = [
    ["#find_doctor/resource/9999", "The doctor you were looking for", () => page.getByText("Dr. Giulia Conti")],
    ["#find_location/area/9999", "The place you were looking for", () => page.getByText("Tre Tigli Borgo")],
    ["#search/query/activityid=9999", "The service you were looking for", () => getButton("Select")],
    ["#search/query/resourceid=9999", "What you were looking for", () => getButton("Search again")],
    [
      "#availabilities/query/activityid=201&resourceid=9999",
      "The doctor you were looking for",
      () => getButton("Search again"),
    ],
    [
      "?enableNewSearch=1#search/query/activityid=9999",
      "The service you were looking for",
      () => getButton("Which service?"),
    ],
  ] as const;
  for (const [route, text, getNextButton] of cases) {
    // Several cases differ only in their hash, so the app is left each time to start without the
    // state of the previous case.
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${route}`);
    await page.getByText(text).waitFor();
    await getNextButton().click();
  }
});
