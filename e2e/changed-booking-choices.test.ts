/*
 * Checks what the app keeps, drops or checks again when something around a booking changes, such
 * as the patient, the date or the page. openSummary brings a signed-in patient to the summary of a
 * free slot, chooseOptions fills in one field of the search, and openRoute moves the running app
 * to another route without loading it again. Special settings and errors of the platform are set
 * through app.platform.control, before the requests that they should affect.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

const FOLLOW_UP_ACTIVITY_ID = 102;
const ELECTROCARDIOGRAM_ACTIVITY_ID = 202;
const ULTRASOUND_ACTIVITY_ID = 503;
const REGIONAL_INSURANCE_ID = 6;

const getButton = (page: Page, name: string | RegExp) => page.getByRole("main").getByRole("button", { name });
/**
 * Hidden slot buttons are left out, because first() could otherwise pick one, and the click would
 * wait in vain for it to become visible.
 */
const getSlotButtons = (page: Page) => getByTestId(page, "availabilities-slot-btn").filter({ visible: true });
const createSlotListRoute = (activityid: number) => `#availabilities/query/activityid%3D${activityid}`;

async function openSummary(activityid: number, viewport = desktop): Promise<Page> {
  const page = await app.open(createSlotListRoute(activityid), viewport);
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  return page;
}

/**
 * Clicks the options in the given order, for example a department and then a service in it. A
 * string also matches longer names that contain it, so the first match is taken.
 */
async function chooseOptions(page: Page, fieldName: RegExp, ...optionNames: (string | RegExp)[]): Promise<void> {
  await getButton(page, fieldName).click();
  for (const name of optionNames) await page.getByRole("option", { name }).first().click();
}

async function openRoute(page: Page, route: string): Promise<void> {
  // The function runs in the browser and cannot see variables of the test, so the route is passed
  // as an argument.
  await page.evaluate((hash) => {
    location.hash = hash;
  }, route);
}

test.each(viewports)(
  "on %s an unfinished search for several services does not affect rescheduling or other bookings",
  async (_, viewport) => {
    app.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
    const page = await openSummary(FOLLOW_UP_ACTIVITY_ID, viewport);
    await getByTestId(page, "summary-book-btn").click();
    await page.waitForURL(/print\/\d+/);
    const appointmentRoute = new URL(page.url()).hash;

    await openRoute(page, "#search");
    await chooseOptions(page, /^Which service/, "Cardiology", /Cardiology visit$/);
    await chooseOptions(page, /^Which place/, /Tre Tigli Centro/);
    await page.locator("#newSearch").click();
    await page.locator(".removeSearch").waitFor();
    await chooseOptions(page, /^Which other service/, "Cardiology", /Electrocardiogram$/);
    await page.locator("#newSearch").click();
    await getButton(page, "See available times").click();
    // The search for two services is left here without choosing a time. The steps below fail if
    // the app still applies it to the move or to the next booking.
    await page.getByText("Total time", { exact: false }).first().waitFor();

    await openRoute(page, appointmentRoute);
    await getButton(page, "Change date").click();
    await getSlotButtons(page).first().click();
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.waitForURL(/print\/\d+/);
    await page.getByText("Your appointment has been moved.").waitFor();

    await openRoute(page, createSlotListRoute(ELECTROCARDIOGRAM_ACTIVITY_ID));
    await getSlotButtons(page).first().click();
    await getByTestId(page, "summary-info-container").getByText("Electrocardiogram").first().waitFor();
  },
);

test.each(viewports)('on %s a note keeps all text after a "<"', async (_, viewport) => {
  // "<" followed by a letter looks like the start of an HTML tag. Code that removes tags could
  // drop everything from "<normal" on.
  const note = "BP usually <normal, allergic to penicillin";
  const page = await openSummary(FOLLOW_UP_ACTIVITY_ID, viewport);
  await getButton(page, /^Your note to the clinic/).click();
  // The note is also kept when the patient reloads the page before saving it.
  await page.getByRole("dialog").getByRole("textbox").fill(note);
  await page.reload();
  await page.getByRole("main").getByText(note).waitFor();
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);
  await page.getByRole("main").getByText(note).waitFor();
});

test("the message that the patient is too young for the service disappears when the mother is chosen", async () => {
  const page = await openSummary(ULTRASOUND_ACTIVITY_ID);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // Waits for this text, because it moves the button.
  await page.getByText("Appointment for Leo Rinaldi").waitFor();
  await getByTestId(page, "summary-book-btn").click();
  const refusalMessage = page.getByText("This service is for patients from 14 to 60 years.");
  await refusalMessage.waitFor();
  await page.getByRole("option", { name: "Anna Rinaldi" }).click();
  await refusalMessage.waitFor({ state: "detached" });
});

test("a coupon is checked again when another patient is chosen, and removed if it is not valid for this patient", async () => {
  const page = await openSummary(ELECTROCARDIOGRAM_ACTIVITY_ID);
  const payOnlineButton = getButton(page, /Pay online now/);
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await getByTestId(page, "coupon-redeem").click();
  await getByTestId(page, "coupon-remove-icon").waitFor();
  const countCouponChecks = () => app.platform.log().filter(({ call }) => call.startsWith("POST coupons")).length;
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // The first check came from redeeming the coupon, and the second has to come from choosing the
  // relative.
  await expect.poll(countCouponChecks).toBe(2);
  await getByTestId(page, "coupon-remove-icon").waitFor();
  const response = { result: "ERROR", msg: "Not for this patient" };
  // Set up after the second check has been counted, so that the refusal applies to the check for
  // Anna Rinaldi.
  app.platform.control({ fail: [{ match: "POST coupons", status: 200, answer: response }] });
  await page.getByRole("option", { name: "Anna Rinaldi" }).click();
  await page.getByPlaceholder("Coupon code").waitFor();
  // getButton finds this button by a part of its name, so it is found with any additional text.
  // The exact comparison then shows that no such text is left.
  expect(await payOnlineButton.innerText()).toBe("Pay online now");
});

test.each([
  ["an optional", 0],
  ["a compulsory", 1],
])(
  "with %s insurance, a search that begins with the doctor keeps all criteria after a reload",
  async (_, isCompulsory) => {
    const insurances = { order: 1, visibility: 1, default: isCompulsory };
    app.platform.control({ searchBy: "resource", settings: { insurances } });
    const page = await app.open("#search");
    // With compulsory insurance, the form asks for the way to pay, and this is answered before the
    // other fields.
    if (isCompulsory) await chooseOptions(page, /^How will you pay/, "I pay myself");
    await chooseOptions(page, /^Which doctor/, "Dr. Paolo Ferrante");
    await chooseOptions(page, /^Which service/, /Cardiology visit$/);
    await chooseOptions(page, /^Which place/, /Tre Tigli Borgo/);
    const expectChoicesKept = async (shownPage = page) => {
      for (const buttonName of [
        /^Which doctor.*Dr\. Paolo Ferrante$/,
        /Cardiology visit$/,
        /Tre Tigli Borgo - Verona$/,
      ])
        await getButton(shownPage, buttonName).waitFor();
      // Waits until all lists have loaded. Otherwise a late request of this page would receive the error that is meant
      // for the next page.
      await getButton(shownPage, /^What time of day/).waitFor();
      await getButton(shownPage, "See available times").waitFor();
    };
    await expectChoicesKept();
    // The hash has to hold all choices, because the new pages below receive nothing else from this
    // one.
    const { hash } = new URL(page.url());
    await page.reload();
    await expectChoicesKept();
    await getButton(page, "See available times").click();
    await getSlotButtons(page).first().waitFor();
    await page.goBack();
    await expectChoicesKept();
    // A user who opens the link in a new profile has to load all lists first.
    for (const match of ["GET resources", "GET activities", "GET areas"]) {
      // Each list fails in turn, so "Try again" has to restore the choices whichever of the three
      // is missing at first.
      app.platform.control({ fail: [{ match }] });
      const newPage = await app.open(hash);
      await getButton(newPage, "Try again").click();
      await expectChoicesKept(newPage);
    }
  },
);

test("on a phone the request form for a slot shows the doctor, and refers to the clinic if the price is unknown", async () => {
  const countPriceHints = async (insuranceid: number) => {
    // Encodes "&" as well as "=", so that both criteria stay in one part of the route:
    // activityid%3D102%26insuranceid%3D1.
    const query = encodeURIComponent(`activityid=${FOLLOW_UP_ACTIVITY_ID}&insuranceid=${insuranceid}`);
    const page = await app.open(`#availabilities/query/${query}`, phone);
    await getSlotButtons(page).first().click();
    await app.signIn(page);
    await getByTestId(page, "summary-book-btn").waitFor();
    // Replaces only the name of the page, so the request form opens for the same slot.
    await openRoute(page, new URL(page.url()).hash.replace("/summary/", "/request/"));
    await getButton(page, /^Back$/).waitFor();
    const doctorPicture = page.locator(".appointment_block img");
    // naturalWidth is 0 until a picture has loaded, and stays 0 if it cannot be loaded.
    await expect.poll(() => doctorPicture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await expectAccessibleWithoutOverflow(page);
    // count() does not wait, so it is called after the form and the picture are shown.
    return page.getByText("Ask the clinic for the price").count();
  };
  expect(await countPriceHints(1)).toBe(0);
  expect(await countPriceHints(REGIONAL_INSURANCE_ID)).toBe(1);
});
