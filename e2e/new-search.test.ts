import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const run = journeys();

const openSearch = (viewport: typeof phone, settings: Record<string, unknown> = {}, route = "#search") => {
  run.platform.control({ newSearch: true, settings });
  return run.open(route, viewport);
};

/** An answer by its title; the clinic's notice and other names belong to the line as well. */
const option = (page: Page, title: string) =>
  page.getByRole("option").filter({ has: page.getByText(title, { exact: true }) });

const card = (page: Page, name: string) => hook(page, `criterion-${name}`);

/** Opens a question and chooses, group by group. */
async function choose(page: Page, name: string, ...entries: string[]): Promise<void> {
  await card(page, name).click();
  for (const entry of entries) await option(page, entry).click();
  // On a phone the list leaves the whole screen.
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

const answers = async (page: Page, expected: Record<string, RegExp | string>) => {
  for (const [name, text] of Object.entries(expected)) await card(page, name).filter({ hasText: text }).waitFor();
};

const search = (page: Page) => hook(page, "search-confirm-btn");
const firstTime = (page: Page) =>
  page
    .getByRole("main")
    .getByText(/^\d\d:\d\d$/)
    .first();

test.each(sizes)(
  "on %s a service, a place and a day lead to free times, and back to the same answers",
  async (_, size) => {
    const page = await openSearch(size, { kivSecondConfigurationTemplate: "" });
    await card(page, "activities").click();
    await page.getByRole("combobox").fill("ecgx");
    await page.getByText("Nothing found. Try another word, or clear the field").waitFor();
    await page.getByRole("combobox").fill("ecg");
    await expectNoBarriers(page);
    await page.getByRole("option", { name: /^Electrocardiogram/ }).click();
    await choose(page, "provinces_areas", "Verona", "Tre Tigli Centro");
    // The calendar opens at today's month, also for whoever has chosen a later day.
    for (const day of [/\b16\b/, /\b15\b/]) {
      await card(page, "dates").click();
      await page.getByText("February 2026", { exact: true }).waitFor();
      await page.getByRole("button", { name: "Next month" }).click();
      await page.getByRole("button", { name: day }).click();
    }
    await choose(page, "times", "Morning");
    const chosen = {
      activities: "Electrocardiogram",
      provinces_areas: "Verona: Tre Tigli Centro",
      dates: /\b15 March$/,
      times: "Morning",
    };
    await answers(page, chosen);
    await expectNoBarriers(page);
    await page.reload();
    await answers(page, chosen);

    await search(page).click();
    await firstTime(page).waitFor();
    await page.goBack();
    await answers(page, chosen);
  },
);

test("whoever comes for a doctor reads whom they book, and when the service has other doctors", async () => {
  const settings = { kivSecondConfigurationTemplate: "" };
  const page = await openSearch(phone, settings, "#search/query/resourceid%3D301");
  await page.getByText("Appointment with Dr. Elena Marchetti").waitFor();
  await choose(page, "activities", "Dermatology", "Dermatology visit");
  await page.getByText("“Dr. Elena Marchetti” does not fit your other answers.").waitFor();
  await page.reload();
  await page.getByText("“Dr. Elena Marchetti” does not fit your other answers.").waitFor();
});

test("also where a clinic groups its doctors, whoever comes from a doctor's page books that one", async () => {
  const settings = { kivSecondConfigurationTemplate: "", resourcesGroupedBy: "resource_consumerid" };
  const page = await openSearch(phone, settings, "#find_doctor/resource/301");
  await page.getByRole("main").getByText("Book an appointment").click();
  await page.getByText("Appointment with Dr. Elena Marchetti").waitFor();
  await choose(page, "activities", "General medicine", "General check-up");
  await answers(page, { resources: "Dr. Elena Marchetti" });
  await page.reload();
  await answers(page, { resources: "Dr. Elena Marchetti" });
  await search(page).click();
  await firstTime(page).waitFor();
  const found = page.getByRole("main");
  await found.getByText("Dr. Elena Marchetti").first().waitFor();
  expect(await found.innerText()).not.toContain("Dr. Giulia Conti");
});

test.each(sizes)("on %s one box finds doctors and services", async (_, size) => {
  const page = await openSearch(size);
  await card(page, "COMBINED_CRITERION").click();
  await page.getByRole("combobox").fill("marche");
  await page.getByRole("option", { name: "Dr. Elena Marchetti" }).click();
  await choose(page, "activities", "Cardiology", "Cardiology visit");
  await answers(page, { resources: "Dr. Elena Marchetti", activities: "Cardiology visit" });
  await search(page).click();
  await firstTime(page).waitFor();
  expect(decodeURIComponent(page.url())).toContain("resourceid=301");
});

test.each(sizes)("on %s a set of services is booked as one", async (_, size) => {
  const settings = { kivSecondConfigurationTemplate: "", includeBundles: 1 };
  const page = await openSearch(size, settings);
  await choose(page, "activities", "Cardiology", "Heart check in one morning");
  await choose(page, "provinces_areas", "Verona", "Tre Tigli Centro");
  await search(page).click();
  await page.getByText("Total time", { exact: false }).first().waitFor();
});

test("a list that fails to come can be asked for again, and the others are there", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  await card(page, "activities").waitFor();
  run.platform.control({ fail: [{ match: "GET insurances" }] });
  await choose(page, "activities", "Cardiology", "Cardiology visit");
  const retry = page.getByRole("button", { name: "Try again", exact: true });
  await card(page, "resources").waitFor();
  await retry.click();
  await card(page, "insurances").waitFor();
});

test("whoever is not signed in asks the clinic for an appointment after signing in", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  await choose(page, "activities", "Physiotherapy", "Home physiotherapy");
  await hook(page, "search-deferred-btn").filter({ hasText: "Sign in" }).click();
  await run.signIn(page);
  await page.getByRole("main").getByText("Home physiotherapy").first().waitFor();
  expect(page.url()).toContain("deferred");
});

test("with the keyboard one goes from answer to question, while its list is still coming", async () => {
  const page = await openSearch(desktop);
  await card(page, "COMBINED_CRITERION").focus();
  run.platform.control({ delay: 300 });
  await page.keyboard.press("Enter");
  await page.keyboard.type("glauc");
  await page.getByRole("option", { name: "Glaucoma check" }).waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.locator("[data-criterion=insurances]:focus").waitFor();
  const next = page.locator("[data-e2eid=criterion-insurances]:focus");
  await next.waitFor();
  const list = page.getByRole("option", { name: "Salus Mutua" });
  for (const [keys, place] of [
    [["Escape"], next],
    // By its question.
    [["Shift+Tab", "Shift+Tab"], page.locator("[data-e2eid=criterion-activities]:focus")],
  ] as const) {
    await next.press("Enter");
    await list.waitFor();
    for (const key of keys) await page.keyboard.press(key);
    await list.waitFor({ state: "detached" });
    await place.waitFor();
  }
});

test("a press beside an open list does what it was meant for, and closes the list", async () => {
  const page = await openSearch(desktop, { kivSecondConfigurationTemplate: "" });
  await choose(page, "activities", "Cardiology", "Cardiology visit");
  await card(page, "times").waitFor();
  await card(page, "activities").click();
  await card(page, "times").click();
  await option(page, "Morning").click();
  await answers(page, { times: "Morning" });
  await card(page, "activities").click();
  await search(page).click();
  await firstTime(page).waitFor();
});

test("a double tap opens a question, then a group, and chooses nothing in it", async () => {
  const page = await openSearch(phone, { kivSecondConfigurationTemplate: "" });
  await card(page, "activities").dblclick();
  await option(page, "Cardiology").dblclick();
  await option(page, "Electrocardiogram").click();
  await answers(page, { activities: "Cardiology: Electrocardiogram" });
});
