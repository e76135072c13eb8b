/*
 * Leads a patient or an operator through searches for several services, several places, a set of
 * services, or places near a patient's home. `open` prepares the platform and the page, `card` and
 * `option` find the parts of a question, and `choose` joins them into a complete answer. For the
 * operator, `maps` stands in for the maps service inside the browser. Reloads in between show that
 * the answers are kept.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { encodeQuery } from "../src/utilities/query.ts";
import { desktop, expectNoBarriers, hook, journeys, type phone, sizes } from "./journey.ts";

const run = journeys();

/**
 * A card is found by its test hook, but an option by its exact visible name. Without `exact`,
 * "Cardiology" would also match "Cardiology visit".
 */
const card = (page: Page, name: string) => hook(page, `criterion-${name}`);
const option = (page: Page, name: string) => page.getByRole("option", { name, exact: true }).click();

/**
 * Takes the entries from the outer list to the inner one, as in "Dermatology" and then "Skin check
 * with laboratory". Waiting for the dialog to go keeps the next click from landing while it is
 * still open.
 */
async function choose(page: Page, name: string, ...entries: string[]): Promise<void> {
  await card(page, name).click();
  for (const entry of entries) await option(page, entry);
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

/** A clinic whose places are one list. */
const open = (viewport: typeof phone, settings: Record<string, unknown>, route = "#search") => {
  // Settings from the caller come last and replace these defaults where the names are the same.
  const all = { kivSecondConfigurationTemplate: "", activateProvincesResearch: 0, ...settings };
  run.platform.control({
    newSearch: true,
    settings: all,
    people: { 201: { is_operator_use_localization_research: 1 } },
  });
  return run.open(route, viewport);
};

test.each(sizes)("on %s several services are looked for at several places", async (_, size) => {
  const page = await open(size, { kivAllowMultipleReservations: 1, kivAllowMutipleAreaSelection: 1 });
  // The empty function only gives the variable a value that can be called. The promise below runs
  // its callback at once, so `arrive` is already the real `resolve` when the route is set up.
  let arrive = () => {};
  const held = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  // Each matching request waits for the same promise. Once `arrive` has been called, later
  // requests pass without delay, so the route can stay in place for the rest of the test.
  await page.route(/\/resources\?/, async (route) => {
    await held;
    await route.continue();
  });
  await choose(page, "activities", "Cardiology", "Cardiology visit");
  await page.getByRole("button", { name: "Add another service" }).click();
  // Opens the group only. The list has to be still open when the held response arrives, so the
  // service itself is chosen afterwards.
  await option(page, "Cardiology");
  // The list of another question, which comes late, closes nothing that is open.
  arrive();
  // Waits for the effect of the late response, not for its sending; otherwise the next click could
  // come too early to prove anything.
  await card(page, "resources").waitFor({ state: "attached" });
  await option(page, "Electrocardiogram");
  await choose(page, "areas", "Tre Tigli Centro");
  await page.getByRole("button", { name: "Add another place" }).click();
  await option(page, "Tre Tigli Borgo");
  const removal = (name: string) => page.getByRole("button", { name: `Remove ${name}`, exact: true });
  await removal("Tre Tigli Borgo").waitFor();
  await expectNoBarriers(page);

  await page.reload();
  // Needs the second place to be restored by the reload. After its removal the first place and the
  // second service must still be there.
  await removal("Tre Tigli Borgo").click();
  await card(page, "areas").filter({ hasText: "Tre Tigli Centro" }).waitFor();
  await removal("Cardiology: Electrocardiogram").waitFor();
  await hook(page, "search-confirm-btn").click();
  await page.getByText("Total time", { exact: false }).first().waitFor();
  await hook(page, "availabilities-multiple-btn").first().click();
  // The first service appears by its own name, and the added one with its group in front, as in
  // its remove button.
  await page.getByText("You are booking: Cardiology visit, Cardiology: Electrocardiogram").waitFor();
});

test("of two places that a link asks for only the one without the service is missed, by its name", async () => {
  // `encodeQuery` puts the whole query into the form that the `#search/query/` route expects. Both
  // places are passed under the repeated name `areaid[]`.
  const link = encodeQuery("activityid=801&areaid[]=1&areaid[]=2");
  const page = await open(desktop, { kivAllowMutipleAreaSelection: 1 }, `#search/query/${link}`);
  await page.getByText("“Tre Tigli Borgo” does not fit your other answers.").waitFor();
  await card(page, "areas").filter({ hasText: "Tre Tigli Centro" }).waitFor();
});

test("a set of services shows what it holds, and can be given back", async () => {
  // Takes the size out of the first pair of name and size. The cast removes the `undefined` that
  // the optional chaining adds to the type.
  const page = await open(sizes[0]?.[1] as typeof phone, { includeBundles: 1 });
  await choose(page, "activities", "Dermatology", "Skin check with laboratory");
  await hook(page, "bundle-30-302").getByText("cannot be booked together").waitFor();
  // The state is read from `aria-disabled` and polled, because `getAttribute` returns the current
  // value and does not wait for it to change.
  await expect.poll(() => hook(page, "search-confirm-btn").getAttribute("aria-disabled")).toBe("true");
  await hook(page, "bundle-delete").click();
  await card(page, "activities").waitFor();
  expect(page.url()).not.toContain("bundle_activityid");
});

/** Plays the maps service, which knows one street. */
const maps = () => {
  // Mirrors the shape in which the maps library returns a place, with coordinates that are read by
  // calling `lat()` and `lng()`. Everything has to be declared within `maps`, since only the
  // function's own text reaches the browser.
  const place = (lat: number, lng: number) => ({ geometry: { location: { lat: () => lat, lng: () => lng } } });
  const places = {
    PlacesServiceStatus: { OK: "OK" },
    Autocomplete: class {
      /**
       * Returns a handle with `remove`, so code that later detaches its listener finds something
       * to call.
       */
      addListener = () => ({ remove() {} });
    },
    PlacesService: class {
      findPlaceFromQuery({ query }: { query: string }, answer: (found: unknown[], status: string) => void) {
        // "Via Mazzini 12" contains the known street and gets the one place. A query without it
        // gets no places and the status "ZERO_RESULTS".
        const isKnown = query.includes("Via Mazzini");
        answer(isKnown ? [place(45.44, 10.99)] : [], isKnown ? "OK" : "ZERO_RESULTS");
      }
    },
  };
  Object.assign(window, { google: { maps: { places } } });
};

test.each(sizes)("on %s an operator chooses the patient first, and looks near the patient's home", async (_, size) => {
  const settings = { kivSelectPatientBeforeSearchCriteria: 1, kivShowGeolocationFirstForOperators: 1 };
  const page = await open(size, settings, "#login");
  // Takes effect with the next document that loads, not in the page that is already open. The
  // later `reload` is therefore required, since `goto` changes only the part after the `#`.
  await page.context().addInitScript(maps);
  await run.signIn(page, "operator");
  // While the page before still notes itself in the browser's history, `goto` takes that for the end of its own way.
  await page.getByText("Register a new patient").first().waitFor();
  await page.goto(page.url().replace(/#.*/, "#search"));
  await page.reload();
  await page.getByPlaceholder("Find a patient").fill("Rinaldi");
  await page.getByText("Anna Rinaldi").click();
  await choose(page, "activities", "Cardiology", "Cardiology visit");
  const address = hook(page, "criterion-address");
  // Nobody types this address: it comes with the chosen patient. Polling is needed because the
  // field is filled some time after the service is chosen.
  await expect.poll(() => address.inputValue()).toContain("Via Mazzini 12");
  await expect.poll(() => page.url()).toContain("latitude%3D45.44");
  await expectNoBarriers(page);

  await page.reload();
  // The reload has to bring back the patient as well as the address.
  await hook(page, "patient-criterion").getByText("Anna Rinaldi").waitFor();
  await expect.poll(() => address.inputValue()).toContain("Via Mazzini 12");
  // The operator can leave the search by address and is then asked for a place from the list
  // instead.
  await page.getByRole("button", { name: "Choose a place from the list" }).click();
  await card(page, "areas").waitFor();
  await page.getByRole("button", { name: "Change patient" }).click();
  // The next caller is new here.
  await page.getByPlaceholder("Find a patient").fill("Novaretti");
  await page.getByText("No patient found").waitFor();
  // Once the patient is being changed, the old one may no longer be part of the page's address.
  expect(page.url()).not.toContain("userid");
  await page.getByRole("button", { name: "Register a new patient" }).click();
  await page.getByLabel("First name").fill("Pia");
  await page.getByLabel("Last name").fill("Novaretti");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  // The patient who was just saved is taken over into the search without being looked up again.
  await hook(page, "patient-criterion").getByText("Pia Novaretti").waitFor();
  await card(page, "activities").waitFor();
});

test("in the box for two questions an operator types the address before anything is searched", async () => {
  // "area" replaces the empty template from `open`, which puts the places into the combined box
  // that is opened below.
  const settings = { kivSelectPatientBeforeSearchCriteria: 1, kivSecondConfigurationTemplate: "area" };
  const page = await open(desktop, { ...settings, kivShowGeolocationFirstForOperators: 1 }, "#login");
  await page.context().addInitScript(maps);
  await run.signIn(page, "operator");
  await page.getByText("Register a new patient").first().waitFor();
  // `userid%3D1001` stands for `userid=1001`, so the search starts with a patient and the
  // patient's address is available at once. The reload then loads the document with the simulated
  // maps service.
  await page.goto(page.url().replace(/#.*/, "#search/query/userid%3D1001"));
  await page.reload();
  await hook(page, "criterion-COMBINED_CRITERION").click();
  await page.getByRole("button", { name: "Places" }).click();
  await page.getByRole("option", { name: /address/i }).click();
  await expect.poll(() => hook(page, "criterion-address").inputValue()).toContain("Via Mazzini 12");
  // 45.44 comes from `maps`, so this shows that the address was really looked up and not just
  // displayed.
  await expect.poll(() => page.url()).toContain("latitude%3D45.44");
});
