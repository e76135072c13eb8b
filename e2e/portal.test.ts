/*
 * Tests a portal that combines two clinics, from the choice of a slot to the appointment's page.
 * The setup before each test turns the portal on, and a test adds its own settings before it opens
 * a page. Slots are chosen by the clinic's area, and the address of a booked appointment ends with
 * the clinic it belongs to, so the tests can tell which clinic took a booking. Accepted bookings
 * are read from the platform's log.
 */
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

const ELECTROCARDIOGRAM_ID = "202";
const CASSA_VENETA_ID = "5";
const [VERONA_AREA_ID, PADOVA_AREA_ID] = ["1", "3"];

beforeEach(() =>
  app.platform.control({
    settings: { isPortal: 1, portal2privacy: 1, kivAllowPatientsManagePolicySubscriptions: 1 },
  }),
);

/**
 * Encodes the query twice, because it is a single part of the route. For activityid 102 and
 * insuranceid 1, the first step gives activityid=102&insuranceid=1 and the second
 * activityid%3D102%26insuranceid%3D1.
 */
const createSlotListRoute = (query: object) =>
  `#availabilities/query/${encodeURIComponent(new URLSearchParams(Object.entries(query)).toString())}`;
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const bookButton = (page: Page) => getByTestId(page, "summary-book-btn");
const getPrivacyCheckbox = (page: Page) => page.getByRole("checkbox", { name: /privacy policy/ });
/**
 * Leaves out bookings that the platform refused, so a count of 1 means one accepted booking.
 */
const getBookingRequests = () =>
  app.platform.log().filter(({ call, result }) => call === "POST reservations" && result === "OK");

/**
 * Finds the first slot at a location. Slot ids of the platform contain the location's id and end with the start time.
 */
const getFirstSlotInArea = (page: Page, areaid: string) =>
  page.locator(`[data-e2eid="availabilities-slot-btn"][value*="-${areaid}-17"]`).first();

/** Expects no internal titles of the clinics. They begin with VR or PD. */
async function expectNoInternalTitles(page: Page): Promise<void> {
  // Looks at the text shown at this moment, so callers first wait for the content they want
  // checked. A text such as "VR Centro" would fail.
  expect(await page.innerText("body")).not.toMatch(/\b(VR|PD) [A-Z]/);
}

test("in a portal on a phone, a patient books and pays at one clinic, reschedules to the other one and cancels", async () => {
  const electrocardiogram = catalogue(app.platform.clinic).activities.find(
    ({ activityid }) => activityid === ELECTROCARDIOGRAM_ID,
  );
  // Changes the activity in the clinic's own catalogue, so it has to happen before the page loads
  // the activity. Booking it then includes a payment.
  Object.assign(electrocardiogram ?? {}, { method: "braintree" });
  const user_payment = { user_paymentid: "4001", type: "card", card_type: "Visa", last_four: "4417", holder: "Anna" };
  // Gives the patient a stored card, so the payment below needs no card details.
  app.platform.control({ people: { 1001: { user_payment } } });

  const page = await app.open(
    createSlotListRoute({ activityid: ELECTROCARDIOGRAM_ID, insuranceid: CASSA_VENETA_ID }),
    phone,
  );
  await getFirstSlotInArea(page, VERONA_AREA_ID).click();
  await app.signIn(page);
  const insuranceCardButton = page.locator(".js-open-insurance-dialog button").first();
  await insuranceCardButton.click();
  await button(page, /40028831/).click();
  await button(page, /^Your note to the clinic/).click();
  await page.getByRole("dialog").getByRole("textbox").fill("I use a wheelchair");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await getPrivacyCheckbox(page).check();
  await expectNoInternalTitles(page);

  // The note is kept for the other clinic, but its privacy policy must be accepted again.
  await page.goBack();
  // The same activity at the other clinic, so whatever the summary still shows must have been
  // carried over from the first one.
  await getFirstSlotInArea(page, PADOVA_AREA_ID).click();
  await page.getByText("I use a wheelchair").waitFor();
  expect(await insuranceCardButton.innerText()).toContain("40028831");
  expect(await getPrivacyCheckbox(page).isChecked()).toBe(false);
  await getPrivacyCheckbox(page).check();
  await expectAccessibleWithoutOverflow(page);
  // Loses the response to each booking request after the platform has processed it. Other methods
  // pass, so the app can look up the appointment.
  await page.route("**/reservations?*", async (route) => {
    if (route.request().method() !== "POST") return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await bookButton(page).click();
  await button(page, /^Pay €/).click();
  await page.waitForURL(/print\/\d+@clinic_padova/);
  // A repeated POST would also reach the platform through the route above, and would be counted
  // here if it was accepted.
  expect(getBookingRequests()).toHaveLength(1);
  await page.getByText("Show this number at the reception in Padova").waitFor();
  await expectNoInternalTitles(page);

  await button(page, "Change date").click();
  await getFirstSlotInArea(page, VERONA_AREA_ID).click();
  await button(page, /^Move to/).click();
  await page.getByText("Your appointment has been moved.").waitFor();
  // The name of the new location shows that the appointment has really moved to the other clinic,
  // which the message alone does not.
  await page.getByRole("main").getByText("Tre Tigli Centro").first().waitFor();
  await expectNoInternalTitles(page);
  await button(page, "Cancel appointment").click();
  await button(page, "Select").click();
  await page.getByRole("option", { name: "I am ill" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByText("Your appointment is cancelled.").waitFor();
  await expectNoInternalTitles(page);
});

test("a booking in a portal uses up the prescription, and the patient can check in", async () => {
  app.platform.control({ settings: { kivSecondConfigurationTemplate: "prescription" } });
  const page = await app.open("?forceMobileApp=1#login", phone);
  await app.signIn(page);
  // Replaces what follows the # and keeps the query, so forceMobileApp=1 stays in the address. The
  // address must already contain a #, or nothing is replaced.
  const openRoute = (route: string) => page.goto(page.url().replace(/#.*/, route));
  await openRoute("#prescriptions");
  await page.getByLabel("Prescription code").fill("050A00123456789");
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await button(page, /^Search$/).click();
  // Used again after the booking, when the locator finds the button of the newly shown list.
  const service = page.getByRole("main").getByRole("button", { name: "Electrocardiogram" });
  await service.click();
  await button(page, "See available times").click();
  await getFirstSlotInArea(page, VERONA_AREA_ID).click();
  await getPrivacyCheckbox(page).check();
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+@clinic_verona/);
  // The code must be sent with the booking itself, because the clinic has to know which
  // prescription is used.
  expect(getBookingRequests()[0]?.body).toContain("050A00123456789");
  await openRoute("#prescriptions");
  // Polls, because the state is read at once and the list may not be up to date yet.
  await expect.poll(() => service.isDisabled()).toBe(true);

  await page.context().grantPermissions(["geolocation"]);
  // The permission and the position are set before the click on "Check in", so the browser can
  // answer without asking the user.
  await page.context().setGeolocation({ latitude: 45.4421, longitude: 10.9971 });
  await openRoute("#reservations/print/7001@clinic_verona");
  await button(page, "Check in").click();
  await page.getByText("You are checked in.").waitFor();
});

test("a one-time user books at the second clinic, and opens the appointment with the link in the clinic's message", async () => {
  const page = await app.open(`?otufirst=1${createSlotListRoute({ activityid: "102", insuranceid: "1" })}`, phone);
  const values = {
    "First name": "Tom",
    "Last name": "Hill",
    "Mobile number": "+4915155500",
    "Date of birth": "01021980",
  };
  // The names are parts of the labels, so a label may contain more text, such as a mark for
  // required fields.
  for (const [label, value] of Object.entries(values)) await page.getByLabel(label, { exact: false }).fill(value);
  await getByTestId(page, "privacy-checkbox").check();
  await getByTestId(page, "profile-register-button").click();
  await getFirstSlotInArea(page, PADOVA_AREA_ID).click();
  // This first attempt is made without consent on purpose. It must end with the request to accept
  // the policy, and the second click then books.
  await bookButton(page).click();
  await page.getByText("Please accept the privacy policy.").waitFor();
  await getPrivacyCheckbox(page).check();
  await bookButton(page).click();
  await page.getByText("Your appointment is booked.").waitFor();
  await expectNoInternalTitles(page);

  const messagePage = await app.open("", phone);
  await messagePage.goto(`${app.platform.url}/demo/visit-message`);
  await messagePage.getByRole("link", { name: "See your visit" }).click();
  // The same number as in the registration above, because the user has no other account to sign in
  // with.
  await messagePage.getByLabel(/^Email or mobile/).fill("+4915155500");
  await messagePage.locator("input[type=password]").fill("123456");
  await messagePage.getByRole("main").getByRole("button", { name: "Sign in", exact: true }).click();
  await messagePage.getByText("Show this number at the reception in Padova").waitFor();
  // The wait starts before the click and is awaited after it, so the download cannot be missed.
  const calendarDownload = messagePage.waitForEvent("download");
  await messagePage.getByText("Add to my calendar").click();
  expect((await calendarDownload).suggestedFilename()).toBe("appointment.ics");
});
