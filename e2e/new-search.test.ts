/*
 * Walks through the new search page as a patient would: criteria are chosen one by one, the search
 * is started, and a free time or a message has to appear. `openSearch` sets the platform's answers
 * and opens a route; the other helpers find and fill the criteria. Waits do the main checking and
 * fail by timing out, so slow loading is tolerated. The direct `expect` calls look only once and
 * therefore come after such waits.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

/**
 * The platform is set before the page opens, so the app finds `newSearch` and the settings on its
 * first load. Tests with another start, such as a doctor's page, pass their own `route`.
 */
const openSearch = (viewport: typeof phone, settings: Record<string, unknown> = {}, route = "#search") => {
  app.platform.control({ newSearch: true, settings });
  return app.open(route, viewport);
};

/** Finds an option by its title, because an option also contains notes and synonyms. */
const getOption = (page: Page, title: string) =>
  page.getByRole("option").filter({ has: page.getByText(title, { exact: true }) });

const getCriterion = (page: Page, name: string) => getByTestId(page, `criterion-${name}`);

/** Opens a criterion and chooses these options one after the other, such as a group and then a service in it. */
async function chooseCriterion(page: Page, name: string, ...optionNames: string[]): Promise<void> {
  await getCriterion(page, name).click();
  // The options are clicked strictly in turn, because "Tre Tigli Centro" can be clicked only after
  // its group "Verona" has opened.
  for (const optionName of optionNames) await getOption(page, optionName).click();
  // On a phone the list covers the whole screen, so the test waits until it has closed.
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

/**
 * Checks only the criteria that are named. A string may match any part of the text, ignoring case,
 * while a regular expression can pin the end, as `/\b15 March$/` does.
 */
const expectCriteria = async (page: Page, expected: Record<string, RegExp | string>) => {
  for (const [name, text] of Object.entries(expected))
    await getCriterion(page, name).filter({ hasText: text }).waitFor();
};

const getSearchButton = (page: Page) => getByTestId(page, "search-confirm-btn");
/**
 * The pattern is anchored at both ends, so it finds an element whose whole text is a time such as
 * "09:30", not a sentence that contains one.
 */
const getFirstSlot = (page: Page) =>
  page
    .getByRole("main")
    .getByText(/^\d\d:\d\d$/)
    .first();

test.each(viewports)(
  "on %s a patient searches by service, location and day, and finds the same criteria after going back",
  async (_, viewport) => {
    const page = await openSearch(viewport, { kivSecondConfigurationTemplate: "" });
    await getCriterion(page, "activities").click();
    // No option fits "ecgx", so the hint has to appear. "ecg" is not part of the word
    // "Electrocardiogram", so the list has to find this service by something other than its title.
    await page.getByRole("combobox").fill("ecgx");
    await page.getByText("Nothing found. Try another word, or clear the field").waitFor();
    await page.getByRole("combobox").fill("ecg");
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("option", { name: /^Electrocardiogram/ }).click();
    await chooseCriterion(page, "provinces_areas", "Verona", "Tre Tigli Centro");
    // The calendar opens at the current month, even if a later day was chosen.
    for (const day of [/\b16\b/, /\b15\b/]) {
      // The second pass again goes from February to March, although the 16th is already chosen.
      // Its 15 replaces the 16, so the criterion later has to end in "15 March".
      await getCriterion(page, "dates").click();
      await page.getByText("February 2026", { exact: true }).waitFor();
      await page.getByRole("button", { name: "Next month" }).click();
      await page.getByRole("button", { name: day }).click();
    }
    await chooseCriterion(page, "times", "Morning");
    // Compared after choosing, after a reload and after going back from the results. The reload
    // passes only if the choices are kept outside the running page's memory.
    const chosenCriteria = {
      activities: "Electrocardiogram",
      provinces_areas: "Verona: Tre Tigli Centro",
      dates: /\b15 March$/,
      times: "Morning",
    };
    await expectCriteria(page, chosenCriteria);
    await expectAccessibleWithoutOverflow(page);
    await page.reload();
    await expectCriteria(page, chosenCriteria);

    await getSearchButton(page).click();
    await getFirstSlot(page).waitFor();
    await page.goBack();
    await expectCriteria(page, chosenCriteria);
  },
);

test("a search that begins with a doctor shows the doctor's name, and a message if this doctor does not offer the chosen service", async () => {
  const settings = { kivSecondConfigurationTemplate: "" };
  // `%3D` is an encoded equals sign, so the search starts with `resourceid=301`, the doctor whose
  // name is awaited next.
  const page = await openSearch(phone, settings, "#search/query/resourceid%3D301");
  await page.getByText("Appointment with Dr. Elena Marchetti").waitFor();
  await chooseCriterion(page, "activities", "Dermatology", "Dermatology visit");
  await page.getByText("“Dr. Elena Marchetti” does not fit your other answers.").waitFor();
  await page.reload();
  await page.getByText("“Dr. Elena Marchetti” does not fit your other answers.").waitFor();
});

test("a search from a doctor's page finds only this doctor, even if the clinic groups its doctors", async () => {
  const settings = { kivSecondConfigurationTemplate: "", resourcesGroupedBy: "resource_consumerid" };
  const page = await openSearch(phone, settings, "#find_doctor/resource/301");
  await page.getByRole("main").getByText("Book an appointment").click();
  await page.getByText("Appointment with Dr. Elena Marchetti").waitFor();
  await chooseCriterion(page, "activities", "General medicine", "General check-up");
  await expectCriteria(page, { resources: "Dr. Elena Marchetti" });
  await page.reload();
  await expectCriteria(page, { resources: "Dr. Elena Marchetti" });
  await getSearchButton(page).click();
  await getFirstSlot(page).waitFor();
  const resultList = page.getByRole("main");
  await resultList.getByText("Dr. Elena Marchetti").first().waitFor();
  // `innerText` is read once and does not wait. The waits for a slot and for the doctor's name
  // come first, because on a page without results this check would pass and prove nothing.
  expect(await resultList.innerText()).not.toContain("Dr. Giulia Conti");
});

test.each(viewports)(
  "on %s a patient finds a doctor in the combined search field, and then chooses a service",
  async (_, viewport) => {
    const page = await openSearch(viewport);
    await getCriterion(page, "COMBINED_CRITERION").click();
    await page.getByRole("combobox").fill("marche");
    await page.getByRole("option", { name: "Dr. Elena Marchetti" }).click();
    await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
    await expectCriteria(page, { resources: "Dr. Elena Marchetti", activities: "Cardiology visit" });
    await getSearchButton(page).click();
    await getFirstSlot(page).waitFor();
    expect(decodeURIComponent(page.url())).toContain("resourceid=301");
  },
);

test.each(viewports)("on %s a patient can search for a bundle of services", async (_, viewport) => {
  const settings = { kivSecondConfigurationTemplate: "", includeBundles: 1 };
  const page = await openSearch(viewport, settings);
  await chooseCriterion(page, "activities", "Cardiology", "Heart check in one morning");
  await chooseCriterion(page, "provinces_areas", "Verona", "Tre Tigli Centro");
  await getSearchButton(page).click();
  await page.getByText("Total time", { exact: false }).first().waitFor();
});

test("a visitor reaches the free slots without an error message if the connection is lost at each first request", async () => {
  const page = await openSearch(phone, {}, "#login");
  // Remembers the addresses that have already failed once. The first GET of an address is cut off
  // and the next one goes through; other methods are never cut off.
  const lostUrls = new Set<string>();
  await page.route(/json\.php|api\/v3/, (route) => {
    const url = route.request().url();
    if (route.request().method() !== "GET" || lostUrls.has(url)) return route.fallback();
    lostUrls.add(url);
    return route.abort("connectionreset");
  });
  // The changed query string forces a full load. If only the part after `#` changed, the running
  // app would stay and not repeat its first requests.
  await page.goto(`${app.platform.url}/kiv/index.php?again=1#search`);
  await chooseCriterion(page, "COMBINED_CRITERION", "Cardiology", "Cardiology visit");
  await getSearchButton(page).click();
  await getFirstSlot(page).waitFor();
  // Without this count the test could pass although the pattern above matched no request.
  expect(lostUrls.size).toBeGreaterThan(5);
  expect(await page.locator(".qv-alert").allInnerTexts()).toEqual([]);
});

test("a list that could not be loaded can be loaded again, and the other criteria stay usable", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  await getCriterion(page, "activities").waitFor();
  // Set only after the first criteria are shown, so that the failure hits the loading that follows
  // the choice of a service.
  app.platform.control({ fail: [{ match: "GET insurances" }] });
  await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
  const retryButton = page.getByRole("button", { name: "Try again", exact: true });
  await getCriterion(page, "resources").waitFor();
  await retryButton.click();
  await getCriterion(page, "insurances").waitFor();
});

test.each(viewports)(
  "on %s a patient can load the services again if only the doctors were loaded",
  async (_, viewport) => {
    // Here the failure is set before the page opens, because the services are requested at the
    // start. The answer is HTML with status 502 instead of data.
    app.platform.control({ fail: [{ match: "GET typologies", answer: "<html>", status: 502 }] });
    const page = await openSearch(viewport);
    await getCriterion(page, "COMBINED_CRITERION").click();
    const message = page.getByText("This list could not be loaded. Please try again.");
    await message.waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("button", { name: "Doctors", exact: true }).click();
    await page.getByRole("option", { name: "Dr. Elena Marchetti" }).waitFor();
    // The list of doctors works without the services, but a typed word searches both, so the
    // message has to return.
    await page.getByRole("combobox").fill("ecg");
    await message.waitFor();
    await page.getByRole("button", { name: "Try again", exact: true }).click();
    await getCriterion(page, "COMBINED_CRITERION").click();
    await page.getByRole("combobox").fill("ecg");
    await page.getByRole("option", { name: /^Electrocardiogram/ }).waitFor();
  },
);

test("a visitor signs in before sending a request for an appointment", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  await chooseCriterion(page, "activities", "Physiotherapy", "Home physiotherapy");
  // While the visitor is signed out, the button for sending the request must itself say "Sign in".
  await getByTestId(page, "search-deferred-btn").filter({ hasText: "Sign in" }).click();
  await app.signIn(page);
  await page.getByRole("main").getByText("Home physiotherapy").first().waitFor();
  expect(page.url()).toContain("deferred");
});

test("after a choice by keyboard, the focus moves to the next criterion although its list is still loading", async () => {
  const page = await openSearch(desktop);
  await getCriterion(page, "COMBINED_CRITERION").focus();
  // Slows down the requests only after the page has opened, so the next criterion's list is still
  // loading when the focus should arrive there.
  app.platform.control({ delay: 300 });
  await page.keyboard.press("Enter");
  await page.keyboard.type("glauc");
  await page.getByRole("option", { name: "Glaucoma check" }).waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.locator("[data-criterion=insurances]:focus").waitFor();
  const insuranceCriterion = page.locator("[data-e2eid=criterion-insurances]:focus");
  await insuranceCriterion.waitFor();
  const insuranceOption = page.getByRole("option", { name: "Salus Mutua" });
  for (const [keys, focusedElement] of [
    [["Escape"], insuranceCriterion],
    // The first Shift+Tab leads from the list to its own criterion, the second one to the previous criterion.
    [["Shift+Tab", "Shift+Tab"], page.locator("[data-e2eid=criterion-activities]:focus")],
  ] as const) {
    // `insuranceCriterion` matches only while it has the focus. The Escape case must come first,
    // because it leaves the focus there for the second pass, whereas Shift+Tab moves it away.
    await insuranceCriterion.press("Enter");
    await insuranceOption.waitFor();
    for (const key of keys) await page.keyboard.press(key);
    await insuranceOption.waitFor({ state: "detached" });
    await focusedElement.waitFor();
  }
});

test("a click next to an open list closes the list and activates what was clicked", async () => {
  const page = await openSearch(desktop, { kivSecondConfigurationTemplate: "" });
  await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
  await getCriterion(page, "times").waitFor();
  await getCriterion(page, "activities").click();
  // This single click has to close the list of services and also open the list of times. The
  // search button is tested in the same way below.
  await getCriterion(page, "times").click();
  await getOption(page, "Morning").click();
  await expectCriteria(page, { times: "Morning" });
  await getCriterion(page, "activities").click();
  await getSearchButton(page).click();
  await getFirstSlot(page).waitFor();
});

test("a double tap opens a criterion or a group without choosing an option", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  // The second tap may land where an option has just appeared. If it counted, an option would be
  // chosen and the following steps would not find their list.
  await getCriterion(page, "activities").dblclick();
  await getOption(page, "Cardiology").dblclick();
  await getOption(page, "Electrocardiogram").click();
  await expectCriteria(page, { activities: "Cardiology: Electrocardiogram" });
});
