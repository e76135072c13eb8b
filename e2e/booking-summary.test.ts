/*
 * Takes a patient through the booking summary in a browser: required answers, documents, coupons,
 * prepayment, a questionnaire and the privacy policy. `openSummary` applies the platform settings,
 * opens the slots of a service, clicks the first one and signs in; tests that need the steps
 * before the summary go through them themselves. The checks look at two sides, what the page shows
 * and which calls the simulated platform has logged. The log is what proves that an incomplete or
 * unconfirmed booking was not sent.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

const getSlotButtons = (page: Page) => getByTestId(page, "availabilities-slot-btn");
const getBookButton = (page: Page) => getByTestId(page, "summary-book-btn");
const getButton = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Compares the beginning of the call, so “POST reservations” also finds longer calls such as “POST
 * reservations/12/downloads”. An empty result therefore rules out those calls too.
 */
const findSentRequests = (call: string) =>
  app.platform.log().filter((entry) => entry.call === call || entry.call.startsWith(call));

/**
 * Formats the start of a slot as the summary shows it. Slot ids of the platform end with the start in the clinic's
 * local time.
 */
function formatSlotStart(id: string | null): string {
  // The last part of the id is in seconds, while `Date` needs milliseconds. An id that ends with
  // “-32400” gives “Thu 1 January, 09:00”. A missing id leads to an invalid date, and
  // `toISOString` then throws instead of returning a wrong text.
  const start = new Date(Number(id?.split("-").at(-1)) * 1000);
  // The number already stands for the clinic's local time, so it is formatted as UTC; any other
  // time zone would shift it again. The comma that may follow the weekday is removed.
  const day = start
    .toLocaleDateString("en-GB", { weekday: "short", day: "numeric", month: "long", timeZone: "UTC" })
    .replace(",", "");
  return `${day}, ${start.toISOString().slice(11, 16)}`;
}

/** Opens the summary of a service's first free slot. */
async function openSummary(activityid: number, viewport = desktop, settings = {}): Promise<Page> {
  // The settings have to be in place before the page is loaded on the next line.
  app.platform.control({ settings });
  const page = await app.open(`#availabilities/query/activityid%3D${activityid}`, viewport);
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  await getBookButton(page).waitFor();
  return page;
}

/**
 * Searches inside the dialog, so a button with the same name on the page behind it cannot be
 * clicked by mistake.
 */
const getDialogButton = (page: Page, name: string) => page.getByRole("dialog").getByRole("button", { name });

test.each(viewports)(
  "on %s a visitor searches, answers the clinic's question and books, and the slot is no longer free",
  async (_, viewport) => {
    const page = await app.open("#search", viewport);
    await getButton(page, /^Which service/).click();
    await page.getByRole("option", { name: "General medicine" }).click();
    await page.getByRole("option", { name: /General check-up$/ }).click();
    await page.getByRole("button", { name: "See available times" }).click();
    // The id is kept for two later checks: the summary must show its start, and the list must no
    // longer offer it after the booking.
    const slotId = await getSlotButtons(page).first().getAttribute("value");
    const slotListUrl = page.url();
    await getSlotButtons(page).first().click();
    await app.signIn(page);

    await page.getByText("General check-up").first().waitFor();
    await page.getByText(formatSlotStart(slotId)).waitFor();
    expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Anna Rinaldi");
    await getBookButton(page).click();
    await page.getByText("Please fill this in.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    // The question is still unanswered, so the click on the book button must not have reached the
    // platform.
    expect(findSentRequests("POST reservations")).toEqual([]);

    await getButton(page, /Is this your first visit/).click();
    await page.getByRole("option", { name: "Yes" }).click();
    await getButton(page, /^Your note to the clinic/).click();
    await page.getByRole("dialog").getByRole("textbox").fill("I use a wheelchair");
    await getDialogButton(page, "Save").click();
    await getBookButton(page).click();
    await page.waitForURL(/reservations\/.*print\/\d+/);
    await page.getByText("I use a wheelchair").waitFor();

    await page.goto(slotListUrl);
    // `count` does not wait, and a list that is still loading would also contain no such button.
    // Waiting for a slot first makes the zero meaningful.
    await getSlotButtons(page).first().waitFor();
    expect(await page.locator(`button[value="${slotId}"]`).count()).toBe(0);
  },
);

test("changing the language keeps the values that were typed and chosen for a booking", async () => {
  const criteria = "typologyid%3D10%26typologyTitle%3DGeneral medicine%26activityid%3D101%26activityTitle%3DCheck-up";
  const page = await app.open(`#availabilities/query/${criteria}`);
  const changeLanguage = async (language: string) => {
    await getByTestId(page, "language-menu").click();
    await getByTestId(page, `language-menu-${language}`).click();
    // The new language has to be in effect before the test looks at texts and fields, or it would
    // check the page as it was before the change.
    await page.locator(`html[lang=${language}]`).waitFor();
  };
  await getSlotButtons(page).first().click();
  const emailField = page.getByRole("main").getByRole("textbox").first();
  await emailField.fill("anna@");
  await changeLanguage("it");
  await page.getByText("Sta prenotando:").waitFor();
  // This incomplete address was typed on the login page, so the check covers a value that has not
  // been submitted.
  expect(await emailField.inputValue()).toBe("anna@");
  await changeLanguage("en");
  await app.signIn(page);
  await getButton(page, /Is this your first visit/).click();
  await page.getByRole("option", { name: "Yes" }).click();
  await changeLanguage("it");
  // Both the question and the chosen answer appear in Italian. The choice must therefore be kept
  // independently of the text “Yes” that was clicked.
  await getButton(page, /È la sua prima visita/)
    .filter({ hasText: "Sì" })
    .waitFor();
});

test.each(viewports)("on %s a file is uploaded to the appointment that needs it", async (_, viewport) => {
  const page = await openSummary(701, viewport);
  await getBookButton(page).click();
  await page.getByText("Please fill this in.").waitFor();
  // The message alone is not enough: the focus must also move to the button for the missing
  // document. It is polled because this may happen after the message has appeared.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Add a document");
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await getDialogButton(page, "Save").click();
  await page.getByText("referral.png").waitFor();
  expect(await page.getByText("Please fill this in.").count()).toBe(0);
  await expectAccessibleWithoutOverflow(page);
  // Holds the upload back so that the request to keep the page open stays visible long enough to
  // be checked. It has to be set up before the booking starts, and the upload can finish after
  // `releaseUpload`.
  const releaseUpload = await delayRequests(page, /\/downloads/);
  await getBookButton(page).click();
  await page.getByText("please keep this page open").waitFor();
  releaseUpload();
  await page.waitForURL(/reservations\/.*print\/\d+/);
  const uploads = app.platform.log().filter(({ call }) => /^POST reservations\/\d+\/downloads/.test(call));
  expect(uploads).toMatchObject([{ result: "OK" }]);
});

test("a message says that the server refused a large file, and that the appointment is booked", async () => {
  const page = await openSummary(701);
  const chooseFile = (buffer: Buffer) =>
    page.locator("input[type=file]").setInputFiles({ name: "scan.png", mimeType: "image/png", buffer });
  await chooseFile(Buffer.alloc(0));
  await page.getByRole("dialog").getByText("This file is empty.").waitFor();
  await page.keyboard.press("Escape");
  // Nine bytes are enough to pass the check for empty files. The real size does not matter, since
  // the refusal is simulated below.
  await chooseFile(Buffer.alloc(9));
  await page.getByRole("dialog").getByRole("checkbox").click();
  await getDialogButton(page, "Save").click();
  await page.getByText("scan.png").waitFor();
  // Answers with HTML, as a web server in front of the platform may do, so the app cannot rely on
  // a readable error from the platform. The booking itself is not intercepted and succeeds.
  await page.route(/\/downloads/, (route) => route.fulfill({ status: 413, body: "<html>Too large</html>" }));
  await getBookButton(page).click();
  await page.waitForURL(/reservations\/.*print\/\d+/);
  await page.getByText(/Your appointment is booked\. scan\.png: This file is too large\./).waitFor();
});

test.each(viewports)(
  "on %s a coupon reduces the online price, and removing it restores the price",
  async (_, viewport) => {
    const page = await openSummary(202, viewport);
    const payOnlineButton = getButton(page, /Pay online now/);
    await page.getByPlaceholder("Coupon code").fill("NOSUCHCODE");
    await getByTestId(page, "coupon-redeem").click();
    await page
      .getByRole("alert")
      .filter({ has: getByTestId(page, "coupon-error") })
      .waitFor();
    // After a refused code the focus must be in the field again, so that the user can correct it
    // at once.
    await page.locator('[data-e2eid="coupon-input"]:focus').waitFor();
    await page.getByPlaceholder("Coupon code").fill("WELCOME10");
    await getByTestId(page, "coupon-redeem").click();
    await getByTestId(page, "coupon-remove-icon").waitFor();
    await expectAccessibleWithoutOverflow(page);
    // The space after the euro sign is matched with `\s`, which also accepts a non-breaking space.
    // Without a coupon the button shows no price, as the check after the removal expects.
    expect(await payOnlineButton.innerText()).toMatch(/^€\s16\.20 - /);
    await getByTestId(page, "coupon-remove-icon").click();
    await page.getByPlaceholder("Coupon code").waitFor();
    expect(await payOnlineButton.innerText()).toBe("Pay online now");

    // At 200 % zoom the window has half the space. The bar with the button must not cover the field that the user types
    // in.
    await page.setViewportSize({ width: Math.max(320, viewport.width / 2), height: viewport.height / 2 });
    const field = page.getByPlaceholder("Coupon code");
    // Scrolls to the heading and then to the book button, so that focusing the field has to bring
    // it into view from two different positions.
    for (const selector of ["h1", "[data-e2eid=summary-book-btn]"]) {
      await page.locator(selector).first().scrollIntoViewIfNeeded();
      await field.focus();
      await expect.poll(() => isVisibleOnScreen(field)).toBe(true);
      // Focuses another element instead of calling `blur`, after which the app would return the focus to the field.
      await getBookButton(page).focus();
    }
  },
);

/** Waits until the next tap no longer counts as the second one of a double tap. */
async function waitAfterDoubleTap() {
  await app.advanceTime(1);
  await app.advanceTime(1);
}

test.each(viewports)("on %s a double tap does not accept a prepayment", async (_, viewport) => {
  const page = await openSummary(104, viewport);
  await page.getByText("Pay in advance").first().waitFor();
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await getByTestId(page, "coupon-redeem").click();
  await getByTestId(page, "coupon-remove-icon").waitFor();
  // This service must always be paid online, so the page does not say that the coupon is valid only for online
  // payments.
  expect(await getByTestId(page, "coupon-message").count()).toBe(0);
  // The second click comes while the dialog is opening and could hit its button to proceed. The
  // dialog must still be open afterwards.
  await getBookButton(page).dblclick();
  await getByTestId(page, "summary-book-dialog-proceed").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await waitAfterDoubleTap();
  await getByTestId(page, "summary-book-dialog-cancel").click();
  await getBookButton(page).click();
  // Is checked after the dialog was cancelled and opened again, so neither the double tap nor the
  // cancelling may have sent a booking.
  expect(findSentRequests("POST reservations")).toEqual([]);
  // The dialog has just been opened by a click, so a tap right now could be ignored as the second
  // one of a double tap.
  await waitAfterDoubleTap();
  await getByTestId(page, "summary-book-dialog-proceed").click();
  await page.waitForURL(/payment|pay\//);
  expect(findSentRequests("POST reservations")).toHaveLength(1);
});

test("a patient completes a questionnaire on the booking page", async () => {
  const page = await openSummary(401, phone);
  await getButton(page, "Answer the questionnaire").click();
  // The questionnaire is in an iframe, and locators of the page do not look inside it.
  const doneButton = page.frameLocator("iframe").getByRole("button", { name: "Done" });
  await doneButton.waitFor();
  // Waits because a tap directly after the questionnaire has opened is ignored, like the second one of a double tap.
  await page.locator(".ui-dialog__shield").waitFor({ state: "detached" });
  await doneButton.click();
  await page.getByRole("status").getByText("Questionnaire completed").waitFor();
  // The focus was in the questionnaire when it closed. It must move to an element that contains
  // the message, so that keyboard and screen reader users do not lose their place.
  await page.locator(":focus").getByText("Questionnaire completed").waitFor();
  await getBookButton(page).click();
  await page.waitForURL(/reservations\/.*print\/\d+/);
});

test("a portal's patient has to accept the clinic's privacy policy", async () => {
  const page = await openSummary(102, desktop, { isPortal: 1, portal2privacy: 1 });
  await getBookButton(page).click();
  await page.getByText("Please accept the privacy policy.").waitFor();
  // Opens the text of the policy. Reading and closing it is not the acceptance, which follows with
  // the click on `summary-privacy`.
  await getButton(page, "privacy policy").click();
  await page.getByRole("dialog").locator("iframe").waitFor();
  await getDialogButton(page, "Close").click();
  await getByTestId(page, "summary-privacy").click();
  // `count` does not wait, so the message has to be gone as soon as the policy is accepted,
  // without another click on the book button.
  expect(await page.getByText("Please accept the privacy policy.").count()).toBe(0);
});
