import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { givenAway } from "../platform/resources/schedule.ts";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const clinic = journeys();

const listOf = (criteria: string) => `#availabilities/query/${encodeURIComponent(criteria)}`;
const slots = (part: Page | Locator) => part.locator("[data-e2eid=availabilities-slot-btn]:visible");
const rows = (page: Page) => page.locator("[data-e2eid=availabilities-slots-container]");
/** A long list draws its further rows as they come into reach. */
const firstRow = (page: Page) => rows(page).first().innerText();
const dates = (page: Page) => rows(page).first().getByRole("group").first().getAttribute("aria-label");

async function openList(criteria: string, viewport = desktop): Promise<Page> {
  const page = await clinic.open(listOf(criteria), viewport);
  await slots(page).first().waitFor();
  return page;
}

async function openListAs(who: "patient" | "operator", criteria: string, viewport = desktop): Promise<Page> {
  const page = await clinic.open("#login", viewport);
  await clinic.signIn(page, who);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await page.evaluate((hash) => {
    location.hash = hash;
  }, listOf(criteria));
  await slots(page).first().waitFor();
  return page;
}

describe.each(sizes)("on %s", (_name, viewport) => {
  test("a patient pages through the weeks and chooses a time", async () => {
    const page = await openListAs("patient", "activityid=201", viewport);
    await page.getByRole("heading", { name: "Cardiology visit" }).waitFor();
    await expectNoBarriers(page);

    const first = await firstRow(page);
    await page.getByText("4–10 February").waitFor();
    const read = () => page.evaluate(() => document.activeElement?.textContent);
    await expect.poll(read).toBe("Cardiology visit");
    // On a phone the last of these buttons stands below the whole list.
    await page.getByRole("button", { name: "Next week" }).last().click();
    await page.getByText("11–17 February").waitFor();
    await expect.poll(() => firstRow(page)).not.toEqual(first);
    await expect.poll(read).toBe("11–17 February");
    expect(await page.evaluate(() => window.scrollY)).toBe(0);
    await slots(page).first().waitFor();
    await page.getByRole("button", { name: "Previous week" }).first().click();
    await expect.poll(() => firstRow(page)).toEqual(first);

    const slot = slots(rows(page).nth(5)).first();
    const id = await slot.getAttribute("value");
    await slot.scrollIntoViewIfNeeded();
    const height = async () => (await slot.boundingBox())?.y ?? Number.NaN;
    const before = await height();
    const searches = () => clinic.platform.log().filter(({ call }) => call === "GET availabilities").length;
    const searched = searches();
    const ownWay = page.locator(".qv-page-action-action, .ui-back-button").first();
    for (const goBack of [() => page.goBack(), () => ownWay.click()]) {
      await slot.click();
      await page.waitForURL((url) => url.hash.endsWith(`/summary/${id}`));
      await hook(page, "summary-info-container").waitFor();
      await goBack();
      // Scrolling knows whole pixels only.
      await expect.poll(async () => Math.abs((await height()) - before)).toBeLessThan(2);
    }
    expect(searches()).toBe(searched);
  });

  test("an operator sees the days, jumps to a date and changes the search", async () => {
    const page = await openListAs("operator", "activityid=201", viewport);
    await expectNoBarriers(page);

    await page.locator(".qv-change-date").click();
    expect(await page.getByRole("button", { name: /^4 February/ }).isEnabled(), "today").toBe(true);
    await page.getByRole("button", { name: "Next month" }).click();
    await page.locator("[data-formatted-date$='15']:visible").click();
    const asked = () => clinic.platform.log().findLast(({ call }) => call === "GET availabilities")?.query ?? "";
    await expect.poll(() => new URLSearchParams(asked()).get("start_date")).toMatch(/^15\//);
    await page
      .getByRole("heading", { name: /\b(15|16|17|18|19|20|21)\b/ })
      .first()
      .waitFor();
    const change = viewport === phone ? "Change search" : "Search again";
    await page.getByRole("button", { name: change }).click();
    await page.waitForURL((url) => url.hash.startsWith("#search"));
  });

  test("a search without free times says so and offers other places", async () => {
    const page = await clinic.open(listOf("activityid=201&areaid=99"), viewport);
    await page.getByRole("button", { name: "Show these times" }).click();
    await slots(page).first().waitFor();
    await page.getByRole("button", { name: "Back to my search" }).click();
    await page.getByRole("heading", { name: "No available times" }).waitFor();
    await expectNoBarriers(page);
    await page.getByRole("button", { name: "Search again" }).click();
    await page.waitForURL((url) => url.hash.startsWith("#search"));
  });
});

test("on a phone a doctor's days go on under the finger, also past a week without any", async () => {
  const now = clinic.platform.clinic.wall();
  const isAway = { resourceid: "301", areaid: "2", start: now + 6 * 86_400, end: now + 13 * 86_400 };
  givenAway(clinic.platform.clinic).push(isAway);
  const page = await openList("activityid=101&insuranceid=1", phone);
  const doctor = rows(page).filter({ hasText: "Marchetti" }).filter({ hasText: "Padova" });
  const next = doctor.getByRole("button", { name: "Next day" });
  const height = async () => (await next.boundingBox())?.y ?? Number.NaN;
  await next.click();
  const before = await height();
  await doctor.getByText("No available times on these days").waitFor();
  await next.click();
  await doctor.getByText("Thursday 19 February").waitFor();
  expect(Math.abs((await height()) - before)).toBeLessThan(2);
});

test("a time that somebody else has just chosen is refused, and gone after an update", async () => {
  const search = "activityid=501&resourceid=305";
  const [quick, slow] = [await openListAs("patient", search), await openList(search)];
  const taken = await slots(quick).first().getAttribute("value");
  await slots(quick).first().click();
  await quick.waitForURL(/summary/);
  await slots(slow).first().click();
  await slow.getByRole("dialog", { name: "This time is taken" }).waitFor();
  await slow.getByRole("button", { name: "Update the list" }).click();
  await expect.poll(() => slow.locator(`[value="${taken}"]`).count()).toBe(0);
  await slots(slow).first().waitFor();
});

test("a place that cannot be searched does not hide the others", async () => {
  clinic.platform.control({ fail: [{ match: "GET availabilities" }] });
  const page = await openList("activityid=201&areaid[]=1&areaid[]=2");
  expect(await rows(page).count()).toBeGreaterThan(0);
  expect(await dates(page)).toMatch(/^\w{3} \d+ \w{3}, Dr/);
  await page.getByText("Some places could not be searched").waitFor();
});

test("whose session turns out to have ended as they search reads why they have to sign in", async () => {
  const page = await openListAs("patient", "activityid=201");
  const answer = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  clinic.platform.control({ fail: [{ match: "GET availabilities", status: 200, answer }] });
  await page.evaluate((hash) => window.location.assign(hash), listOf("activityid=102"));
  await page.getByRole("button", { name: "Sign in", exact: true }).waitFor();
  await page.getByText("For your safety, you were signed out.").waitFor();
});

test("a search that fails says so and can be repeated; a failing next week leaves the shown one", async () => {
  const fail = [{ match: "GET availabilities" }];
  clinic.platform.control({ fail });
  const page = await clinic.open(listOf("activityid=201"), phone);
  await page.getByRole("heading", { name: "The available times could not be loaded" }).waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Try again" }).click();
  await slots(page).first().waitFor();
  const shown = await firstRow(page);
  clinic.platform.control({ fail });
  await page.getByRole("button", { name: "Next week" }).first().click();
  await page.getByRole("alert").waitFor();
  await expect.poll(() => firstRow(page)).toEqual(shown);
});

test("a link to another search shows that search, and back leads to the first", async () => {
  const page = await openList("activityid=201");
  await page.evaluate((hash) => {
    location.hash = hash;
  }, listOf("activityid=301"));
  await page.getByRole("heading", { name: "Dermatology visit" }).waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Cardiology visit" }).waitFor();
});

test.each(sizes)("on %s several services are searched together, changed and chosen", async (_name, viewport) => {
  clinic.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
  const press = (name: string | RegExp) => page.getByRole("button", { name }).click();
  const page = await clinic.open("#search/query/activityid%3D201%26areaid%3D3", viewport);
  await press("Add another appointment");
  await press(/^Which other service/);
  await page.keyboard.type("Dermatology visit");
  await page.getByText("Dermatology visit", { exact: true }).last().click();
  await press("Add this appointment");
  await press(/^See available times$/);
  const solutions = page.locator("[data-e2eid=multiple-availabilities-slots-container]");
  await solutions.first().waitFor();
  await expectNoBarriers(page);

  await page.goBack();
  await page.getByRole("cell", { name: "Cardiology visit" }).waitFor();
  await press(/^See available times$/);
  const chosen = solutions.nth(1);
  await chosen.waitFor();
  const [start, second] = await chosen.locator("strong").allInnerTexts();
  await chosen.getByRole("button", { name: "Choose" }).click();
  await page.waitForURL(/summary|login/);
  await clinic.signIn(page);
  await page.getByText(`${start} - Cardiology visit`).waitFor();
  await page.getByText(`${second} - Dermatology visit`).waitFor();
  await page.getByText("Salus Mutua", { exact: true }).waitFor();

  // Whoever has signed in on the way can still change both, and pays with the same insurance.
  await press(viewport === phone ? "Back to available times" : "Choose another time");
  await solutions.first().waitFor();
  await press(viewport === phone ? "Change search" : "Search again");
  await page.getByRole("cell", { name: "Cardiology visit" }).waitFor();
  await page.getByRole("cell", { name: "Dermatology visit" }).waitFor();
  await press(/^See available times$/);
  await page.waitForURL(/#availabilities\/query\/.*insuranceid%3D2/);
});

test("a busy platform is asked again when the patient wants to wait", async () => {
  const page = await clinic.open(listOf("activityid=107"));
  await page.getByRole("button", { name: "Try again" }).click();
  await slots(page).first().waitFor();
});

test.each([
  ["activityid=201", ""],
  ["activityid=201&areaid=3&minTime=600", ""],
  ["activityid=201&start_date=10/02/2026", ""],
  ["activityid=201", "?areaid=3"],
])(
  "the platform searches for a link to %s with the address %j before the page's code is there, and only once",
  async (criteria, address) => {
    const visitor = await clinic.open("#login");
    let letCodeArrive = () => {};
    const isLetIn = new Promise<void>((resolve) => {
      letCodeArrive = resolve;
    });
    await visitor.context().route(/assets\/availabilities-[^/]+\.js/, async (route) => {
      await isLetIn;
      await route.continue();
    });
    const searches = () =>
      clinic.platform.log().flatMap(({ call, query }) => (call === "GET availabilities" ? query : []));
    const page = await clinic.openBeside(visitor, address + listOf(criteria));
    await expect.poll(searches).toHaveLength(1);
    letCodeArrive();
    await slots(page).first().waitFor();
    expect(searches()).toHaveLength(1);
  },
);
