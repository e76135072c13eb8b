/*
 * Pays appointments and payment requests of one patient through the simulated payment providers,
 * on the app's page, in frames, in dialogs and on pages of their own. `openPayment` signs in at a
 * payment's address, the test enters a card whose number decides the outcome, and `expectPaid`
 * checks the page and then the status stored by the platform. Failures and the passing of time are
 * produced through `app.platform.control`. A failure must be set before the step whose request it
 * should hit.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { desktopMenu } from "../platform/demo/menu.ts";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/**
 * The pages later show only the end of a card number, so the tests recognise this card by "1000",
 * the refused one by "0002" and the challenged one by "0003".
 */
const ACCEPTED_CARD = "4000 0000 0000 1000";
const REFUSED_CARD = "4000 0000 0000 0002";
/**
 * With this card the bank asks a question before it confirms, and `BANK_CODE` is the answer it
 * accepts.
 */
const CHALLENGED_CARD = "4000 0000 0000 0003";
/** The clinic learns of a payment with this card only after the patient has returned. */
const LATE_PAYMENT_CARD = "4000 0000 0000 0007";
/**
 * The payment stays open until a test moves the platform's time forward.
 */
const VERY_LATE_PAYMENT_CARD = "4000 0000 0000 0008";
const BANK_CODE = "123456";

/** The button has the same text in the app and on the providers' pages. */
const PAY_BUTTON_NAME = /^Pay €/;

/** Opens a payment of Petra Lenz, who has an unpaid appointment for each payment method. */
async function openPayment(resid: string, viewport = phone): Promise<Page> {
  // The address is opened before signing in, so the app has to continue to the payment by itself
  // afterwards.
  const page = await app.open(`#payment/pay/${resid}/userid/1017`, viewport);
  await app.signIn(page, "petra.lenz");
  await page.getByRole("heading", { name: "Online payment" }).waitFor();
  return page;
}

/**
 * `exact` concerns only names given as strings: "Continue" must be the whole name. A pattern such
 * as `/4417/` still matches a part of it.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });

/**
 * Reads the platform's own log, because a second charge would not be visible on the page.
 */
const findCharges = () => app.platform.log().filter(({ call }) => call.endsWith("/_pay"));

/**
 * The page may claim success too early, so the stored status is asked as well. It is 2 after a
 * payment and 0 after a cancelled one.
 */
async function expectPaid(page: Page, resid: string): Promise<void> {
  await page.waitForURL(new RegExp(`#reservations/.*print/${resid}`));
  await page.getByText("Prevention").first().waitFor();
  expect(await fetchPaymentStatus(page, resid)).toBe(2);
}

/** Returns the payment status that the platform has stored, whatever the page shows. */
const fetchPaymentStatus = (page: Page, resid: string): Promise<number> =>
  page.evaluate(async (id) => {
    // Runs in the page and uses the session from its cookie, so the patient must still be signed
    // in.
    const sessionid = /sessionid=([^;]+)/.exec(document.cookie)?.[1];
    const response = await fetch(`/api/v3/demo/reservations/${id}`, {
      headers: { authorization: `Bearer ${sessionid}` },
    });
    const { return: record } = await response.json();
    // The record is either the answer itself or lies in its `results`. `Number` makes a status of
    // "2" and 2 equal.
    return Number((record.results ?? record).payment_status);
  }, resid);

async function enterCardInProviderFrames(page: Page, number: string): Promise<void> {
  // Each field lies in an iframe of its own, so a label on the app's page cannot lead to it.
  const type = (field: string, value: string) => page.frameLocator(`#${field} iframe`).locator("input").fill(value);
  await type("card-number", number);
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
}

describe("cards", () => {
  it("a double click charges a stored card only once", async () => {
    const page = await openPayment("7201");
    await expectAccessibleWithoutOverflow(page);
    // Both clicks come before the app can have left the page. The second must be ignored, which
    // the count of charges shows.
    await button(page, PAY_BUTTON_NAME).dblclick();
    await expectPaid(page, "7201");
    expect(findCharges()).toHaveLength(1);
  });

  it("the bank confirms a new card, and after a refusal the patient can use another one", async () => {
    const page = await openPayment("7202");
    await button(page, /4417/).click();
    await page.getByLabel("Name on the card").fill("Petra Lenz");
    await enterCardInProviderFrames(page, REFUSED_CARD);
    await expectAccessibleWithoutOverflow(page);
    await button(page, "Continue").click();
    // This card is accepted by the form and appears with its last digits. The refusal comes only
    // when the payment is made.
    await page.getByText(/0002/).waitFor();
    await button(page, PAY_BUTTON_NAME).click();
    await page.getByText(/refused this card/).waitFor();

    await enterCardInProviderFrames(page, CHALLENGED_CARD);
    await button(page, "Continue").click();
    await page.getByRole("dialog").getByLabel(/Code/).fill(BANK_CODE);
    await button(page, "Confirm").click();
    await page.getByText(/0003/).waitFor();
    // The old refusal has to disappear once another card is chosen, or it would seem to concern
    // the new one.
    await page.getByText(/refused this card/).waitFor({ state: "detached" });
    await button(page, PAY_BUTTON_NAME).click();
    await expectPaid(page, "7202");
    // The last charge is the one with the new card, so it must not name a `user_paymentid`.
    expect(findCharges().at(-1)?.body).not.toContain("&user_paymentid=");
    const storedData = await page.evaluate(() =>
      JSON.stringify([{ ...localStorage }, { ...sessionStorage }, location.href]),
    );
    // The optional space finds the card number both as "4000 0000" and as "40000000". Browser
    // storage and the address are searched together as one text.
    expect(storedData).not.toMatch(/4000 ?0000|once-/);
  });

  it("the card form can be loaded again after parts of it were missing", async () => {
    const page = await app.open("#login", phone);
    await app.signIn(page, "petra.lenz");
    // Set after signing in and before the payment opens, so that these failures hit the loading of
    // the card form.
    for (const match of ["three-d-secure", "card-field.css"]) app.platform.control({ fail: [{ match }] });
    // Changes only the part after `#`, so the app keeps running and is not loaded anew.
    await page.evaluate(() => location.assign("#payment/pay/7202/userid/1017"));
    await button(page, /4417/).click();
    await button(page, "Load the card form again").click();
    // Two parts fail, and the form is expected to need two new attempts: after the first click the
    // button has to be there again.
    await button(page, "Load the card form again").click();
    await page.getByLabel("Name on the card").fill("Petra Lenz");
    await enterCardInProviderFrames(page, ACCEPTED_CARD);
    await expectAccessibleWithoutOverflow(page);
    await button(page, "Continue").click();
    await page.getByText(/1000/).waitFor();
  });

  it("a card number with a missing digit is reported when the patient has left the field", async () => {
    const page = await openPayment("7202");
    await button(page, /4417/).click();
    await page.getByLabel("Name on the card").fill("Petra Lenz");
    const numberField = page.frameLocator("#card-number iframe").locator("input");
    const hint = page.getByText("There seems to be an error in this card number.");
    // Types "4000 0000 0000 100" key by key, as a person would. The count that follows does not
    // wait, so it shows that there is no hint while the field is still in use.
    await numberField.pressSequentially(ACCEPTED_CARD.slice(0, -1));
    expect(await hint.count()).toBe(0);
    await page.frameLocator("#card-expiry iframe").locator("input").fill("09/31");
    await hint.waitFor();
    // Returning to the field is enough to remove the hint, even before the number is corrected.
    await numberField.focus();
    await hint.waitFor({ state: "detached" });
    await enterCardInProviderFrames(page, ACCEPTED_CARD);
    await button(page, "Continue").click();
    await page.getByText(/1000/).waitFor();
  });

  it("the bank's question does not stay or open after the patient has gone back", async () => {
    const page = await app.open("#login", phone);
    await app.signIn(page, "petra.lenz");
    const bankDialog = page.getByRole("dialog").filter({ hasText: "Your bank" });
    // Stops right after "Continue", so the caller can decide whether to wait for the bank's
    // question or to leave before it appears.
    const startBankCheck = async () => {
      await page.evaluate(() => location.assign("#payment/pay/7202/userid/1017"));
      await button(page, /4417/).click();
      await page.getByLabel("Name on the card").fill("Petra Lenz");
      await enterCardInProviderFrames(page, CHALLENGED_CARD);
      await button(page, "Continue").click();
    };
    await startBankCheck();
    await bankDialog.waitFor();
    await page.goBack();
    await bankDialog.waitFor({ state: "detached" });

    // Holds back the bank check: the promise resolves when the request arrives, and its value is
    // the function that lets the request go on. The handler has to be set before the second check
    // starts.
    const answerBankCheck = new Promise<() => void>((resolve) => {
      page.route("**/providers/confirmations", (route) => resolve(() => route.continue()));
    });
    await startBankCheck();
    const answer = await answerBankCheck;
    await page.goBack();
    // The patient must have arrived on the start page before the answer is released, or the test
    // would not cover a late answer.
    await page.getByRole("heading", { name: "What do you need?" }).waitFor();
    // The wait for the response is created before `answer()` runs, so the response cannot be
    // missed.
    await Promise.all([page.waitForResponse("**/providers/confirmations"), answer()]);
    // That something does not appear cannot be awaited, so the app gets a fixed time in which the
    // dialog could still open.
    await page.waitForTimeout(300);
    expect(await bankDialog.count()).toBe(0);
  });

  it("a card is refused if the browser blocks the bank's question", async () => {
    const page = await app.open("#login");
    await app.signIn(page, "petra.lenz");
    app.platform.control({ fail: [{ match: "songbird" }] });
    await page.evaluate(() => location.assign("#payment/pay/7202/userid/1017"));
    await button(page, /4417/).click();
    await page.getByLabel("Name on the card").fill("Petra Lenz");
    await enterCardInProviderFrames(page, CHALLENGED_CARD);
    await button(page, "Continue").click();
    await page.getByText(/Your bank did not confirm this card/).waitFor();
    // The form must remain usable after the failed check, so a card without a bank question goes
    // through in the same visit.
    await enterCardInProviderFrames(page, ACCEPTED_CARD);
    await button(page, "Continue").click();
    await page.getByText(/1000/).waitFor();
  });

  it("a card is entered in the app's own fields and can be stored", async () => {
    const page = await openPayment("7203");
    await button(page, /4417/).click();
    await page.getByLabel("Card number").fill(ACCEPTED_CARD);
    // Typed without the slash, which the field has to accept. The test of the public scripts
    // enters "09/31" instead.
    await page.getByLabel("Expiry date").pressSequentially("0931");
    // One digit is too short, so the app has to complain and keep the form open for the
    // correction.
    await page.getByLabel("Security code").fill("1");
    await button(page, "Continue").click();
    await page.getByText(/check the security code/).waitFor();
    await page.getByLabel("Security code").fill("123");
    await page.getByLabel(/Save this card/).check();
    await button(page, "Continue").click();
    // The new card now stands in the place of the stored one, recognisable by its last digits,
    // before it is charged.
    await button(page, /1000/).waitFor();
    await button(page, PAY_BUTTON_NAME).click();
    await expectPaid(page, "7203");
  });
});

it("the profile shows the stored card, replaces it and removes it", async () => {
  const page = await app.open("#profile/payment_method", phone);
  await app.signIn(page, "petra.lenz");
  await page.getByText(/4417/).waitFor();
  await button(page, "Change").click();
  await enterCardInProviderFrames(page, ACCEPTED_CARD);
  await button(page, "Continue").click();
  // The profile must show the number masked, as four asterisks and the last four digits.
  await page.getByText(/\*{4} 1000/).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await button(page, "Remove").click();
  await button(page, "Yes").click();
  // Waits for the profile, because a message that was shown before it opens would disappear.
  await page.waitForURL(/#profile\/edit/);
  await page.getByText("Your payment method has been removed.").waitFor();
});

it("a booking that needs a card asks for it even if the clinic's menu hides the profile, and going back returns to the booking", async () => {
  // The menu is copied, because a change to the imported object would also reach other code that
  // uses it.
  const menu = { ...desktopMenu, profile: { ...desktopMenu.profile, visible: 0 } };
  app.platform.control({ settings: { desktopMenuConfiguration: menu } });
  const page = await app.open("#login");
  await app.signIn(page);
  // Keeps the current address up to `#` and replaces only the route, so the patient stays signed
  // in.
  await page.goto(page.url().replace(/#.*/, "#availabilities/query/activityid%3D205"));
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByRole("heading", { name: "Payment method" }).waitFor();
  await button(page, "Back").click();
  await getByTestId(page, "summary-book-btn").waitFor();
});

/** The public URLs of scripts, and the local files that simulate these scripts. */
const PUBLIC_SCRIPTS = {
  "https://js.braintreegateway.com/web/3.144.0/js/": "braintree/",
  "https://www.paypalobjects.com/api/checkout.js": "paypal.js",
  "https://bridge.paymill.com/": "paymill.js",
};

it("the providers' public scripts are loaded if the clinic has set no others", async () => {
  const guide = await readFile("ONLINE.md", "utf8");
  // Ties the guide to this test: an address that is changed here but not in the guide makes the
  // test fail.
  for (const url of Object.keys(PUBLIC_SCRIPTS)) expect(guide).toContain(`\`${url}\``);
  // With no scripts set by the clinic, the app has to fall back to the public addresses.
  app.platform.control({ settings: { paymentScripts: {} } });
  const page = await app.open("#login");
  await app.signIn(page, "petra.lenz");
  // Answers all requests to https addresses from the local platform, so nothing depends on the
  // providers' servers.
  await page.context().route(/^https:/, async (route) => {
    const requestedUrl = route.request().url();
    const isScript = route.request().method() === "GET";
    const [url, file] = Object.entries(PUBLIC_SCRIPTS).find(([start]) => requestedUrl.startsWith(start)) ?? ["", ""];
    // For a script, the known start of the address is replaced by the local name: the one ending
    // in "js/" followed by `client.js` becomes `braintree/client.js`. Other methods are calls to a
    // provider, of which only the path is kept.
    const path = isScript ? `/providers/scripts/${requestedUrl.replace(url, file)}` : new URL(requestedUrl).pathname;
    await route.fulfill({ response: await route.fetch({ url: `${app.platform.url}${path}` }) });
  });
  await page.evaluate(() => location.assign("#payment/pay/7202/userid/1017"));
  await button(page, /4417/).click();
  await button(page, "PayPal").waitFor();
  await page.getByLabel("Name on the card").fill("Petra Lenz");
  await enterCardInProviderFrames(page, ACCEPTED_CARD);
  await button(page, "Continue").click();
  await button(page, /1000/).waitFor();

  // The second payment opens in the same running app and has its card fields on the app's page, so
  // a different way of entering cards must work after the first.
  await page.evaluate(() => location.assign("#payment/pay/7203/userid/1017"));
  await button(page, /4417/).click();
  await page.getByLabel("Card number").fill(ACCEPTED_CARD);
  await page.getByLabel("Expiry date").fill("09/31");
  await page.getByLabel("Security code").fill("123");
  await button(page, "Continue").click();
  await button(page, /1000/).waitFor();
});

describe("a provider's payment page", () => {
  const pages: [method: string, resid: string, start: string | RegExp][] = [
    ["CartaSi", "7205", PAY_BUTTON_NAME],
    ["Redsys", "7206", "Pay with another card"],
    ["Ingenico", "7207", PAY_BUTTON_NAME],
    ["Transbank", "7208", PAY_BUTTON_NAME],
    ["Conekta", "7212", PAY_BUTTON_NAME],
    ["PayPal", "7215", PAY_BUTTON_NAME],
    ["PayPal in a portal", "7215@clinic_verona", PAY_BUTTON_NAME],
  ];
  it.each(pages)("of %s returns to the appointment after the payment", async (_method, resid, startButton) => {
    // "7215@clinic_verona" gives 1 and "7215" gives 0, so only the portal row switches this
    // setting on.
    app.platform.control({ settings: { isPortal: Number(resid.includes("@")) } });
    const page = await openPayment(resid);
    await button(page, startButton).click();
    // The button before and after this line can have the same name. Filling the card number in
    // between makes sure that the provider's page is open before the second click.
    await page.getByLabel("Card number").fill(ACCEPTED_CARD);
    await button(page, PAY_BUTTON_NAME).click();
    await expectPaid(page, resid);
  });

  it("can be cancelled", async () => {
    const page = await openPayment("7206");
    await button(page, PAY_BUTTON_NAME).click();
    await button(page, "Cancel and go back").click();
    await page.waitForURL(/#reservations/);
    await page.getByText("You have not paid for the appointment yet.").waitFor();
    await button(page, "Pay now").waitFor();
    // Counted only after the other message is shown. A patient who cancelled on the provider's
    // page has a clear result and needs no warning.
    expect(await page.getByText(/do not pay again/).count()).toBe(0);
    expect(await fetchPaymentStatus(page, "7206")).toBe(0);

    // After going back in the browser, the result of the payment is unknown.
    await button(page, "Pay now").click();
    await button(page, PAY_BUTTON_NAME).click();
    await button(page, "Cancel and go back").waitFor();
    await page.goBack();
    // The same cancellation as before now leads to another message, because an earlier attempt was
    // left without a result and may have been paid.
    await button(page, PAY_BUTTON_NAME).click();
    await button(page, "Cancel and go back").click();
    await page.waitForURL(/#reservations/);
    await page.getByText("If you have already paid, please do not pay again").waitFor();
    expect(await page.getByText("You have not paid for the appointment yet.").count()).toBe(0);
  });

  it("opens in a frame, and the app does not ask for another payment until the clinic confirms this one", async () => {
    const page = await openPayment("7204");
    await button(page, PAY_BUTTON_NAME).click();
    const frame = page.frameLocator("#paypal_hss_iframe");
    await frame.getByLabel("Card number").fill(VERY_LATE_PAYMENT_CARD);
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByText("Payment being confirmed").waitFor();
    expect(await button(page, "Pay now").count()).toBe(0);
    // The changed query string forces a full load, so the app has to know about the open payment
    // without its earlier memory.
    await page.goto(`${app.platform.url}/kiv/index.php?again=1#payment/pay/7204/userid/1017`);
    await page.getByText("Payment being confirmed").waitFor();
    // Moves the platform's time forward, after which the waiting page has to notice the
    // confirmation without being reloaded.
    app.platform.control({ advance: 60 });
    await page.getByText("We have received your payment").waitFor();
    await expectPaid(page, "7204");
  });
});

/** The platform's session expires either together with the one-time user's session in the app, or later. */
it.each([1200, 3600])(
  "after a one-time user's session has expired, the app says that the payment is being confirmed (platform's time limit: %i s)",
  async (idleSeconds) => {
    app.platform.control({ people: { "1017": { onetime_user: 1 } }, sessionLimits: { idle: idleSeconds } });
    const page = await openPayment("7215");
    await button(page, PAY_BUTTON_NAME).click();
    await page.getByLabel("Card number").fill(ACCEPTED_CARD);
    // 21 minutes are 1260 seconds. That exceeds the platform's limit of 1200 but not that of 3600,
    // so in the second run only the app's own session has ended.
    await app.advanceTime(21 * 60);
    // If the app signs the user out, the appointment's page loads first, and removes the payment's result from the URL.
    await page.route(/logout/, async (route) => {
      await page.waitForFunction(() => !window.location.search.includes("payment_end"));
      await route.continue();
    });
    // The payment is completed only now, so the patient returns to the app with an expired
    // session.
    await button(page, PAY_BUTTON_NAME).click();
    await page.getByText("Your payment is being confirmed.").waitFor();
    // The appointment opens again after signing in with the clinic's code.
    await app.signIn(page, "petra.lenz");
    await page.waitForURL(/print\/7215/);
  },
);

it("a payment that was cancelled in its frame can be made later", async () => {
  const page = await app.open("#payment/request/8106/userid/1017", phone);
  await app.signIn(page, "petra.lenz");
  // A frame locator is resolved anew at each use, so it can be created before the frame exists and
  // also finds the one opened after the cancellation.
  const frame = page.frameLocator("#paypal_hss_iframe");
  await button(page, PAY_BUTTON_NAME).click();
  await frame.getByRole("button", { name: "Cancel and go back" }).click();
  await button(page, PAY_BUTTON_NAME).click();
  await frame.getByLabel("Card number").fill(ACCEPTED_CARD);
  await frame.getByRole("button", { name: PAY_BUTTON_NAME }).click();
  await page.getByText("Payment received. Thank you.").waitFor();
});

describe("a payment form that the provider's script shows", () => {
  it("asks for the bank's code and accepts another card after a refusal", async () => {
    const page = await openPayment("7209");
    // The script is requested only when the payment starts, so the first click fails and the
    // second one loads it.
    app.platform.control({ fail: [{ match: "providers/scripts/adyen.js" }] });
    await button(page, PAY_BUTTON_NAME).click();
    await page.getByText(/could not be opened. Nothing was paid/).waitFor();
    await button(page, PAY_BUTTON_NAME).click();
    // Fills in the whole form each time, because it is used again after a refusal and after a
    // wrong code.
    const pay = async (number: string) => {
      await page.getByLabel("Card number").fill(number);
      await page.getByLabel("Expiry date").fill("09/31");
      await page.getByLabel("Security code").fill("123");
      await page.getByLabel("Name on the card").fill("Petra Lenz");
      await button(page, PAY_BUTTON_NAME).click();
    };
    await pay(REFUSED_CARD);
    await page.getByText(/refused this card/).waitFor();
    // The wrong code comes first and has to lead back to the form. The right code then completes
    // the payment, so there is no message to wait for.
    for (const code of ["000000", BANK_CODE]) {
      await pay(CHALLENGED_CARD);
      await page.getByLabel(/Code/).fill(code);
      await button(page, "Confirm").click();
      if (code !== BANK_CODE) await page.getByText(/could not confirm that this is you/).waitFor();
    }
    await expectPaid(page, "7209");
  });

  it("can be opened again after a refused card", async () => {
    const page = await openPayment("7210");
    for (const number of [REFUSED_CARD, ACCEPTED_CARD]) {
      // The first click opens the form and the second one, after the card number, pays. After the
      // refusal the form has to be opened from the start.
      await button(page, PAY_BUTTON_NAME).click();
      await page.getByLabel("Card number").fill(number);
      await button(page, PAY_BUTTON_NAME).click();
      if (number === REFUSED_CARD) await page.getByText(/refused this card/).waitFor();
    }
    await expectPaid(page, "7210");
  });

  it("leaves no cookie with the patient's data when a person at a kiosk reloads the page or signs out", async () => {
    const page = await app.open("?kiosk=7#payment/pay/7210/userid/1017");
    await app.signIn(page, "petra.lenz");
    const readCookies = () => page.evaluate(() => decodeURIComponent(document.cookie));
    // The steps are functions, so each runs only in its turn. Reloading comes first, because after
    // signing out no further payment could be opened.
    for (const leavePage of [() => page.reload(), () => button(page, "Sign out").click()]) {
      await button(page, PAY_BUTTON_NAME).click();
      await page.getByLabel("Card number").waitFor();
      // Proves that the cookie exists at first; otherwise its absence afterwards would mean
      // nothing. The name is readable only after decoding.
      expect(await readCookies()).toContain("Petra");
      await leavePage();
      // Repeated until the name is gone, since the cookie may be removed a moment after the page
      // has been left.
      await expect.poll(readCookies).not.toContain("Petra");
    }
  });

  it("can be closed and opened again", async () => {
    const page = await app.open("#payment/request/8104/userid/1017", phone);
    await app.signIn(page, "petra.lenz");
    const checkout = page.frameLocator("#getnet-checkout");
    await button(page, PAY_BUTTON_NAME).click();
    // The form is cancelled inside its frame, and the app's own button must then open it once
    // more.
    await checkout.getByRole("button", { name: "Cancel and go back" }).click();
    await button(page, PAY_BUTTON_NAME).click();
    await checkout.getByLabel("Card number").fill(ACCEPTED_CARD);
    await checkout.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByText("Payment received. Thank you.").waitFor();
  });

  it("trusts only messages of its own frame, and asks the clinic for the result", async () => {
    const page = await openPayment("7211");
    const checkout = page.frameLocator("#getnet-checkout");
    await button(page, PAY_BUTTON_NAME).click();
    await checkout.getByLabel("Card number").fill(LATE_PAYMENT_CARD);
    // A frame of another site claims that the payment was successful.
    await page.evaluate(async () => {
      const foreignFrame = document.createElement("iframe");
      // Without `allow-same-origin` the frame gets an origin of its own, so its message comes from
      // neither the app nor the provider.
      foreignFrame.setAttribute("sandbox", "allow-scripts");
      foreignFrame.srcdoc = '<script>parent.postMessage({ status: "success" }, "*")</script>';
      // The listener is added before the frame, so the message cannot be missed. Waiting for it
      // makes sure that the app has received the claim as well.
      const messageReceived = new Promise((resolve) => window.addEventListener("message", resolve, { once: true }));
      document.body.append(foreignFrame);
      await messageReceived;
    });
    // The checkout must still be open here, which shows that the false message did not end the
    // payment.
    await checkout.getByRole("button", { name: PAY_BUTTON_NAME }).click();
    await page.getByText(/is being confirmed/).waitFor();
    await page.getByText("PAY-7211").waitFor();
    expect(await fetchPaymentStatus(page, "7211")).toBe(2);
  });

  it("opens in a dialog, and the page behind it can be scrolled again after closing it", async () => {
    const page = await openPayment("7213");
    // The id belongs to an element around the iframe, not to the iframe itself.
    const form = page.frameLocator("#conekta-embedded-iframe iframe");
    await button(page, PAY_BUTTON_NAME).click();
    await form.getByLabel("Card number").waitFor();
    // The body is fixed while the dialog is open, which keeps the page behind it from scrolling.
    // After closing, the style must be empty again.
    expect(await page.evaluate(() => document.body.style.position)).toBe("fixed");
    await button(page, "Close").click();
    expect(await page.evaluate(() => document.body.style.position)).toBe("");
    const pay = async (number: string) => {
      // Opens the dialog for each attempt, so the second call also shows that a refusal has closed
      // the first one.
      await button(page, PAY_BUTTON_NAME).click();
      await form.getByLabel("Card number").fill(number);
      await form.getByLabel("Name on the card").fill("Petra Lenz");
      await form.getByRole("button", { name: "Pay" }).click();
    };
    await pay(REFUSED_CARD);
    await page.getByText(/refused this card/).waitFor();
    await pay(ACCEPTED_CARD);
    await expectPaid(page, "7213");
  });
});
