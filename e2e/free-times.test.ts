/*
 * Drives the list of free times in a browser against a platform that the tests control. A test
 * opens a route built by `list` or `dermatology`, acts through roles, texts and hooks, and waits
 * for what the page shows next. `run` is shared: `run.platform.control` changes settings, delays
 * and failures, and `run.platform.log` tells which requests arrived. Settings that a page depends
 * on are made before it is opened, failures just before the step that should meet them.
 */
import { expect, test } from "vitest";
import { givenAway } from "../platform/resources/schedule.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const run = journeys();

const REGIONAL = 6;
const AURORA = 7;
/**
 * `list(102)` asks for `activityid=102&insuranceid=1`, because insurance 1 stands in when no other
 * is given.
 */
const list = (activityid: number, insuranceid = 1) =>
  `#availabilities/query/${encodeQuery(`activityid=${activityid}&insuranceid=${insuranceid}`)}`;
/**
 * An omitted insurance is passed on as `undefined`, which makes `list` use its own default of 1.
 */
const dermatology = (insuranceid?: number) => list(301, insuranceid);

test.each(sizes)(
  "on %s another insurance with earlier times is offered, and the patient can go back",
  async (_, size) => {
    const page = await run.open(dermatology(REGIONAL), size);
    const offer = page.getByRole("region", { name: "Another option" });
    await offer.getByText("First available time today").waitFor();
    await expectNoBarriers(page);
    await offer.getByRole("button", { name: "See these times" }).click();
    await page.getByText("Dr. Irene Santi").first().waitFor();
    await expectNoBarriers(page);
    // On a phone the header leads there, too.
    await page.getByRole("button", { name: "Back to your first choice" }).first().click();
    await offer.waitFor();
    // The offer can be back before the other insurance's times are gone, so the count is polled
    // down to zero.
    await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
    // Takes the same way a second time, to leave it with the browser's back button instead of the
    // page's own.
    await offer.getByRole("button", { name: "See these times" }).click();
    await page.getByText("Dr. Irene Santi").first().waitFor();
    await page.goBack();
    await offer.waitFor();
    await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
  },
);

test("the clinic learns that a time was found by the comparison, also when its patient signs in on the way", async () => {
  const page = await run.open(dermatology(REGIONAL));
  await page.getByRole("button", { name: "See these times" }).click();
  await page.getByText("Dr. Irene Santi").first().waitFor();
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  await hook(page, "summary-book-btn").click();
  // The click returns before the request has arrived, so the log is polled until it holds the
  // booking.
  await expect.poll(() => run.platform.log().some(({ call }) => call.startsWith("POST reservations"))).toBe(true);
  const booked = run.platform.log().find(({ call }) => call.startsWith("POST reservations"));
  const sent = new URLSearchParams(booked?.body);
  // The expected "6" is `REGIONAL`, the insurance that the search began with, not the one whose
  // time was booked.
  expect([sent.get("kiv_insurance_comparison_flow"), sent.get("kiv_original_searched_insurance")]).toEqual(["1", "6"]);
});

test("free times at the second of two places are those of the other insurance by its name", async () => {
  const places = encodeQuery("&areaid[]=2&areaid[]=1");
  const page = await run.open(dermatology(REGIONAL) + places);
  await page.getByRole("button", { name: "See these times" }).click();
  await page.getByText("These are the available times with I pay myself").waitFor();
});

test.each(sizes)("on %s an offer that comes late does not move the free times", async (_, size) => {
  const page = await run.open("#login", size);
  await run.signIn(page);
  // Set after the sign-in, so that the delay slows the free times and the offer but not the
  // sign-in.
  run.platform.control({ delay: 700 });
  await page.evaluate((route) => window.location.assign(route), dermatology(REGIONAL));
  const time = hook(page, "availabilities-slot-btn").first();
  await page.getByText("Looking for available times").waitFor();
  await time.waitFor();
  const before = await time.boundingBox();
  await page.getByRole("button", { name: "See these times" }).waitFor();
  // With 0 digits `toBeCloseTo` accepts a difference below half a pixel, so a list pushed down by
  // the offer fails.
  expect((await time.boundingBox())?.y).toBeCloseTo(before?.y ?? 0, 0);
});

test.each(sizes)("on %s both insurances stand side by side, and a day of either can be chosen", async (_, size) => {
  run.platform.control({ settings: { kivInsuranceComparisonMode: 1 } });
  const page = await run.open(dermatology(REGIONAL), size);
  await page.getByRole("button", { name: "See these times" }).click();
  const compared = hook(page, "comparison-compared-slot");
  await compared.first().waitFor();
  await expectNoBarriers(page);
  // A function, because visibility has to be measured anew after the way back and forward through
  // the history.
  const isChoiceSeen = () => isSeen(compared.first().getByRole("button", { name: "Choose" }));
  expect(await isChoiceSeen()).toBe(true);
  await page.goBack();
  await hook(page, "availabilities-slot-btn").first().waitFor();
  await page.goForward();
  await compared.first().waitFor();
  expect(await isChoiceSeen()).toBe(true);
  // `nth(2)` is the third compared day. Choosing it has to carry the other insurance into the
  // booking, which the summary confirms below.
  await compared.nth(2).getByRole("button", { name: "Choose" }).click();
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  const summary = hook(page, "summary-info-container");
  await summary.getByText("I pay myself").waitFor();
});

test.each(sizes)("on %s an insurance that takes requests only leads to a request for it", async (_, size) => {
  const page = await run.open(dermatology(AURORA), size);
  await page.getByRole("button", { name: "Sign in and ask for an appointment" }).click();
  await run.signIn(page);
  const banner = hook(page, "deferred-insurance-banner");
  await banner.getByText("Previdenza Nord").waitFor();
  await expectNoBarriers(page);
  await banner.getByRole("button", { name: "Back to the available times with Aurora Assistance" }).click();
  await hook(page, "availabilities-slot-btn").first().waitFor();
});

test.each(sizes)("on %s doctors without a free time this week are named with their first one", async (_, size) => {
  const { clinic } = run.platform;
  const now = clinic.wall();
  // Twelve days are 12 * 86,400 = 1,036,800 seconds. Resource 303 has no free time in that span,
  // so its first one lies beyond this week.
  givenAway(clinic).push({ resourceid: "303", areaid: "1", start: now, end: now + 12 * 86_400 });
  // What a clinic's link may be widened by is for the search for times alone.
  run.platform.control({ settings: { searchAvailabilitiesFallback: { enabled: 1 } } });
  const page = await run.open(`?areaid=1${dermatology()}`, size);
  await page.getByRole("heading", { name: "Later times with other doctors" }).waitFor();
  await expectNoBarriers(page);
  await page.getByText("Dr. Sofia Lindqvist").waitFor();
  await page.getByRole("button", { name: "See available times" }).click();
  // The first slot is clicked next, so the other doctor's times must be gone before that.
  await expect.poll(() => page.getByText("Dr. Irene Santi").count()).toBe(0);
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  await hook(page, "summary-info-container").getByText("Dr. Sofia Lindqvist").waitFor();
});

test("an operator looks into a doctor's day, and hears when it cannot be loaded", async () => {
  const page = await run.open("#login");
  await run.signIn(page, "operator");
  // Either a link or a button counts here. Waiting for it makes sure that the sign-in has finished
  // before the route is changed.
  await page
    .getByRole("link", { name: "Book an appointment" })
    .or(page.getByRole("button", { name: "Book an appointment" }))
    .waitFor();
  await page.evaluate((route) => window.location.assign(route), list(101));
  const calendar = page.getByRole("button", { name: "Calendar", exact: true }).first();
  await calendar.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("14:15").waitFor();
  await expectNoBarriers(page);
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });
  // The day has loaded once already, so this failure meets the second click on the same button.
  run.platform.control({ fail: [{ match: "_agenda_view" }] });
  await calendar.click();
  await dialog.getByText("could not be loaded").waitFor();
});

test.each([
  ["a phone", phone],
  ["a desktop", desktop],
])("on %s the survey is answered once", async (_, size) => {
  run.platform.control({
    settings: { displayAvailabilitiesFeedbackSurvey: 1, displayAvailabilitiesFeedbackSurveyShowTime: 1 },
  });
  const page = await run.open(list(102), size);
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Did you find a time that suits you?").waitFor();
  await expectNoBarriers(page);
  await dialog.getByRole("button", { name: "No", exact: true }).click();
  await expect
    .poll(() => run.platform.log().filter(({ call }) => call.includes("ava_kiv_satisfaction")).length)
    .toBe(1);
});

test("whoever comes back to the free times after hours finds none that is over, and keeps the chosen one", async () => {
  // An idle limit of 0 keeps the session alive through the hours that pass below.
  run.platform.control({ sessionLimits: { idle: 0 } });
  const page = await run.open(dermatology(), phone);
  const times = hook(page, "availabilities-slot-btn");
  await times.getByText("10:20").first().waitFor();
  // Three hours are 10,800 seconds, after which 10:20 is over and must have left the list.
  await run.lookAway(page, 3 * 3600);
  await times.getByText("13:20").first().waitFor();
  expect(await times.getByText("10:20").count()).toBe(0);

  run.platform.control({ fail: [{ match: "GET availabilities" }] });
  // Listening starts before the hour passes, so the failed answer cannot be missed. The list from
  // before has to stay, without an alert.
  const asked = page.waitForResponse(/availabilities/);
  await run.lookAway(page, 3600);
  await asked;
  await times.getByText("13:20").first().waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
  run.platform.control({ fail: [] });

  await times.getByText("14:20").first().click();
  await run.signIn(page);
  const summary = hook(page, "summary-info-container");
  await summary.getByText("14:20").waitFor();
  // By now five hours have passed in total, so 14:20 is over as well: the summary keeps the chosen
  // time, but the list drops it.
  await run.lookAway(page, 3600);
  await summary.getByText("14:20").waitFor();
  await page.goBack();
  await expect.poll(() => times.getByText("14:20").count()).toBe(0);
  await times.first().waitFor();
});
