/*
 * Checks the list of free slots in a real browser: comparing insurances, finding doctors with
 * later times, the operator's calendar, the survey and lists that stay open for hours. Tests
 * usually open a slot list directly through an encoded route and then go on to the summary, often
 * with a sign-in on the way, to see whether the choice survives. The app object's platform
 * supplies the data, and its settings, delays and failures are changed just before the step that
 * should notice them. Its log shows what the app has sent.
 */
import { expect, test } from "vitest";
import { externallyBookedSlots } from "../platform/resources/schedule.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
  waitForAnimations,
} from "./setup.ts";

const app = setUpBrowserTests();

const REGIONAL_INSURANCE_ID = 6;
const AURORA_INSURANCE_ID = 7;
/**
 * Builds a route such as the one for activityid=301&insuranceid=6. The default insurance also
 * applies when undefined is passed, so createDermatologyRoute() without an argument asks for
 * insurance 1.
 */
const createSlotListRoute = (activityid: number, insuranceid = 1) =>
  `#availabilities/query/${encodeQuery(`activityid=${activityid}&insuranceid=${insuranceid}`)}`;
const createDermatologyRoute = (insuranceid?: number) => createSlotListRoute(301, insuranceid);

test.each(viewports)(
  "on %s another insurance with earlier slots is offered, and the patient can return to the first insurance",
  async (_, viewport) => {
    const page = await app.open(createDermatologyRoute(REGIONAL_INSURANCE_ID), viewport);
    const comparisonOffer = page.getByRole("region", { name: "Another option" });
    await comparisonOffer.getByText("First available time today").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await comparisonOffer.getByRole("button", { name: "See these times" }).click();
    // In this test Dr. Irene Santi appears only with the offered insurance, so her name tells
    // which of the two lists is shown.
    await page.getByText("Dr. Irene Santi").first().waitFor();
    await expectAccessibleWithoutOverflow(page);
    // On a phone the page's header contains this button too.
    await page.getByRole("button", { name: "Back to your first choice" }).first().click();
    await comparisonOffer.waitFor();
    await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
    await comparisonOffer.getByRole("button", { name: "See these times" }).click();
    await page.getByText("Dr. Irene Santi").first().waitFor();
    // The browser's back button must lead to the first insurance just as the button on the page
    // does.
    await page.goBack();
    await comparisonOffer.waitFor();
    await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
  },
);

test("a booking tells the clinic by which search and comparison the slot was found, also after a sign-in", async () => {
  const page = await app.open(createDermatologyRoute(REGIONAL_INSURANCE_ID));
  await page.getByRole("button", { name: "See these times" }).click();
  await page.getByText("Dr. Irene Santi").first().waitFor();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").click();
  // Waits until the booking has reached the platform. Reading the log straight after the click
  // could come too early.
  await expect.poll(() => app.platform.log().some(({ call }) => call.startsWith("POST reservations"))).toBe(true);
  const bookingRequest = app.platform.log().find(({ call }) => call.startsWith("POST reservations"));
  const sentFields = new URLSearchParams(bookingRequest?.body);
  // Other fields of the booking are ignored. Form values are text, so the regional insurance 6 is
  // expected as "6", although the slot itself was found with the other insurance.
  expect(Object.fromEntries(sentFields)).toMatchObject({
    searchid: expect.stringContaining("all-"),
    kiv_insurance_comparison_flow: "1",
    kiv_original_searched_insurance: "6",
  });
});

test("comparing insurances for two locations shows the slots of the other insurance with its name", async () => {
  // Starts with "&" because it continues the query of the dermatology route, which then reads
  // activityid=301&insuranceid=6&areaid[]=2&areaid[]=1.
  const locationCriteria = encodeQuery("&areaid[]=2&areaid[]=1");
  const page = await app.open(createDermatologyRoute(REGIONAL_INSURANCE_ID) + locationCriteria);
  await page.getByRole("button", { name: "See these times" }).click();
  await page.getByText("These are the available times with I pay myself").waitFor();
});

test.each(viewports)("on %s the slots do not move when the offer of another insurance appears", async (_, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page);
  // Set only after the sign-in, so that the delay affects the search and not the steps before it.
  app.platform.control({ delay: 700 });
  await page.evaluate((route) => window.location.assign(route), createDermatologyRoute(REGIONAL_INSURANCE_ID));
  const slot = getByTestId(page, "availabilities-slot-btn").first();
  await page.getByText("Looking for available times").waitFor();
  await slot.waitFor();
  // The position is taken before the offer appears and compared afterwards. Zero decimal places in
  // toBeCloseTo allow a difference of less than half a pixel.
  const previousBox = await slot.boundingBox();
  await page.getByRole("button", { name: "See these times" }).waitFor();
  expect((await slot.boundingBox())?.y).toBeCloseTo(previousBox?.y ?? 0, 0);
});

test.each(viewports)(
  "on %s the slots of two insurances are shown side by side, and the patient can choose a day with the other insurance",
  async (_, viewport) => {
    app.platform.control({ settings: { kivInsuranceComparisonMode: 1 } });
    const page = await app.open(createDermatologyRoute(REGIONAL_INSURANCE_ID), viewport);
    await page.getByRole("button", { name: "See these times" }).click();
    const comparedSlots = getByTestId(page, "comparison-compared-slot");
    await comparedSlots.first().waitFor();
    await expectAccessibleWithoutOverflow(page);
    // Asks again on each call, because the button must be on the screen both at first and after
    // going back and forward.
    const isChooseButtonVisible = () =>
      isVisibleOnScreen(comparedSlots.first().getByRole("button", { name: "Choose" }));
    expect(await isChooseButtonVisible()).toBe(true);
    await page.goBack();
    await getByTestId(page, "availabilities-slot-btn").first().waitFor();
    await page.goForward();
    await comparedSlots.first().waitFor();
    expect(await isChooseButtonVisible()).toBe(true);
    // nth() counts from 0, so this is the third compared slot and not the one that was checked
    // above.
    await comparedSlots.nth(2).getByRole("button", { name: "Choose" }).click();
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await app.signIn(page);
    const summary = getByTestId(page, "summary-info-container");
    // The summary must name the other insurance, which shows that the choice was kept through the
    // slot list and the sign-in.
    await summary.getByText("I pay myself").waitFor();
  },
);

test.each(viewports)(
  "on %s a deferred request with another insurance is offered, and its form leads back to the slots of the first insurance",
  async (_, viewport) => {
    const page = await app.open(createDermatologyRoute(AURORA_INSURANCE_ID), viewport);
    await page.getByRole("button", { name: "Sign in and ask for an appointment" }).click();
    await app.signIn(page);
    const banner = getByTestId(page, "deferred-insurance-banner");
    await banner.getByText("Previdenza Nord").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await banner.getByRole("button", { name: "Back to the available times with Aurora Assistance" }).click();
    await getByTestId(page, "availabilities-slot-btn").first().waitFor();
  },
);

test.each(viewports)(
  "on %s doctors who have free slots only in later weeks are listed separately, and can be chosen",
  async (_, viewport) => {
    const { clinic } = app.platform;
    const now = clinic.wallSeconds();
    // Books the doctor out at location 1 for 12 days, which is 1,036,800 seconds from the clinic's
    // current time. It has to happen before the page opens, so that the first search already finds
    // no early slots with this doctor.
    externallyBookedSlots(clinic).push({ resourceid: "303", areaid: "1", start: now, end: now + 12 * 86_400 });
    // With this setting, the platform may ignore the location in the clinic's link if it finds no slots. The list of
    // doctors with later slots must still use the location.
    app.platform.control({ settings: { searchAvailabilitiesFallback: { enabled: 1 } } });
    // The location stands before the "#", as part of the clinic's link. The route itself names
    // only the service and the insurance.
    const page = await app.open(`?areaid=1${createDermatologyRoute()}`, viewport);
    await page.getByRole("heading", { name: "Later times with other doctors" }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByText("Dr. Sofia Lindqvist").waitFor();
    await page.getByRole("button", { name: "See available times" }).click();
    // The other doctor must disappear, because the list now belongs to the chosen doctor alone.
    await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await app.signIn(page);
    await getByTestId(page, "summary-info-container").getByText("Dr. Sofia Lindqvist").waitFor();
  },
);

test("an operator opens a doctor's day, and sees a message when it cannot be loaded", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page
    .getByRole("link", { name: "Book an appointment" })
    .or(page.getByRole("button", { name: "Book an appointment" }))
    .waitFor();
  await page.evaluate((route) => window.location.assign(route), createSlotListRoute(101));
  const calendarButton = page.getByRole("button", { name: "Calendar", exact: true }).first();
  await calendarButton.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("14:15").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.keyboard.press("Escape");
  // The old dialog has to be gone before the next click, so that the message is looked for in the
  // newly opened one.
  await dialog.waitFor({ state: "detached" });
  // The first opening succeeded, so the message can only appear if the app asks for the day again.
  app.platform.control({ fail: [{ match: "_agenda_view" }] });
  await calendarButton.click();
  await dialog.getByText("could not be loaded").waitFor();
});

test.each([
  ["a phone", phone],
  ["a desktop", desktop],
])(
  "on %s a patient who has answered the survey about the free slots is not asked again for the next week",
  async (_, viewport) => {
    app.platform.control({
      settings: { displayAvailabilitiesFeedbackSurvey: 1, displayAvailabilitiesFeedbackSurveyShowTime: 1 },
    });
    const page = await app.open(createSlotListRoute(102), viewport);
    const dialog = page.getByRole("dialog");
    await dialog.getByText("Did you find a time that suits you?").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await dialog.getByRole("button", { name: "No", exact: true }).click();
    // Waits until the answer has been sent, and expects exactly one such call.
    await expect
      .poll(() => app.platform.log().filter(({ call }) => call.includes("ava_kiv_satisfaction")).length)
      .toBe(1);
    await page.keyboard.press("Escape");
    await dialog.waitFor({ state: "detached" });

    // Shows the next week and waits for the clinic's delay. The survey must not open a second time.
    await page.getByRole("button", { name: "Next week" }).first().click();
    await page.getByText("11–17 February").first().waitFor();
    await getByTestId(page, "availabilities-slot-btn").first().waitFor();
    await app.advanceTime(5);
    // An opening dialog needs a moment to appear and count() does not wait, so time and animations
    // have to finish before the check means anything.
    await waitForAnimations(page);
    expect(await dialog.count()).toBe(0);
  },
);

test("a list that was open for hours shows no past slots, and a chosen slot stays selected until it has passed", async () => {
  // The page is hidden for an hour while the patient is signed in, and the idle limit must not end
  // the session during that time.
  app.platform.control({ sessionLimits: { idle: 0 } });
  const page = await app.open(createDermatologyRoute(), phone);
  const slotButtons = getByTestId(page, "availabilities-slot-btn");
  await slotButtons.getByText("10:20").first().waitFor();
  // Three hours later, the earliest slot moves from 10:20 to 13:20.
  await app.hideAndReturn(page, 3 * 3600);
  await slotButtons.getByText("13:20").first().waitFor();
  expect(await slotButtons.getByText("10:20").count()).toBe(0);

  app.platform.control({ fail: [{ match: "GET availabilities" }] });
  // Starts listening before the page returns, since the answer could otherwise arrive unnoticed.
  // When this search fails, the previous list has to stay, without an alert.
  const searchResponse = page.waitForResponse(/availabilities/);
  await app.hideAndReturn(page, 3600);
  await searchResponse;
  await slotButtons.getByText("13:20").first().waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
  // An empty list removes the failure, so the searches from here on get real answers.
  app.platform.control({ fail: [] });

  await slotButtons.getByText("14:20").first().click();
  await app.signIn(page);
  const summary = getByTestId(page, "summary-info-container");
  await summary.getByText("14:20").waitFor();
  await app.hideAndReturn(page, 3600);
  await summary.getByText("14:20").waitFor();
  await page.goBack();
  await expect.poll(() => slotButtons.getByText("14:20").count()).toBe(0);
  // No 14:20 slot is also found while the list is empty or loading. Waiting for a slot proves that
  // the list has really come back.
  await slotButtons.first().waitFor();
});
