/*
 * Drives the payment pages in a browser against a platform that the tests control, and checks what
 * a patient sees when a payment succeeds, is interrupted or is tried twice. A typical test opens a
 * payment route, signs in, clicks the Pay button, waits for the resulting page and then counts the
 * successful charges in the platform's log. The tests share `app`, which opens the windows and
 * lets them delay or fail the platform's answers. Promises for requests and new windows are
 * created before the click that causes them, since a later listener could miss the event.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

/**
 * countCharges reads the platform's whole log, so an expected count of 1 holds only if the log
 * contains no charges from earlier tests.
 */
const app = setUpBrowserTests();

/** Petra Lenz has a stored card and an unpaid appointment for each payment method. */
const PETRA_USER_NAME = "petra.lenz";
const CARD_APPOINTMENT_ID = "7201";
const CHALLENGED_CARD_APPOINTMENT_ID = "7202";
const LOST_RESPONSE_CARD = "4000 0000 0000 0005";
const CHALLENGED_CARD = "4000 0000 0000 0003";

/**
 * Playwright ignores `exact` when the name is a regular expression, so patterns need their own
 * anchors, as in /^Pay €/.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Matches "Pay now", "Pay € 45" and "Pay € 45.50", but not "Pay € 45.5", because cents need two
 * digits. Other pages than the payment page also have a button that fits, so finding it does not
 * prove which page is open.
 */
const getPayButton = (page: Page) => button(page, /^Pay (now|€\s\d+(\.\d\d)?)$/);
/**
 * Counts successful charges only, because browsers repeat a request after a lost connection, and the platform refuses
 * the second one.
 */
const countCharges = () =>
  app.platform.log().filter(({ call, result }) => call.endsWith("/_pay") && result !== "ERROR").length;
/**
 * The part before "print" may vary: both "#reservations/print/7201" and
 * "#reservations/userid/1017/print/7201" match. The wait ends at once if the page is already
 * there.
 */
const waitForAppointment = (page: Page, resid: string) => page.waitForURL(new RegExp(`#reservations/.*print/${resid}`));

/**
 * Takes the route without "#payment/". The route is opened before the sign-in, so it has to
 * survive the login. The returned page may still be loading, which is why callers wait for a
 * button or text first.
 */
async function openPayment(route: string, viewport = desktop): Promise<Page> {
  const page = await app.open(`#payment/${route}`, viewport);
  await app.signIn(page, PETRA_USER_NAME);
  return page;
}

/**
 * Expects the payment page to show the stored card, whose button contains 4417 and leads to the
 * form for a new one. Returns right after "Continue", so a caller whose card needs a confirmation
 * has to answer the dialog itself.
 */
async function enterCard(page: Page, number: string): Promise<void> {
  await button(page, /4417/).click();
  await page.getByLabel("Name on the card").fill("Petra Lenz");
  // Each card field is an input inside its own iframe, which locators on the page itself do not
  // reach.
  const type = (field: string, value: string) => page.frameLocator(`#${field} iframe`).locator("input").fill(value);
  await type("card-number", number);
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
  await button(page, "Continue").click();
}

/** Returns the URL that a page tries to open, even if the browser does not know its scheme. */
async function waitForNavigationRequest(page: Page, scheme: string): Promise<string> {
  // CDP sessions exist only in Chromium-based browsers.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Page.enable");
  // The promise never rejects and has no time limit of its own. Callers must keep it, trigger the
  // navigation and only then await it; awaiting it first would block the test. Navigations to
  // other schemes are ignored.
  return new Promise((resolve) => {
    devtools.on("Page.frameRequestedNavigation", ({ url }) => {
      if (url.startsWith(scheme)) resolve(url);
    });
  });
}

test.each(viewports)(
  "on %s a new card is charged after the bank's confirmation, and a reload shows the paid appointment",
  async (_, viewport) => {
    const page = await openPayment(`pay/${CHALLENGED_CARD_APPOINTMENT_ID}/userid/1017`, viewport);
    await getPayButton(page).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await enterCard(page, CHALLENGED_CARD);
    await page.getByRole("dialog").getByLabel(/Code/).fill("123456");
    await button(page, "Confirm").click();
    // The digits 0003 show that the new card has arrived on the payment page, so the next click
    // does not pay with the card that was selected before.
    await page.getByText(/0003/).waitFor();
    await getPayButton(page).click();
    await waitForAppointment(page, CHALLENGED_CARD_APPOINTMENT_ID);
    // The changed query makes the browser load the document anew; a different hash alone would
    // keep the running app and its memory. It also moves the URL away from the appointment, so the
    // next wait proves a real redirect.
    await page.goto(
      `${app.platform.url}/kiv/index.php?again=1#payment/pay/${CHALLENGED_CARD_APPOINTMENT_ID}/userid/1017`,
    );
    await waitForAppointment(page, CHALLENGED_CARD_APPOINTMENT_ID);
    await page.getByText(/already paid/).waitFor();
    expect(countCharges()).toBe(1);
  },
);

test("a charge whose response is lost is found and not repeated", async () => {
  const page = await openPayment(`pay/${CARD_APPOINTMENT_ID}`);
  await enterCard(page, LOST_RESPONSE_CARD);
  await getPayButton(page).click();
  await waitForAppointment(page, CARD_APPOINTMENT_ID);
  await page.getByText("We have received your payment. Thank you.").waitFor();
  expect(countCharges()).toBe(1);
});

test("without a connection the patient cannot pay again until the first payment has been checked", async () => {
  const page = await openPayment(`pay/${CARD_APPOINTMENT_ID}`);
  await getPayButton(page).waitFor();
  // The order matters: the charge reaches the platform while there is still a connection, then the
  // browser goes offline, and only then does the page see its request fail. Its own attempts to
  // look up the result therefore fail too.
  await page.route("**/_pay?*", async (route) => {
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort();
  });
  await getPayButton(page).click();
  await page.getByRole("heading", { name: "Did your payment arrive?" }).waitFor();
  // isVisible answers immediately without waiting, so it means something only after the heading
  // has appeared.
  expect(await getPayButton(page).isVisible()).toBe(false);
  await page.context().setOffline(false);
  await button(page, "Check again").click();
  await waitForAppointment(page, CARD_APPOINTMENT_ID);
  expect(countCharges()).toBe(1);
});

test("paying in two windows with a reload in between charges the card only once", async () => {
  const page = await openPayment(`pay/${CARD_APPOINTMENT_ID}`);
  // Opened before the first payment, so that this window still offers the Pay button while the
  // other one is charging.
  const otherWindow = await app.openAnotherWindow(page, `#payment/pay/${CARD_APPOINTMENT_ID}`);
  await getPayButton(otherWindow).waitFor();
  const chargeRequest = page.waitForRequest(/_pay\?/);
  app.platform.control({ delay: 1500 });
  await getPayButton(page).click();
  // Waits until the request is sent, not answered. With the delay, the reload then falls between
  // the charge and its response.
  await chargeRequest;
  await page.reload();
  app.platform.control({ delay: 0 });
  await getPayButton(otherWindow).click();
  await Promise.all([
    waitForAppointment(page, CARD_APPOINTMENT_ID),
    waitForAppointment(otherWindow, CARD_APPOINTMENT_ID),
  ]);
  expect(countCharges()).toBe(1);
});

test("going back from a paid appointment skips the payment page", async () => {
  const page = await app.open("#reservations");
  await app.signIn(page, PETRA_USER_NAME);
  await page.getByRole("main").getByText("Nutrition advice").first().waitFor();
  // Changing the hash adds a history entry after "#reservations". Going back once from the
  // appointment must land on that entry, so the payment page may not remain in between.
  await page.evaluate((resid) => window.location.assign(`#payment/pay/${resid}`), CARD_APPOINTMENT_ID);
  await getPayButton(page).click();
  await waitForAppointment(page, CARD_APPOINTMENT_ID);
  await page.goBack();
  await page.getByRole("main").getByText("Sleep consultation").first().waitFor();
  // The `$` is needed because "#reservations/print/7201" also contains "#reservations".
  expect(page.url()).toMatch(/#reservations$/);
});

test("a patient who goes back while paying sees on the appointment's page that the payment has arrived", async () => {
  const page = await app.open(`#reservations/print/${CARD_APPOINTMENT_ID}`, phone);
  await app.signIn(page, PETRA_USER_NAME);
  await getPayButton(page).waitFor();
  // The appointment stays visible while the payment cannot be opened.
  await page.context().setOffline(true);
  await getPayButton(page).click();
  await page.getByText("You are offline").waitFor();
  await page.context().setOffline(false);
  await getPayButton(page).click();
  // The appointment's page has a matching Pay button too. Without this wait, the next line could
  // find the old button before the payment page is open.
  await page.waitForURL(/#payment/);
  await getPayButton(page).waitFor();
  // Holds the charge back until releaseCharge is called, so that the patient can go back while the
  // payment is still open.
  const releaseCharge = await delayRequests(page, "**/_pay?*");
  const chargeRequest = page.waitForRequest(/_pay\?/);
  await getPayButton(page).click();
  await chargeRequest;
  await page.goBack();
  await page.getByText(/please do not pay again/).waitFor();
  releaseCharge();
  await page.getByText(`PAY-${CARD_APPOINTMENT_ID}`).waitFor();
  expect(await getPayButton(page).count()).toBe(0);
  expect(countCharges()).toBe(1);
});

test("a payment is reported after the patient has left the page and reloaded the next one", async () => {
  const page = await openPayment(`pay/${CARD_APPOINTMENT_ID}`, phone);
  await getPayButton(page).waitFor();
  // Resolves once the platform has answered, but the route is never fulfilled, so the page itself
  // does not learn the result. The charge exists while the page still waits for it.
  const chargeProcessed = new Promise<void>((resolve) => {
    page.route("**/_pay?*", (route) => route.fetch().then(() => resolve()));
  });
  await getPayButton(page).click();
  await chargeProcessed;
  await page.evaluate(() => window.location.assign("#profile/details"));
  await page.getByLabel("Street").waitFor();
  // The reload clears the app's memory, so the message has to come from something that outlasts
  // the page.
  await page.reload();
  await page.getByText(/^Prevention: Nutrition advice, .*: We have received your payment/).waitFor();
  expect(countCharges()).toBe(1);
});

test("a patient can pay for a document", async () => {
  const page = await openPayment("document/8201/userid/1017", phone);
  await page.getByText("Medical report").waitFor();
  await getPayButton(page).click();
  // The health record asks for the code before it shows the paid document.
  await page.waitForURL(/#dossier\/user\/1017\/auth/);
  expect(countCharges()).toBe(1);
});

test("a payment request shows that it was paid, also after a reload", async () => {
  const page = await openPayment("request/8101/userid/1017", phone);
  await getPayButton(page).click();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();
  await expectAccessibleWithoutOverflow(page);
});

test.each(["document/8201", "request/8101", "pay/7206"])(
  "staff see the patient's name on the page #payment/%s",
  async (paymentRoute) => {
    const page = await app.open("#login", phone);
    await app.signIn(page, "operator");
    await page.evaluate((route) => window.location.assign(route), `#payment/${paymentRoute}/userid/1017`);
    await page.getByRole("main").getByText("Petra Lenz").waitFor();
  },
);

test("an unpaid payment request can be paid from its success page, and an expired one shows a message", async () => {
  const page = await openPayment("request/8101/userid/1017/success", phone);
  await page.getByRole("heading", { name: "This has not been paid yet" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await getPayButton(page).click();
  // The `$` makes this wait for the address without "/success"; otherwise the current URL would
  // match already. The first click only leads to the payment page, and the second one pays.
  await page.waitForURL(/8101\/userid\/1017$/);
  await getPayButton(page).click();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();

  await page.goto(`${app.platform.url}/kiv/index.php#payment/request/8108/userid/1017`);
  await button(page, /^Pay €/).click();
  await page.getByText("The time to pay this is over.").waitFor();
  expect(await page.getByRole("main").getByRole("button").count()).toBe(0);
  // After the page is opened again, it offers the payment, because the clinic may have extended the time.
  await page.goto(`${app.platform.url}/kiv/index.php#payment/request/8108/userid/1017`);
  await button(page, /^Pay €/).waitFor();
});

test("an error reported by GetNet is not shown as a failure until the clinic has confirmed it", async () => {
  const page = await openPayment("request/8104/userid/1017", phone);
  const checkout = page.frameLocator("#getnet-checkout");
  await getPayButton(page).click();
  await checkout.getByLabel("Card number").fill("4000 0000 0000 0006");
  const statusRequest = "GET payment_requests/8104";
  // Set after the payment page has loaded and just before paying, so that it affects the check of
  // the result and not the opening of the page.
  app.platform.control({ fail: [{ match: statusRequest, times: 0, drop: true }] });
  await checkout.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("We are checking whether your payment has arrived.").waitFor();
  await app.advanceTime(15);
  await page.getByRole("heading", { name: "Did your payment arrive?" }).waitFor();
});

test("after a payment for an appointment that was cancelled meanwhile, a message says that it has not been refunded", async () => {
  app.platform.control({ settings: { displayReservationCancelReason: 0 } });
  const page = await openPayment("pay/7206", phone);
  await getPayButton(page).click();
  // This button shows that the payment has been started but not finished. The appointment is
  // cancelled in the other window at this point, before the last click completes the payment.
  await button(page, "Cancel and go back").waitFor();
  const otherWindow = await app.openAnotherWindow(page, "#reservations/print/7206");
  await button(otherWindow, "Cancel appointment").click();
  const dialog = otherWindow.getByRole("dialog");
  await dialog.getByText(/You started to pay/).waitFor();
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  await button(page, /^Pay €/).click();
  await waitForAppointment(page, "7206");
  await page.getByText(/your payment has not been refunded/).waitFor();
});

test("the phone app opens the provider's page of a payment request in another browser, and then shows the result", async () => {
  const page = await app.open("?forceMobileApp=1&dbName=demo#payment/request/8102/userid/1017", phone);
  await app.signIn(page, PETRA_USER_NAME);
  // The first round closes the provider's page without paying, and the app must still offer the
  // Pay button for the second round, which pays.
  for (const isPaid of [false, true]) {
    const newPage = page.context().waitForEvent("page");
    await getPayButton(page).click();
    const providerPage = await newPage;
    await providerPage.getByRole("heading", { name: "Demo payment page" }).waitFor();
    if (isPaid) await getPayButton(providerPage).click();
    // After paying, the provider's page has to return to the app's address before it is closed.
    // Unpaid, it just stays on its own address.
    await providerPage.waitForURL(isPaid ? /kiv\/index/ : /providers/);
    await providerPage.close();
    if (!isPaid) await page.getByText(/If you have already paid/).waitFor();
  }
  await page.getByText("We have received your payment. Thank you.").waitFor();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();
});

test("the phone app opens the clinic's payment page and returns to the appointment", async () => {
  const page = await app.open("?forceMobileApp=1&dbName=demo#login", phone);
  await page.route("**/customers/demo.js", (route) =>
    route.fulfill({
      contentType: "text/javascript",
      body: 'window.KIV_globals.customerConfig = { schemaUrl: "tretigli" };',
    }),
  );
  await page.reload();
  await app.signIn(page, PETRA_USER_NAME);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  // Keeps everything before the hash, including forceMobileApp and dbName, so only the hash
  // changes and the app stays loaded.
  await page.goto(`${page.url().split("#")[0]}#availabilities/query/activityid%3D901`);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  const newPage = page.context().waitForEvent("page");
  await getByTestId(page, "summary-book-btn").click();

  const browserView = await newPage;
  // Deliberately not awaited: it has to listen before the Pay button is clicked.
  const returnUrl = waitForNavigationRequest(browserView, "tretigli://");
  await getPayButton(browserView).waitFor();
  // The page does not say that a payment was started, because the provider's page has not been opened yet.
  expect(await browserView.getByText(/If you have already paid/).count()).toBe(0);
  await getPayButton(browserView).click();
  const url = await returnUrl;
  expect(url).toContain("response=success");
  // The test browser cannot hand the link to an app, so the test passes it to the app's handler
  // itself. The link is an argument because the function runs in the page and cannot see the
  // test's variables.
  await page.evaluate((link) => (window as unknown as { handleOpenURL(url: string): void }).handleOpenURL(link), url);
  // The appointment was booked during the test, so its number is not known in advance.
  await page.waitForURL(/#reservations\/userid\/1017\/print\/\d+/);
  await page
    .getByText(/paid|arrived/i)
    .first()
    .waitFor();
  expect(countCharges()).toBe(1);
});
