import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { desktopMenu } from "../platform/demo/menu.ts";
import { expectNoBarriers, hook, journeys, phone } from "./journey.ts";

const clinic = journeys();

const accepted = "4000 0000 0000 1000";
const refused = "4000 0000 0000 0002";
const challenged = "4000 0000 0000 0003";
/** The clinic hears of this payment when the patient is back already. */
const lateForClinic = "4000 0000 0000 0007";
const muchLaterForClinic = "4000 0000 0000 0008";
const bankCode = "123456";

/** On the clinic's page and on those of the providers alike. */
const PAY = /^Pay €/;

/** Petra Lenz has something to pay by every method. */
async function openPayment(resid: string, viewport = phone): Promise<Page> {
  const page = await clinic.open(`#payment/pay/${resid}/userid/1017`, viewport);
  await clinic.signIn(page, "petra.lenz");
  await page.getByRole("heading", { name: "Online payment" }).waitFor();
  return page;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });

const charges = () => clinic.platform.log().filter(({ call }) => call.endsWith("/_pay"));

async function expectPaid(page: Page, resid: string): Promise<void> {
  await page.waitForURL(new RegExp(`#reservations/.*print/${resid}`));
  await page.getByText("Prevention").first().waitFor();
  expect(await statusOf(page, resid)).toBe(2);
}

/** What the platform says, whatever the page shows. */
const statusOf = (page: Page, resid: string): Promise<number> =>
  page.evaluate(async (id) => {
    const sessionid = /sessionid=([^;]+)/.exec(document.cookie)?.[1];
    const answer = await fetch(`/api/v3/demo/reservations/${id}`, {
      headers: { authorization: `Bearer ${sessionid}` },
    });
    const { return: found } = await answer.json();
    return Number((found.results ?? found).payment_status);
  }, resid);

async function typeHostedCard(page: Page, number: string): Promise<void> {
  const type = (field: string, value: string) => page.frameLocator(`#${field} iframe`).locator("input").fill(value);
  await type("card-number", number);
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
}

describe("cards", () => {
  it("a stored card pays once, however often the button is pressed", async () => {
    const page = await openPayment("7201");
    await expectNoBarriers(page);
    await button(page, PAY).dblclick();
    await expectPaid(page, "7201");
    expect(charges()).toHaveLength(1);
  });

  it("a new card is confirmed by the bank; after a refusal another one pays", async () => {
    const page = await openPayment("7202");
    await button(page, /4417/).click();
    await page.getByLabel("Name on the card").fill("Petra Lenz");
    await typeHostedCard(page, refused);
    await expectNoBarriers(page);
    await button(page, "Continue").click();
    await page.getByText(/0002/).waitFor();
    await button(page, PAY).click();
    await page.getByText(/refused this card/).waitFor();

    await typeHostedCard(page, challenged);
    await button(page, "Continue").click();
    await page.getByRole("dialog").getByLabel(/Code/).fill(bankCode);
    await button(page, "Confirm").click();
    await page.getByText(/0003/).waitFor();
    await page.getByText(/refused this card/).waitFor({ state: "detached" });
    await button(page, PAY).click();
    await expectPaid(page, "7202");
    expect(charges().at(-1)?.body).not.toContain("&user_paymentid=");
    const kept = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }, location.href]));
    expect(kept).not.toMatch(/4000 ?0000|once-/);
  });

  it("a card is typed into the app's own fields, and can be kept", async () => {
    const page = await openPayment("7203");
    await button(page, /4417/).click();
    await page.getByLabel("Card number").fill(accepted);
    await page.getByLabel("Expiry date").pressSequentially("0931");
    await page.getByLabel("Security code").fill("1");
    await button(page, "Continue").click();
    await page.getByText(/check the security code/).waitFor();
    await page.getByLabel("Security code").fill("123");
    await page.getByLabel(/Save this card/).check();
    await button(page, "Continue").click();
    await button(page, /1000/).waitFor();
    await button(page, PAY).click();
    await expectPaid(page, "7203");
  });
});

it("the profile shows the stored card, takes another one in its place, and removes it", async () => {
  const page = await clinic.open("#profile/payment_method", phone);
  await clinic.signIn(page, "petra.lenz");
  await page.getByText(/4417/).waitFor();
  await button(page, "Change").click();
  await typeHostedCard(page, accepted);
  await button(page, "Continue").click();
  await page.getByText(/\*{4} 1000/).waitFor();
  await expectNoBarriers(page);
  await button(page, "Remove").click();
  await button(page, "Yes").click();
  // In the profile, which would take away what was said before it had opened.
  await page.waitForURL(/#profile\/edit/);
  await page.getByText("Your payment method has been removed.").waitFor();
});

it("a service that needs a card asks for it where the clinic's menu hides the profile, and leads back", async () => {
  const menu = { ...desktopMenu, profile: { ...desktopMenu.profile, visible: 0 } };
  clinic.platform.control({ settings: { desktopMenuConfiguration: menu } });
  const page = await clinic.open("#login");
  await clinic.signIn(page);
  await page.goto(page.url().replace(/#.*/, "#availabilities/query/activityid%3D205"));
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").click();
  await page.getByRole("heading", { name: "Payment method" }).waitFor();
  await button(page, "Back").click();
  await hook(page, "summary-book-btn").waitFor();
});

describe("a payment page of the provider", () => {
  const pages: [method: string, resid: string, start: string | RegExp][] = [
    ["CartaSi", "7205", PAY],
    ["Redsys", "7206", "Pay with another card"],
    ["Ingenico", "7207", PAY],
    ["Transbank", "7208", PAY],
    ["Conekta", "7212", PAY],
    ["PayPal", "7215", PAY],
    ["PayPal at a portal", "7215@clinic_verona", PAY],
  ];
  it.each(pages)("leads there and back: %s", async (_method, resid, start) => {
    clinic.platform.control({ settings: { isPortal: Number(resid.includes("@")) } });
    const page = await openPayment(resid);
    await button(page, start).click();
    await page.getByLabel("Card number").fill(accepted);
    await button(page, PAY).click();
    await expectPaid(page, resid);
  });

  it("can be left without paying", async () => {
    const page = await openPayment("7206");
    await button(page, PAY).click();
    await button(page, "Cancel and go back").click();
    await page.waitForURL(/#reservations/);
    await page.getByText("You have not paid for the appointment yet.").waitFor();
    await button(page, "Pay now").waitFor();
    expect(await page.getByText(/do not pay again/).count()).toBe(0);
    expect(await statusOf(page, "7206")).toBe(0);

    // Nobody knows what became of an attempt that was left by the browser's way back.
    await button(page, "Pay now").click();
    await button(page, PAY).click();
    await button(page, "Cancel and go back").waitFor();
    await page.goBack();
    await button(page, PAY).click();
    await button(page, "Cancel and go back").click();
    await page.waitForURL(/#reservations/);
    await page.getByText("If you have already paid, please do not pay again").waitFor();
    expect(await page.getByText("You have not paid for the appointment yet.").count()).toBe(0);
  });

  it("opens in a frame, and nobody is asked to pay again before the clinic hears of the money", async () => {
    const page = await openPayment("7204");
    await button(page, PAY).click();
    const frame = page.frameLocator("#paypal_hss_iframe");
    await frame.getByLabel("Card number").fill(muchLaterForClinic);
    await frame.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByText("Payment being confirmed").waitFor();
    expect(await button(page, "Pay now").count()).toBe(0);
    await page.goto(`${clinic.platform.url}/kiv/index.php?again=1#payment/pay/7204/userid/1017`);
    await page.getByText("Payment being confirmed").waitFor();
    clinic.platform.control({ advance: 60 });
    await page.getByText("Your payment has arrived").waitFor();
    await expectPaid(page, "7204");
  });
});

/** Seconds: the clinic's session ends with the visitor's time, or goes on. */
it.each([1200, 3600])(
  "tells a visitor without an account that they have paid once their time is over (%i)",
  async (idle) => {
    clinic.platform.control({ people: { "1017": { onetime_user: 1 } }, sessionLimits: { idle } });
    const page = await openPayment("7215");
    await button(page, PAY).click();
    await page.getByLabel("Card number").fill(accepted);
    await clinic.pass(21 * 60);
    await button(page, PAY).click();
    await page.getByText("Your payment is being confirmed.").waitFor();
    // The clinic's code opens the appointment again.
    await clinic.signIn(page, "petra.lenz");
    await page.waitForURL(/print\/7215/);
  },
);

it("a payment that is cancelled in its frame is over, and can be made afterwards", async () => {
  const page = await clinic.open("#payment/request/8106/userid/1017", phone);
  await clinic.signIn(page, "petra.lenz");
  const frame = page.frameLocator("#paypal_hss_iframe");
  await button(page, PAY).click();
  await frame.getByRole("button", { name: "Cancel and go back" }).click();
  await button(page, PAY).click();
  await frame.getByLabel("Card number").fill(accepted);
  await frame.getByRole("button", { name: PAY }).click();
  await page.getByText("Payment received. Thank you.").waitFor();
});

describe("a form that the provider's script draws", () => {
  it("asks the bank's question and takes another card after a refusal", async () => {
    const page = await openPayment("7209");
    clinic.platform.control({ fail: [{ match: "providers/scripts/adyen.js" }] });
    await button(page, PAY).click();
    await page.getByText(/could not be opened. Nothing was paid/).waitFor();
    await button(page, PAY).click();
    const pay = async (number: string) => {
      await page.getByLabel("Card number").fill(number);
      await page.getByLabel("Expiry date").fill("09/31");
      await page.getByLabel("Security code").fill("123");
      await page.getByLabel("Name on the card").fill("Petra Lenz");
      await button(page, PAY).click();
    };
    await pay(refused);
    await page.getByText(/refused this card/).waitFor();
    await pay(challenged);
    await page.getByLabel(/Code/).fill(bankCode);
    await button(page, "Confirm").click();
    await expectPaid(page, "7209");
  });

  it("is a wall that begins anew after a refusal", async () => {
    const page = await openPayment("7210");
    for (const number of [refused, accepted]) {
      await button(page, PAY).click();
      await page.getByLabel("Card number").fill(number);
      await button(page, PAY).click();
      if (number === refused) await page.getByText(/refused this card/).waitFor();
    }
    await expectPaid(page, "7210");
  });

  it("is a checkout over the page that can be closed and opened again", async () => {
    const page = await clinic.open("#payment/request/8104/userid/1017", phone);
    await clinic.signIn(page, "petra.lenz");
    const checkout = page.frameLocator("#getnet-checkout");
    await button(page, PAY).click();
    await checkout.getByRole("button", { name: "Cancel and go back" }).click();
    await button(page, PAY).click();
    await checkout.getByLabel("Card number").fill(accepted);
    await checkout.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByText("Payment received. Thank you.").waitFor();
  });

  it("is believed by its own word only, and the clinic's word counts", async () => {
    const page = await openPayment("7211");
    const checkout = page.frameLocator("#getnet-checkout");
    await button(page, PAY).click();
    await checkout.getByLabel("Card number").fill(lateForClinic);
    // Another site says that everything is paid.
    await page.evaluate(async () => {
      const foreign = document.createElement("iframe");
      foreign.setAttribute("sandbox", "allow-scripts");
      foreign.srcdoc = '<script>parent.postMessage({ status: "success" }, "*")</script>';
      const heard = new Promise((resolve) => window.addEventListener("message", resolve, { once: true }));
      document.body.append(foreign);
      await heard;
    });
    await checkout.getByRole("button", { name: PAY }).click();
    await page.getByText(/is being confirmed/).waitFor();
    await page.getByText("PAY-7211").waitFor();
    expect(await statusOf(page, "7211")).toBe(2);
  });

  it("is a card form in a window that leaves the page where it was", async () => {
    const page = await openPayment("7213");
    const form = page.frameLocator("#conekta-embedded-iframe iframe");
    await button(page, PAY).click();
    await form.getByLabel("Card number").waitFor();
    expect(await page.evaluate(() => document.body.style.position)).toBe("fixed");
    await button(page, "Close").click();
    expect(await page.evaluate(() => document.body.style.position)).toBe("");
    const pay = async (number: string) => {
      await button(page, PAY).click();
      await form.getByLabel("Card number").fill(number);
      await form.getByLabel("Name on the card").fill("Petra Lenz");
      await form.getByRole("button", { name: "Pay" }).click();
    };
    await pay(refused);
    await page.getByText(/refused this card/).waitFor();
    await pay(accepted);
    await expectPaid(page, "7213");
  });
});
