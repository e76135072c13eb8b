/*
 * Drives the list of free slots in a real browser against a demo platform, as a visitor, a patient
 * or an operator. A test changes the platform where it needs to, through the catalogue, the booked
 * slots or `app.platform.control`, then opens a list, clicks, and polls until the page shows the
 * result. The `value` of a slot button is the slot's id, which also ends the route of its booking
 * summary. The platform's log of calls shows whether a step caused a new search or lock. Changes
 * to the platform must come before the step whose request they are meant to affect.
 */
import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { externallyBookedSlots } from "../platform/resources/schedule.ts";
import { desktop, expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

/**
 * Encodes the whole criteria string as one part of the route, so its own separators cannot be
 * mistaken for others: "activityid=201&areaid=3" becomes
 * "#availabilities/query/activityid%3D201%26areaid%3D3".
 */
const createSlotListRoute = (criteria: string) => `#availabilities/query/${encodeURIComponent(criteria)}`;
/**
 * Accepts a page or a single row, so that a test can look for slots inside one row. Hidden buttons
 * are left out, because a click on them would wait until it times out.
 */
const getSlotButtons = (container: Page | Locator) => container.locator("[data-e2eid=availabilities-slot-btn]:visible");
const getSlotRows = (page: Page) => page.locator("[data-e2eid=availabilities-slots-container]");
/** Returns the text of only the first row, because long lists render further rows when the user scrolls near them. */
const getFirstRowText = (page: Page) => getSlotRows(page).first().innerText();
const getFirstDayLabel = (page: Page) =>
  getSlotRows(page).first().getByRole("group").first().getAttribute("aria-label");

/**
 * Opens the list without signing in and returns once a slot is visible. A test that expects an
 * empty or failed search must use `app.open` instead, because this wait would time out.
 */
async function openSlotList(criteria: string, viewport = desktop): Promise<Page> {
  const page = await app.open(createSlotListRoute(criteria), viewport);
  await getSlotButtons(page).first().waitFor();
  return page;
}

/**
 * Signs in first and then changes only the hash, so the list opens in the page that is already
 * loaded and signed in.
 */
async function openSlotListAsUser(userName: string, criteria: string, viewport = desktop): Promise<Page> {
  const page = await app.open("#login", viewport);
  await app.signIn(page, userName);
  // Waits until the sign-in has left its own route. Otherwise the redirect after the sign-in could
  // come after the new hash and replace the list.
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  // The function runs in the browser and cannot see variables of this test, so the route is passed
  // as an argument.
  await page.evaluate((hash) => {
    location.hash = hash;
  }, createSlotListRoute(criteria));
  await getSlotButtons(page).first().waitFor();
  return page;
}

describe.each(viewports)("on %s", (_name, viewport) => {
  test("a patient pages through the weeks, chooses a slot and returns to the same place in the list", async () => {
    const page = await openSlotListAsUser("patient", "activityid=201", viewport);
    await page.getByRole("heading", { name: "Cardiology visit" }).waitFor();
    await expectAccessibleWithoutOverflow(page);

    const firstRowText = await getFirstRowText(page);
    await page.getByText("4–10 February").waitFor();
    const getFocusedText = () => page.evaluate(() => document.activeElement?.textContent);
    // The focus moves after rendering, so it is polled. Here it must land on the page's heading,
    // and after a change of week on the new week's dates, which tells screen reader users what has
    // changed.
    await expect.poll(getFocusedText).toBe("Cardiology visit");
    // On a phone the last of these buttons is below the whole list.
    await page.getByRole("button", { name: "Next week" }).last().click();
    await page.getByText("11–17 February").waitFor();
    await expect.poll(() => getFirstRowText(page)).not.toEqual(firstRowText);
    await expect.poll(getFocusedText).toBe("11–17 February");
    // The button that was clicked may be far down the list, so this checks that the new week is
    // shown from the top.
    expect(await page.evaluate(() => window.scrollY)).toBe(0);
    await getSlotButtons(page).first().waitFor();
    await page.getByRole("button", { name: "Previous week" }).first().click();
    await expect.poll(() => getFirstRowText(page)).toEqual(firstRowText);

    // Takes a slot in the sixth row, so that the list has to be scrolled and a return to the top
    // would be noticed.
    const slotButton = getSlotButtons(getSlotRows(page).nth(5)).first();
    const slotId = await slotButton.getAttribute("value");
    await slotButton.scrollIntoViewIfNeeded();
    // Without a box, for instance while the summary is shown, the result is NaN. The difference is
    // then NaN too, which is not less than 2, so the poll below goes on until the button is back.
    const getTop = async () => (await slotButton.boundingBox())?.y ?? Number.NaN;
    const previousTop = await getTop();
    const countSearches = () => app.platform.log().filter(({ call }) => call === "GET availabilities").length;
    const searchCount = countSearches();
    const backButton = page.locator(".qv-page-action-action, .ui-back-button").first();
    // Tries the browser's own back step and the page's back button in turn. The second round also
    // proves that the same patient can choose the same slot again.
    for (const goBack of [() => page.goBack(), () => backButton.click()]) {
      await slotButton.click();
      await page.waitForURL((url) => url.hash.endsWith(`/summary/${slotId}`));
      await getByTestId(page, "summary-info-container").waitFor();
      await goBack();
      // Allows one pixel of difference, because scrolling rounds to whole pixels.
      await expect.poll(async () => Math.abs((await getTop()) - previousTop)).toBeLessThan(2);
    }
    // Both returns must show the list that was already loaded, so the log may hold no further
    // search.
    expect(countSearches()).toBe(searchCount);
  });

  test("an operator jumps to a date and changes the search", async () => {
    const page = await openSlotListAsUser("operator", "activityid=201", viewport);
    await expectAccessibleWithoutOverflow(page);

    await page.locator(".qv-change-date").click();
    expect(await page.getByRole("button", { name: /^4 February/ }).isEnabled(), "today").toBe(true);
    await page.getByRole("button", { name: "Next month" }).click();
    // Matches the end of the date, so the test picks the 15th whatever the month and year are.
    await page.locator("[data-formatted-date$='15']:visible").click();
    const getLastQuery = () => app.platform.log().findLast(({ call }) => call === "GET availabilities")?.query ?? "";
    // The platform receives the day first, so the chosen date starts with "15/".
    await expect.poll(() => new URLSearchParams(getLastQuery()).get("start_date")).toMatch(/^15\//);
    // The new list may start on a later day than the chosen one if the 15th has no free slot. A
    // heading with a day from 15 to 21, the seven days from the chosen date, is therefore enough.
    await page
      .getByRole("heading", { name: /\b(15|16|17|18|19|20|21)\b/ })
      .first()
      .waitFor();
    const searchButtonName = viewport === phone ? "Change search" : "Search again";
    await page.getByRole("button", { name: searchButtonName }).click();
    await page.waitForURL((url) => url.hash.startsWith("#search"));
  });

  test("a search without free slots says so and offers other locations", async () => {
    const page = await app.open(createSlotListRoute("activityid=201&areaid=99"), viewport);
    // The other locations' slots replace the empty result for a while. The way back must lead to
    // the same empty result, from which the search form can still be reached.
    await page.getByRole("button", { name: "Show these times" }).click();
    await getSlotButtons(page).first().waitFor();
    await page.getByRole("button", { name: "Back to my search" }).click();
    await page.getByRole("heading", { name: "No available times" }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("button", { name: "Search again" }).click();
    await page.waitForURL((url) => url.hash.startsWith("#search"));
  });
});

/** Removes the doctors' scores, because staff see only doctors with a score if there are any. */
function showAllDoctorsToStaff(): void {
  // Overwrites the scores in the objects that `catalogue` returns, so it has to run before the
  // list is opened.
  for (const doctor of catalogue(app.platform.clinic).doctors) doctor.score = 0;
}

test.each([
  ["a patient on a phone", "patient", phone, "areaid=2"],
  ["a patient on a desktop", "patient", desktop, "areaid[]=2&areaid[]=3"],
  ["an operator", "operator", desktop, "areaid[]=2&areaid[]=3"],
])('%s reaches every free day with "Next week", and sees each day only once', async (_, user, viewport, locations) => {
  showAllDoctorsToStaff();
  const page = await openSlotListAsUser(user, `activityid=201&insuranceid=&${locations}`, viewport);
  /** Returns the locations with their free days, such as "2: 9". */
  const getFreeDays = async () => {
    // Reads the values of the visible buttons in one step in the browser, so a rendering in
    // between cannot mix two weeks.
    const ids = await getSlotButtons(page).evaluateAll((buttons) =>
      buttons.map((button) => (button as HTMLButtonElement).value.split("-")),
    );
    // With the insurance left empty in the search, the slots must still carry insurance 1. An
    // empty list fails here as well, since it gives [] instead of ["1"].
    expect([...new Set(ids.map(([, insuranceid]) => insuranceid))]).toEqual(["1"]);
    // The fourth part of a slot id is the location and the fifth the start in seconds. A start of
    // 1770368400 at location 2 is 9:00 on 6 February when read as UTC, which gives "2: 6". Reading
    // it as UTC keeps the result independent of the time zone of the machine.
    const days = ids.map(([, , , areaid, start]) => `${areaid}: ${new Date(Number(start) * 1000).getUTCDate()}`);
    return [...new Set(days)].sort();
  };
  // Lists the expected days by week, then keeps those of the searched locations by the first
  // character of each entry. With "areaid=2" the first week becomes ["2: 6", "2: 9"]. The order
  // within a week is that of sorted strings, as `getFreeDays` returns it.
  const weeks = [
    ["2: 6", "2: 9", "3: 5", "3: 6"],
    ["2: 13", "2: 16", "3: 12", "3: 13"],
    ["2: 20", "2: 23", "3: 19", "3: 20"],
  ].map((days) => days.filter(([areaid]) => locations.includes(`=${areaid}`)));
  const [firstWeek, secondWeek, thirdWeek] = weeks;
  await expect.poll(getFreeDays).toEqual(firstWeek);
  // Comparing whole weeks finds both a day that was skipped and a day that is shown again in the
  // next week.
  for (const week of [secondWeek, thirdWeek]) {
    await page.getByRole("button", { name: "Next week" }).last().click();
    await expect.poll(getFreeDays).toEqual(week);
  }
  // The week must survive a reload, and paging back must work from there, although the earlier
  // weeks are no longer in the page's memory.
  await page.reload();
  await expect.poll(getFreeDays).toEqual(thirdWeek);
  for (const week of [secondWeek, firstWeek]) {
    await page.getByRole("button", { name: "Previous week" }).first().click();
    await expect.poll(getFreeDays).toEqual(week);
  }
});

test.each([
  ["a patient on a phone", "patient", phone],
  ["a patient on a desktop", "patient", desktop],
  ["an operator", "operator", desktop],
])(
  "if doctors accept different insurances, %s sees the insurance of each price, and the summary names the insurance of the chosen slot",
  async (_, user, viewport) => {
    if (user === "operator") showAllDoctorsToStaff();
    // Doctor 301 accepts insurances 1 and 3, doctor 302 only 2, and the others none, because a
    // doctor without an entry gets an empty list. The rows of 301 and 309 therefore show the full
    // price, and the row of 302 the price with Salus Mutua.
    const acceptedInsuranceIds: Record<string, string[]> = { 301: ["1", "3"], 302: ["2"] };
    for (const doctor of catalogue(app.platform.clinic).doctors)
      doctor.insuranceids = acceptedInsuranceIds[doctor.resourceid] ?? [];
    const page = await openSlotListAsUser(user, "activityid=201&insuranceid=", viewport);
    // The hyphens on both sides make the number match a whole part of the slot id, so "301" does
    // not match a longer number that contains it.
    const getSlotsOfDoctor = (resourceid: string) => page.locator(`[value*="-${resourceid}-"]:visible`);
    const getRowText = (resourceid: string) =>
      page
        .locator("article, .qv-operator-group", { has: getSlotsOfDoctor(resourceid) })
        .first()
        .innerText();
    for (const resourceid of ["301", "309"]) expect(await getRowText(resourceid)).toMatch(/€\s120\s+I pay myself/);
    expect(await getRowText("302")).toMatch(/€\s36\s+Salus Mutua/);
    // `count` does not wait, but the rows have been read by now, so zero cannot come from a page
    // that is still loading.
    expect(await page.getByText(/^Times/).count()).toBe(0);
    await getSlotsOfDoctor("302").first().click();
    await getByTestId(page, "summary-info-container").getByText("Salus Mutua").waitFor();
  },
);

test("the slots and the booking summary of a video consultation name no location", async () => {
  const page = await openSlotListAsUser("patient", "activityid=104");
  // The list already shows a slot at this point, so the location's name is absent from real rows
  // and not just from an empty page.
  await expect.poll(() => getSlotRows(page).getByText("Tre Tigli").count()).toBe(0);
  await getSlotRows(page).first().getByText("Dr.").waitFor();
  await getSlotButtons(page).first().click();
  const summary = getByTestId(page, "summary-info-container");
  await summary.getByText("Video consultation").first().waitFor();
  expect(await summary.innerText()).not.toContain("Tre Tigli");
});

test('on a phone "Next day" shows a doctor\'s next days, even after a week without free slots', async () => {
  const now = app.platform.clinic.wallSeconds();
  // The absence lasts seven days, from 6 to 13 days after now. It has to be added before the list
  // is opened, so that the search already leaves these days out.
  const absence = { resourceid: "301", areaid: "2", start: now + 6 * 86_400, end: now + 13 * 86_400 };
  externallyBookedSlots(app.platform.clinic).push(absence);
  const page = await openSlotList("activityid=101&insuranceid=1", phone);
  const doctorRow = getSlotRows(page).filter({ hasText: "Marchetti" }).filter({ hasText: "Padova" });
  const nextDayButton = doctorRow.getByRole("button", { name: "Next day" });
  const getTop = async () => (await nextDayButton.boundingBox())?.y ?? Number.NaN;
  await nextDayButton.click();
  // Measures the button while the row shows days without slots. The next click brings slots back,
  // and the button must stay under the finger, within the pixel that rounding may cost.
  const previousTop = await getTop();
  await doctorRow.getByText("No available times on these days").waitFor();
  await nextDayButton.click();
  await doctorRow.getByText("Thursday 19 February").waitFor();
  expect(Math.abs((await getTop()) - previousTop)).toBeLessThan(2);
});

test("a slot that somebody else has just chosen is refused, and disappears when the list is updated", async () => {
  const criteria = "activityid=501&resourceid=305";
  // Both lists must be open before the first choice, because a list loaded later would no longer
  // offer the slot. The same criteria put the same slot first in both.
  const fastPage = await openSlotListAsUser("patient", criteria);
  const slowPage = await openSlotListAsUser("jacopo.villa", criteria);
  const takenSlotId = await getSlotButtons(fastPage).first().getAttribute("value");
  await getSlotButtons(fastPage).first().click();
  await fastPage.waitForURL(/summary/);
  await getSlotButtons(slowPage).first().click();
  await slowPage.getByRole("dialog", { name: "This time is taken" }).waitFor();
  await slowPage.getByRole("button", { name: "Update the list" }).click();
  await expect.poll(() => slowPage.locator(`[value="${takenSlotId}"]`).count()).toBe(0);
  // Makes sure that the updated list has slots again, since the taken one would also be gone from
  // an empty list.
  await getSlotButtons(slowPage).first().waitFor();
});

/**
 * Counts the requests that reserve a slot, to tell a new lock from one that is used again.
 */
const countLocks = () => app.platform.log().filter(({ call }) => call === "POST availabilities/_lock").length;

test("a patient who holds a slot can choose it again, also in another window and after ten minutes", async () => {
  const page = await openSlotListAsUser("patient", "activityid=102", phone);
  const slotIds = await getSlotButtons(page).evaluateAll((buttons) =>
    buttons.slice(0, 2).map((button) => (button as HTMLButtonElement).value),
  );
  const chooseSlot = async (window: Page, id = "") => {
    await window.locator(`[value="${id}"]:visible`).click();
    await window.waitForURL((url) => url.hash.endsWith(`/summary/${id}`));
    await getByTestId(window, "summary-book-btn").waitFor();
  };
  const [firstId, secondId] = slotIds;
  // Three choices need two locks: the return to the first slot uses the lock that this window
  // already holds, even though another slot was chosen in between.
  for (const id of [firstId, secondId, firstId]) {
    await chooseSlot(page, id);
    await page.goBack();
  }
  expect(countLocks()).toBe(2);
  // Another window does not know of the lock and asks for its own, and the platform must grant it
  // to the same patient.
  const otherWindow = await app.openAnotherWindow(page, createSlotListRoute("activityid=102"));
  await chooseSlot(otherWindow, firstId);
  expect(countLocks()).toBe(3);
  // 601 seconds is just over ten minutes. The window then no longer relies on its old lock and
  // requests a fourth one.
  await app.advanceTime(601);
  await chooseSlot(page, firstId);
  expect(countLocks()).toBe(4);
});

test.each([
  ["is refused for another reason", { answer: { result: "EXCEPTION", exception: "PROVIDER_ERROR", msg: "Not now" } }],
  ["leads to a missing page", { status: 404, answer: "<h1>Not found</h1>" }],
  ["gets no response", { drop: true, times: 0 }],
])("a patient can book a slot whose lock %s", async (_, failure) => {
  const page = await openSlotListAsUser("patient", "activityid=102", phone);
  app.platform.control({ fail: [{ match: "POST availabilities/_lock", ...failure }] });
  await getSlotButtons(page).first().click();
  await getByTestId(page, "summary-book-btn").waitFor();
  // A failed lock is not reported, and the patient reaches the summary as usual. Only a slot taken
  // by somebody else stops the booking at this point.
  expect(await page.getByRole("alert").count()).toBe(0);
});

test("without a connection, the list stays and one message says that the clinic cannot be reached", async () => {
  const page = await openSlotListAsUser("patient", "activityid=102", phone);
  await page.context().setOffline(true);
  await getSlotButtons(page).first().click();
  await page.getByText("The clinic cannot be reached online right now").waitFor();
  // Exactly one message may appear, and the slots stay, so the patient can go on from the same
  // list.
  expect(await page.getByRole("alert").count()).toBe(1);
  expect(await getSlotButtons(page).count()).toBeGreaterThan(0);
  await page.context().setOffline(false);
  // The message must go away by itself once the connection is back, without a click or a reload.
  await page.getByRole("alert").waitFor({ state: "detached" });
  await getSlotButtons(page).first().click();
  await getByTestId(page, "summary-book-btn").waitFor();
});

test("the list shows the other locations when one of them cannot be searched", async () => {
  // The failure affects the search of one location, while the other still answers, so the page has
  // to combine rows with a notice.
  app.platform.control({ fail: [{ match: "GET availabilities" }] });
  const page = await openSlotList("activityid=201&areaid[]=1&areaid[]=2");
  expect(await getSlotRows(page).count()).toBeGreaterThan(0);
  // Expects a short date followed by the doctor, such as "Fri 6 Feb, Dr".
  expect(await getFirstDayLabel(page)).toMatch(/^\w{3} \d+ \w{3}, Dr/);
  await page.getByText("Some places could not be searched").waitFor();
});

test("a patient whose session has expired during a search is asked to sign in and told why", async () => {
  const page = await openSlotListAsUser("patient", "activityid=201");
  // The answer has status 200, so the page can recognise the expired session only from the
  // content.
  const response = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "GET availabilities", status: 200, answer: response }] });
  // Assigning a hash keeps the page loaded, so the signed-in state is still there when the next
  // search is refused.
  await page.evaluate((hash) => window.location.assign(hash), createSlotListRoute("activityid=102"));
  await page.getByRole("button", { name: "Sign in", exact: true }).waitFor();
  await page.getByText("For your safety, you were signed out.").waitFor();
});

test("a failed search can be repeated, and the current week stays on the screen when the next week cannot be loaded", async () => {
  const failures = [{ match: "GET availabilities" }];
  app.platform.control({ fail: failures });
  // Uses `app.open`, because the first search fails and no slot button appears before "Try again"
  // is pressed.
  const page = await app.open(createSlotListRoute("activityid=201"), phone);
  await page.getByRole("heading", { name: "The available times could not be loaded" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Try again" }).click();
  await getSlotButtons(page).first().waitFor();
  const shownRowText = await getFirstRowText(page);
  app.platform.control({ fail: failures });
  await page.getByRole("button", { name: "Next week" }).first().click();
  await page.getByRole("alert").waitFor();
  await expect.poll(() => getFirstRowText(page)).toEqual(shownRowText);
});

test("a link to another search shows its slots, and going back shows the previous ones", async () => {
  const page = await openSlotList("activityid=201");
  await page.evaluate((hash) => {
    location.hash = hash;
  }, createSlotListRoute("activityid=301"));
  await page.getByRole("heading", { name: "Dermatology visit" }).waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Cardiology visit" }).waitFor();
});

test.each(viewports)(
  "on %s a patient searches for several services together, changes the search and chooses a solution",
  async (_name, viewport) => {
    app.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
    const pressButton = (name: string | RegExp) => page.getByRole("button", { name }).click();
    // Starts as a visitor who has not signed in, with the cardiology visit and location 3 already
    // in the search.
    const page = await app.open("#search/query/activityid%3D201%26areaid%3D3", viewport);
    await pressButton("Add another appointment");
    await pressButton(/^Which other service/);
    await page.keyboard.type("Dermatology visit");
    await page.getByText("Dermatology visit", { exact: true }).last().click();
    await pressButton("Add this appointment");
    // A name given as text also matches longer names that contain it, so the expression is
    // anchored at both ends.
    await pressButton(/^See available times$/);
    const solutions = page.locator("[data-e2eid=multiple-availabilities-slots-container]");
    await solutions.first().waitFor();
    await expectAccessibleWithoutOverflow(page);

    // Returning to the form must keep both services, so that the same search can be sent again.
    await page.goBack();
    await page.getByRole("cell", { name: "Cardiology visit" }).waitFor();
    await pressButton(/^See available times$/);
    // Chooses the second solution, so that a summary that simply took the first one would show
    // other times.
    const chosenSolution = solutions.nth(1);
    await chosenSolution.waitFor();
    const [firstSlotTime, secondSlotTime] = await chosenSolution.locator("strong").allInnerTexts();
    await chosenSolution.getByRole("button", { name: "Choose" }).click();
    await page.waitForURL(/summary|login/);
    await app.signIn(page);
    await page.getByText(`${firstSlotTime} - Cardiology visit`).waitFor();
    await page.getByText(`${secondSlotTime} - Dermatology visit`).waitFor();
    await page.getByText("Salus Mutua", { exact: true }).waitFor();

    // Patients who have signed in during the booking can still change both services, and keep the insurance.
    await pressButton(viewport === phone ? "Back to available times" : "Choose another time");
    await solutions.first().waitFor();
    await pressButton(viewport === phone ? "Change search" : "Search again");
    await page.getByRole("cell", { name: "Cardiology visit" }).waitFor();
    await page.getByRole("cell", { name: "Dermatology visit" }).waitFor();
    await pressButton(/^See available times$/);
    // After the sign-in the search includes the patient's insurance. "%3D" is the encoded equals
    // sign, so this looks for insuranceid=2.
    await page.waitForURL(/#availabilities\/query\/.*insuranceid%3D2/);
  },
);

test("a patient can repeat the search when the platform is overloaded", async () => {
  // No failure is set up here: in the demo platform the search for this service fails at first and
  // succeeds when it is repeated.
  const page = await app.open(createSlotListRoute("activityid=107"));
  await page.getByRole("button", { name: "Try again" }).click();
  await getSlotButtons(page).first().waitFor();
});

test.each([
  ["a service", "activityid=201", ""],
  ["a service, a location and an earliest time", "activityid=201&areaid=3&minTime=600", ""],
  ["a service and a date", "activityid=201&start_date=10/02/2026", ""],
  ["a service in the route and a location in the query", "activityid=201", "?areaid=3"],
])(
  "a link with %s starts the search before the page's code has loaded, and only once",
  async (_, criteria, urlQuery) => {
    const visitorPage = await app.open("#login");
    // The promise runs its function at once, so `releaseCode` is replaced before the script is
    // requested. The empty function only gives the variable a value until then.
    let releaseCode = () => {};
    const codeReleased = new Promise<void>((resolve) => {
      releaseCode = resolve;
    });
    // Holds back the script of the slot list. The rule belongs to the browser context, so it has
    // to be set before the second window opens.
    await visitorPage.context().route(/assets\/availabilities-[^/]+\.js/, async (route) => {
      await codeReleased;
      await route.continue();
    });
    const getSearchQueries = () =>
      app.platform.log().flatMap(({ call, query }) => (call === "GET availabilities" ? query : []));
    const page = await app.openAnotherWindow(visitorPage, urlQuery + createSlotListRoute(criteria));
    // The script is still held back, so this search must have been started by code that loads
    // earlier.
    await expect.poll(getSearchQueries).toHaveLength(1);
    releaseCode();
    await getSlotButtons(page).first().waitFor();
    // The list has to use the answer of the early search. If its own code searched again, the log
    // would hold two entries.
    expect(getSearchQueries()).toHaveLength(1);
  },
);
