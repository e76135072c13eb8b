import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const times = (page: Page) => hook(page, "availabilities-slot-btn");
const bookButton = (page: Page) => hook(page, "summary-book-btn");
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const sent = (call: string) => app.platform.log().filter((entry) => entry.call === call || entry.call.startsWith(call));

/** As the summary writes it. The platform's slot ids end with the start on the clinic's clock. */
function startOf(id: string | null): string {
  const start = new Date(Number(id?.split("-").at(-1)) * 1000);
  const day = start
    .toLocaleDateString("en-GB", { weekday: "short", day: "numeric", month: "long", timeZone: "UTC" })
    .replace(",", "");
  return `${day}, ${start.toISOString().slice(11, 16)}`;
}

/** Opens the summary of the first free time of a service. */
async function openSummary(activityid: number, viewport = desktop, settings = {}): Promise<Page> {
  app.platform.control({ settings });
  const page = await app.open(`#availabilities/query/activityid%3D${activityid}`, viewport);
  await times(page).first().click();
  await app.signIn(page);
  await bookButton(page).waitFor();
  return page;
}

const dialogFooter = (page: Page, name: string) => page.getByRole("dialog").getByRole("button", { name });

test.each(sizes)(
  "on %s a visitor searches, answers the clinic's question, books, and the time is gone",
  async (_, viewport) => {
    const page = await app.open("#search", viewport);
    await button(page, /^Which service/).click();
    await page.getByRole("option", { name: "General medicine" }).click();
    await page.getByRole("option", { name: /General check-up$/ }).click();
    await page.getByRole("button", { name: "See available times" }).click();
    const id = await times(page).first().getAttribute("value");
    const list = page.url();
    await times(page).first().click();
    await app.signIn(page);

    await page.getByText("General check-up").first().waitFor();
    await page.getByText(startOf(id)).waitFor();
    expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Anna Rinaldi");
    await bookButton(page).click();
    await page.getByText("Please fill this in.").waitFor();
    await expectNoBarriers(page);
    expect(sent("POST reservations")).toEqual([]);

    await button(page, /Is this your first visit/).click();
    await page.getByRole("option", { name: "Yes" }).click();
    await button(page, /^Your note to the clinic/).click();
    await page.getByRole("dialog").getByRole("textbox").fill("I use a wheelchair");
    await dialogFooter(page, "Save").click();
    await bookButton(page).click();
    await page.waitForURL(/reservations\/.*print\/\d+/);
    await page.getByText("I use a wheelchair").waitFor();

    await page.goto(list);
    await times(page).first().waitFor();
    expect(await page.locator(`button[value="${id}"]`).count()).toBe(0);
  },
);

test("another language leaves what is typed and chosen on the way to a booking", async () => {
  const search = "typologyid%3D10%26typologyTitle%3DGeneral medicine%26activityid%3D101%26activityTitle%3DCheck-up";
  const page = await app.open(`#availabilities/query/${search}`);
  const speak = async (language: string) => {
    await hook(page, "language-menu").click();
    await hook(page, `language-menu-${language}`).click();
    await page.locator(`html[lang=${language}]`).waitFor();
  };
  await times(page).first().click();
  const name = page.getByRole("main").getByRole("textbox").first();
  await name.fill("anna@");
  await speak("it");
  await page.getByText("Sta prenotando:").waitFor();
  expect(await name.inputValue()).toBe("anna@");
  await speak("en");
  await app.signIn(page);
  await button(page, /Is this your first visit/).click();
  await page.getByRole("option", { name: "Yes" }).click();
  await speak("it");
  await button(page, /È la sua prima visita/)
    .filter({ hasText: "Sì" })
    .waitFor();
});

test.each(sizes)("on %s a file goes to the appointment that needs it", async (_, viewport) => {
  const page = await openSummary(701, viewport);
  await bookButton(page).click();
  await page.getByText("Please fill this in.").waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Add a document");
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await dialogFooter(page, "Save").click();
  await page.getByText("referral.png").waitFor();
  expect(await page.getByText("Please fill this in.").count()).toBe(0);
  await expectNoBarriers(page);
  let letItArrive = () => {};
  const isOnItsWay = new Promise<void>((resolve) => {
    letItArrive = resolve;
  });
  await page.route(/\/downloads/, async (route) => {
    await isOnItsWay;
    await route.fallback();
  });
  await bookButton(page).click();
  await page.getByText("please keep this page open").waitFor();
  letItArrive();
  await page.waitForURL(/reservations\/.*print\/\d+/);
  const uploads = app.platform.log().filter(({ call }) => /^POST reservations\/\d+\/downloads/.test(call));
  expect(uploads).toMatchObject([{ result: "OK" }]);
});

test("a file that the server finds too large is told as that, beside the booking that stands", async () => {
  const page = await openSummary(701);
  const choose = (buffer: Buffer) =>
    page.locator("input[type=file]").setInputFiles({ name: "scan.png", mimeType: "image/png", buffer });
  await choose(Buffer.alloc(0));
  await page.getByRole("dialog").getByText("This file is empty.").waitFor();
  await page.keyboard.press("Escape");
  await choose(Buffer.alloc(9));
  await page.getByRole("dialog").getByRole("checkbox").click();
  await dialogFooter(page, "Save").click();
  await page.getByText("scan.png").waitFor();
  await page.route(/\/downloads/, (route) => route.fulfill({ status: 413, body: "<html>Too large</html>" }));
  await bookButton(page).click();
  await page.waitForURL(/reservations\/.*print\/\d+/);
  await page.getByText(/Your appointment is booked\. scan\.png: This file is too large\./).waitFor();
});

test.each(sizes)("on %s a coupon changes the price online, and goes again without a trace", async (_, viewport) => {
  const page = await openSummary(202, viewport);
  const online = button(page, /Pay online now/);
  await page.getByPlaceholder("Coupon code").fill("NOSUCHCODE");
  await hook(page, "coupon-redeem").click();
  await page
    .getByRole("alert")
    .filter({ has: hook(page, "coupon-error") })
    .waitFor();
  await page.locator('[data-e2eid="coupon-input"]:focus').waitFor();
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await hook(page, "coupon-redeem").click();
  await hook(page, "coupon-remove-icon").waitFor();
  await expectNoBarriers(page);
  expect(await online.innerText()).toMatch(/^€\s16\.20 - /);
  await hook(page, "coupon-remove-icon").click();
  await page.getByPlaceholder("Coupon code").waitFor();
  expect(await online.innerText()).toBe("Pay online now");

  // Enlarged twofold, a window has room for half as much: nobody types behind the bar with the button.
  await page.setViewportSize({ width: Math.max(320, viewport.width / 2), height: viewport.height / 2 });
  const field = page.getByPlaceholder("Coupon code");
  for (const before of ["h1", "[data-e2eid=summary-book-btn]"]) {
    await page.locator(before).first().scrollIntoViewIfNeeded();
    await field.focus();
    await expect.poll(() => isSeen(field)).toBe(true);
    await field.blur();
  }
});

/** A tap that follows at once counts as part of a double tap, which begins when the page is drawn. */
async function tapsAreMeant() {
  await app.pass(1);
  await app.pass(1);
}

test.each(sizes)("on %s nobody agrees to a prepayment by tapping twice", async (_, viewport) => {
  const page = await openSummary(104, viewport);
  await page.getByText("Pay in advance").first().waitFor();
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await hook(page, "coupon-redeem").click();
  await hook(page, "coupon-remove-icon").waitFor();
  // There is no other way to pay.
  expect(await hook(page, "coupon-message").count()).toBe(0);
  await bookButton(page).dblclick();
  await hook(page, "summary-book-dialog-proceed").waitFor();
  await expectNoBarriers(page);
  await tapsAreMeant();
  await hook(page, "summary-book-dialog-cancel").click();
  await bookButton(page).click();
  expect(sent("POST reservations")).toEqual([]);
  await tapsAreMeant();
  await hook(page, "summary-book-dialog-proceed").click();
  await page.waitForURL(/payment|pay\//);
  expect(sent("POST reservations")).toHaveLength(1);
});

test("a questionnaire is answered on the page", async () => {
  const page = await openSummary(401, phone);
  await button(page, "Answer the questionnaire").click();
  const done = page.frameLocator("iframe").getByRole("button", { name: "Done" });
  await done.waitFor();
  // A press that follows at once counts as a second tap on the button that has opened it.
  await page.locator(".ui-dialog__shield").waitFor({ state: "detached" });
  await done.click();
  await page.getByRole("status").getByText("Questionnaire completed").waitFor();
  await page.locator(":focus").getByText("Questionnaire completed").waitFor();
  await bookButton(page).click();
  await page.waitForURL(/reservations\/.*print\/\d+/);
});

test("a portal's patient accepts the privacy terms of the clinic", async () => {
  const page = await openSummary(102, desktop, { isPortal: 1, portal2privacy: 1 });
  await bookButton(page).click();
  await page.getByText("Please accept the privacy policy.").waitFor();
  await button(page, "privacy policy").click();
  await page.getByRole("dialog").locator("iframe").waitFor();
  await dialogFooter(page, "Close").click();
  await hook(page, "summary-privacy").click();
  expect(await page.getByText("Please accept the privacy policy.").count()).toBe(0);
});
