import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

/** Petra Lenz has a stored card, and something to pay by every method. */
const PETRA = "petra.lenz";
const BY_CARD = "7201";
const BY_CONFIRMED_CARD = "7202";
const ANSWER_IS_LOST = "4000 0000 0000 0005";
const CONFIRMED = "4000 0000 0000 0003";

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const payNow = (page: Page) => button(page, /^Pay (now|€\s\d+(\.\d\d)?)$/);
/** Browsers repeat a request by themselves when its connection breaks; the platform refuses to charge for that again. */
const charges = () =>
  app.platform.log().filter(({ call, result }) => call.endsWith("/_pay") && result !== "ERROR").length;
const atAppointment = (page: Page, resid: string) => page.waitForURL(new RegExp(`#reservations/.*print/${resid}`));

async function openPayment(route: string, viewport = desktop): Promise<Page> {
  const page = await app.open(`#payment/${route}`, viewport);
  await app.signIn(page, PETRA);
  return page;
}

async function enterCard(page: Page, number: string): Promise<void> {
  await button(page, /4417/).click();
  await page.getByLabel("Name on the card").fill("Petra Lenz");
  const type = (field: string, value: string) => page.frameLocator(`#${field} iframe`).locator("input").fill(value);
  await type("card-number", number);
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
  await button(page, "Continue").click();
}

/** The address to which a page wants to go, also when no browser knows its scheme. */
async function requestedAddress(page: Page, scheme: string): Promise<string> {
  const session = await page.context().newCDPSession(page);
  await session.send("Page.enable");
  return new Promise((resolve) => {
    session.on("Page.frameRequestedNavigation", ({ url }) => {
      if (url.startsWith(scheme)) resolve(url);
    });
  });
}

test.each(sizes)(
  "on %s a new card pays after the bank's question; a reload shows the paid appointment",
  async (_, size) => {
    const page = await openPayment(`pay/${BY_CONFIRMED_CARD}/userid/1017`, size);
    await payNow(page).waitFor();
    await expectNoBarriers(page);
    await enterCard(page, CONFIRMED);
    await page.getByRole("dialog").getByLabel(/Code/).fill("123456");
    await button(page, "Confirm").click();
    await page.getByText(/0003/).waitFor();
    await payNow(page).click();
    await atAppointment(page, BY_CONFIRMED_CARD);
    await page.goto(`${app.platform.url}/kiv/index.php?again=1#payment/pay/${BY_CONFIRMED_CARD}/userid/1017`);
    await atAppointment(page, BY_CONFIRMED_CARD);
    await page.getByText(/already paid/).waitFor();
    expect(charges()).toBe(1);
  },
);

test("a charge without an answer is found, and not made twice", async () => {
  const page = await openPayment(`pay/${BY_CARD}`);
  await enterCard(page, ANSWER_IS_LOST);
  await payNow(page).click();
  await atAppointment(page, BY_CARD);
  await page.getByText("Your payment has arrived. Thank you.").waitFor();
  expect(charges()).toBe(1);
});

test("without a connection nobody pays again before it is known whether the first payment has arrived", async () => {
  const page = await openPayment(`pay/${BY_CARD}`);
  await payNow(page).waitFor();
  await page.route("**/_pay?*", async (route) => {
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort();
  });
  await payNow(page).click();
  await page.getByRole("heading", { name: "Did your payment arrive?" }).waitFor();
  expect(await payNow(page).isVisible()).toBe(false);
  await page.context().setOffline(false);
  await button(page, "Check again").click();
  await atAppointment(page, BY_CARD);
  expect(charges()).toBe(1);
});

test("two windows and a reload in between charge once", async () => {
  const page = await openPayment(`pay/${BY_CARD}`);
  const other = await app.openBeside(page, `#payment/pay/${BY_CARD}`);
  await payNow(other).waitFor();
  const sending = page.waitForRequest(/_pay\?/);
  app.platform.control({ delay: 1500 });
  await payNow(page).click();
  await sending;
  await page.reload();
  app.platform.control({ delay: 0 });
  await payNow(other).click();
  await Promise.all([atAppointment(page, BY_CARD), atAppointment(other, BY_CARD)]);
  expect(charges()).toBe(1);
});

test("going back from the paid appointment leads past the payment", async () => {
  const page = await app.open("#reservations");
  await app.signIn(page, PETRA);
  await page.getByRole("main").getByText("Nutrition advice").first().waitFor();
  await page.evaluate((resid) => window.location.assign(`#payment/pay/${resid}`), BY_CARD);
  await payNow(page).click();
  await atAppointment(page, BY_CARD);
  await page.goBack();
  await page.getByRole("main").getByText("Sleep consultation").first().waitFor();
  expect(page.url()).toMatch(/#reservations$/);
});

test("who goes back while the payment is being sent sees it arrive at the appointment", async () => {
  const page = await app.open(`#reservations/print/${BY_CARD}`, phone);
  await app.signIn(page, PETRA);
  await payNow(page).waitFor();
  // The appointment stays in sight.
  await page.context().setOffline(true);
  await payNow(page).click();
  await page.getByText("You are offline").waitFor();
  await page.context().setOffline(false);
  await payNow(page).click();
  await page.waitForURL(/#payment/);
  await payNow(page).waitFor();
  let arrive = () => {};
  const held = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await page.route("**/_pay?*", async (route) => {
    await held;
    await route.continue();
  });
  const sending = page.waitForRequest(/_pay\?/);
  await payNow(page).click();
  await sending;
  await page.goBack();
  await page.getByText(/please do not pay again/).waitFor();
  arrive();
  await page.getByText(`PAY-${BY_CARD}`).waitFor();
  expect(await payNow(page).count()).toBe(0);
  expect(charges()).toBe(1);
});

test("who has left a payment that is on its way, and loads the next page anew, hears of it", async () => {
  const page = await openPayment(`pay/${BY_CARD}`, phone);
  await payNow(page).waitFor();
  const charged = new Promise<void>((resolve) => {
    page.route("**/_pay?*", (route) => route.fetch().then(() => resolve()));
  });
  await payNow(page).click();
  await charged;
  await page.evaluate(() => window.location.assign("#profile/details"));
  await page.getByLabel("Street").waitFor();
  await page.reload();
  await page.getByText(/^Prevention: Nutrition advice, .*: Your payment has arrived/).waitFor();
  expect(charges()).toBe(1);
});

test("a document is paid at its route", async () => {
  const page = await openPayment("document/8201/userid/1017", phone);
  await page.getByText("Medical report").waitFor();
  await payNow(page).click();
  // Paid or not, the health record asks first who is there.
  await page.waitForURL(/#dossier\/user\/1017\/auth/);
  expect(charges()).toBe(1);
});

test("a payment request shows how it stands, also after a reload", async () => {
  const page = await openPayment("request/8101/userid/1017", phone);
  await payNow(page).click();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();
  await expectNoBarriers(page);
});

test.each(["document/8201", "request/8101", "pay/7206"])("staff see whose payment %s is", async (record) => {
  const page = await app.open("#login", phone);
  await app.signIn(page, "operator");
  await page.evaluate((route) => window.location.assign(route), `#payment/${record}/userid/1017`);
  await page.getByRole("main").getByText("Petra Lenz").waitFor();
});

test("a request that was not paid can be paid from the page of its success; one that is too late says so", async () => {
  const page = await openPayment("request/8101/userid/1017/success", phone);
  await page.getByRole("heading", { name: "This has not been paid yet" }).waitFor();
  await expectNoBarriers(page);
  await payNow(page).click();
  await page.waitForURL(/8101\/userid\/1017$/);
  await payNow(page).click();
  await page.getByRole("heading", { name: "Payment received. Thank you." }).waitFor();

  await page.goto(`${app.platform.url}/kiv/index.php#payment/request/8108/userid/1017`);
  await button(page, /^Pay €/).click();
  await page.getByText("The time to pay this is over.").waitFor();
  expect(await page.getByRole("main").getByRole("button").count()).toBe(0);
  // The clinic may have given more time since.
  await page.goto(`${app.platform.url}/kiv/index.php#payment/request/8108/userid/1017`);
  await button(page, /^Pay €/).waitFor();
});

test("what GetNet calls an error is no failure while the clinic cannot be asked", async () => {
  const page = await openPayment("request/8104/userid/1017", phone);
  const checkout = page.frameLocator("#getnet-checkout");
  await payNow(page).click();
  await checkout.getByLabel("Card number").fill("4000 0000 0000 0006");
  const lookUp = "GET payment_requests/8104";
  app.platform.control({ fail: [{ match: lookUp, times: 0, drop: true }] });
  await checkout.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("We are checking whether your payment has arrived.").waitFor();
  await app.pass(15);
  await page.getByRole("heading", { name: "Did your payment arrive?" }).waitFor();
});

test("an appointment that is cancelled while its payment is open tells of the money", async () => {
  app.platform.control({ settings: { displayReservationCancelReason: 0 } });
  const page = await openPayment("pay/7206", phone);
  await payNow(page).click();
  await button(page, "Cancel and go back").waitFor();
  const other = await app.openBeside(page, "#reservations/print/7206");
  await button(other, "Cancel appointment").click();
  const dialog = other.getByRole("dialog");
  await dialog.getByText(/You started to pay/).waitFor();
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  await button(page, /^Pay €/).click();
  await atAppointment(page, "7206");
  await page.getByText(/your payment has not been refunded/).waitFor();
});

test("the phone app pays a booking on the clinic's page, which returns to the appointment", async () => {
  const page = await app.open("?forceMobileApp=1&dbName=demo#login", phone);
  await page.route("**/customers/demo.js", (route) =>
    route.fulfill({
      contentType: "text/javascript",
      body: 'window.KIV_globals.customerConfig = { schemaUrl: "tretigli" };',
    }),
  );
  await page.reload();
  await app.signIn(page, PETRA);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await page.goto(`${page.url().split("#")[0]}#availabilities/query/activityid%3D901`);
  await hook(page, "availabilities-slot-btn").first().click();
  const opening = page.context().waitForEvent("page");
  await hook(page, "summary-book-btn").click();

  const browserView = await opening;
  const returning = requestedAddress(browserView, "tretigli://");
  await payNow(browserView).waitFor();
  // Nobody has been at the provider's yet.
  expect(await browserView.getByText(/If you have already paid/).count()).toBe(0);
  await payNow(browserView).click();
  const address = await returning;
  expect(address).toContain("response=success");
  await page.evaluate(
    (link) => (window as unknown as { handleOpenURL(url: string): void }).handleOpenURL(link),
    address,
  );
  await page.waitForURL(/#reservations\/userid\/1017\/print\/\d+/);
  await page
    .getByText(/paid|arrived/i)
    .first()
    .waitFor();
  expect(charges()).toBe(1);
});
