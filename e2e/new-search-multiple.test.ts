/*
 * Tests the new search with more than one service or location, with bundles, and with a patient's
 * address as the starting point. `openSearch` configures the platform and opens the page, and the
 * small helpers above it answer the search's questions through their cards and option lists. The
 * operator tests also replace the maps service inside the browser, so that an address leads to
 * fixed coordinates. Many checks reload the page, because the answers have to survive that.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { encodeQuery } from "../src/utilities/query.ts";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  type phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

const getCriterion = (page: Page, name: string) => getByTestId(page, `criterion-${name}`);
const chooseOption = (page: Page, name: string) => page.getByRole("option", { name, exact: true }).click();

/**
 * Opens a card and clicks the options in the given order, so a group comes before its service:
 * "Cardiology", then "Cardiology visit". The last option must be one that closes the dialog,
 * otherwise the final wait runs into its timeout.
 */
async function chooseCriterion(page: Page, name: string, ...optionNames: string[]): Promise<void> {
  await getCriterion(page, name).click();
  for (const optionName of optionNames) await chooseOption(page, optionName);
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

/** Opens the search of a clinic without provinces, so that all locations are in one list. */
const openSearch = (viewport: typeof phone, settings: Record<string, unknown>, route = "#search") => {
  // The caller's settings are spread last and so win over the defaults. The combined search field,
  // for example, is switched on by passing "area" for the template that is empty here.
  const allSettings = { kivSecondConfigurationTemplate: "", activateProvincesResearch: 0, ...settings };
  app.platform.control({
    newSearch: true,
    settings: allSettings,
    people: { 201: { is_operator_use_localization_research: 1 } },
  });
  // The page is opened only after `control`, so it starts with these settings.
  return app.open(route, viewport);
};

test.each(viewports)("on %s a patient searches for several services at several locations", async (_, viewport) => {
  const page = await openSearch(viewport, { kivAllowMultipleReservations: 1, kivAllowMutipleAreaSelection: 1 });
  // Holds back the requests for resources until `releaseResponse` is called, so that the response
  // arrives while another list is open.
  const releaseResponse = await delayRequests(page, /\/resources\?/);
  await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
  await page.getByRole("button", { name: "Add another service" }).click();
  // The button has already opened the list, so the option is clicked directly; `chooseCriterion`
  // would first click the card. The list now stays open inside the group.
  await chooseOption(page, "Cardiology");
  // A list that loads late does not close the list that is already open.
  releaseResponse();
  // The card shows that the late response has been processed. `attached` only needs it to be in
  // the document, while the default would also demand that it is visible.
  await getCriterion(page, "resources").waitFor({ state: "attached" });
  // This click fails if the late response has closed the list.
  await chooseOption(page, "Electrocardiogram");
  await chooseCriterion(page, "areas", "Tre Tigli Centro");
  await page.getByRole("button", { name: "Add another place" }).click();
  await chooseOption(page, "Tre Tigli Borgo");
  const getRemoveButton = (name: string) => page.getByRole("button", { name: `Remove ${name}`, exact: true });
  await getRemoveButton("Tre Tigli Borgo").waitFor();
  await expectAccessibleWithoutOverflow(page);

  await page.reload();
  // After the reload both services and both locations must be back. Removing the second location
  // must then leave the first one and both services untouched.
  await getRemoveButton("Tre Tigli Borgo").click();
  await getCriterion(page, "areas").filter({ hasText: "Tre Tigli Centro" }).waitFor();
  await getRemoveButton("Cardiology: Electrocardiogram").waitFor();
  await getByTestId(page, "search-confirm-btn").click();
  await page.getByText("Total time", { exact: false }).first().waitFor();
  await getByTestId(page, "availabilities-multiple-btn").first().click();
  await page.getByText("You are booking: Cardiology visit, Cardiology: Electrocardiogram").waitFor();
});

test("a search at several locations shows one row of slots for each location, also after a reload, and then the doctor of the chosen slot", async () => {
  const page = await openSearch(desktop, { kivAllowMutipleAreaSelection: 1 });
  await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
  await chooseCriterion(page, "areas", "Tre Tigli Centro");
  await page.getByRole("button", { name: "Add another place" }).click();
  await chooseOption(page, "Tre Tigli Borgo");
  await getByTestId(page, "search-confirm-btn").click();
  const rows = getByTestId(page, "availabilities-slots-container");
  // The title is the first line of a row's text: "Tre Tigli Centro\n…" is cut to "Tre Tigli
  // Centro".
  const getRowTitles = async () => (await rows.allInnerTexts()).map((text) => text.split("\n")[0]);
  // Runs the same checks twice. The first round ends with a reload, and the second has `undefined`
  // in its place, so it ends without one.
  for (const reload of [() => page.reload(), undefined]) {
    // `allInnerTexts` does not wait for rows to appear, so the titles are polled. The comparison
    // also fixes their order, which is the order in which the locations were chosen.
    await expect.poll(getRowTitles).toEqual(["Tre Tigli Centro", "Tre Tigli Borgo"]);
    expect(await rows.getByText("Dr.").count()).toBe(0);
    await reload?.();
  }
  await getByTestId(page, "availabilities-slot-btn").first().click();
  // The slot is chosen before signing in, so the choice has to survive the sign-in to reach the
  // summary.
  await app.signIn(page);
  await getByTestId(page, "summary-info-container").getByText("Dr.").waitFor();
});

test("when a link names two locations, a message names the one that lacks the service", async () => {
  // The link asks for one service and two locations. The location that lacks the service is
  // reported, and the other one stays selected.
  const query = encodeQuery("activityid=801&areaid[]=1&areaid[]=2");
  const page = await openSearch(desktop, { kivAllowMutipleAreaSelection: 1 }, `#search/query/${query}`);
  await page.getByText("“Tre Tigli Borgo” does not fit your other answers.").waitFor();
  await getCriterion(page, "areas").filter({ hasText: "Tre Tigli Centro" }).waitFor();
});

test("a bundle shows which of its services cannot be booked together, and can be removed", async () => {
  // `viewports` holds pairs of a name and a viewport, so `[0]?.[1]` is the first viewport. The
  // cast is needed because optional chaining may also yield `undefined`.
  const page = await openSearch(viewports[0]?.[1] as typeof phone, { includeBundles: 1 });
  await chooseCriterion(page, "activities", "Dermatology", "Skin check with laboratory");
  await getByTestId(page, "bundle-30-302").getByText("cannot be booked together").waitFor();
  await expect.poll(() => getByTestId(page, "search-confirm-btn").getAttribute("aria-disabled")).toBe("true");
  await getByTestId(page, "bundle-delete").click();
  await getCriterion(page, "activities").waitFor();
  // The bundle must leave the address too, because a search can be opened from the query in its
  // address.
  expect(page.url()).not.toContain("bundle_activityid");
});

/** Simulates the maps service. It knows only one street. */
const simulateMapsService = () => {
  // `lat` and `lng` are functions here, as they are in the maps library. The helper is declared
  // inside `simulateMapsService` because an init script is sent to the browser as text and cannot
  // reach anything outside itself.
  const createPlace = (lat: number, lng: number) => ({ geometry: { location: { lat: () => lat, lng: () => lng } } });
  const places = {
    PlacesServiceStatus: { OK: "OK" },
    Autocomplete: class {
      addListener = () => ({ remove() {} });
    },
    PlacesService: class {
      findPlaceFromQuery({ query }: { query: string }, callback: (results: unknown[], status: string) => void) {
        // Any query that contains "Via Mazzini" gets one place at 45.44, 10.99. Everything else
        // gets an empty list and "ZERO_RESULTS".
        const isKnownStreet = query.includes("Via Mazzini");
        callback(isKnownStreet ? [createPlace(45.44, 10.99)] : [], isKnownStreet ? "OK" : "ZERO_RESULTS");
      }
    },
  };
  Object.assign(window, { google: { maps: { places } } });
};

test.each(viewports)(
  "on %s an operator chooses the patient first and searches near the patient's address",
  async (_, viewport) => {
    const settings = { kivSelectPatientBeforeSearchCriteria: 1, kivShowGeolocationFirstForOperators: 1 };
    const page = await openSearch(viewport, settings, "#login");
    // An init script runs only in documents that load afterwards, and this page is already open.
    // The reload further down is what brings the simulated service into the page.
    await page.context().addInitScript(simulateMapsService);
    await app.signIn(page, "operator");
    // Waits for the page, because it still changes the browser's history, which would disturb `goto`.
    await page.getByText("Register a new patient").first().waitFor();
    // Replaces everything from the `#` on, so `…#login` becomes `…#search`. A change of the hash
    // alone does not load a new document, hence the reload that follows.
    await page.goto(page.url().replace(/#.*/, "#search"));
    await page.reload();
    await page.getByPlaceholder("Find a patient").fill("Rinaldi");
    await page.getByText("Anna Rinaldi").click();
    await chooseCriterion(page, "activities", "Cardiology", "Cardiology visit");
    const addressField = getByTestId(page, "criterion-address");
    await expect.poll(() => addressField.inputValue()).toContain("Via Mazzini 12");
    // `%3D` is an encoded equals sign, so this looks for `latitude=45.44`, the value that the
    // simulated maps service returns for the patient's street.
    await expect.poll(() => page.url()).toContain("latitude%3D45.44");
    await expectAccessibleWithoutOverflow(page);

    await page.reload();
    await getByTestId(page, "patient-criterion").getByText("Anna Rinaldi").waitFor();
    // The address has to be filled in again after the reload without the patient being chosen a
    // second time.
    await expect.poll(() => addressField.inputValue()).toContain("Via Mazzini 12");
    await page.getByRole("button", { name: "Choose a place from the list" }).click();
    await getCriterion(page, "areas").waitFor();
    await page.getByRole("button", { name: "Change patient" }).click();
    // The next caller is a new patient.
    await page.getByPlaceholder("Find a patient").fill("Novaretti");
    await page.getByText("No patient found").waitFor();
    // The previous patient must be gone from the address, so that the next search is not made for
    // the wrong person. `page.url()` does not wait, so the check comes after the search result.
    expect(page.url()).not.toContain("userid");
    await page.getByRole("button", { name: "Register a new patient" }).click();
    await page.getByLabel("First name").fill("Pia");
    await page.getByLabel("Last name").fill("Novaretti");
    await page.getByRole("button", { name: "Save", exact: true }).click();
    // Saving the form also selects the new patient, and the search continues with its first
    // question.
    await getByTestId(page, "patient-criterion").getByText("Pia Novaretti").waitFor();
    await getCriterion(page, "activities").waitFor();
  },
);

test("in the combined search field an operator can choose to search near the patient's address", async () => {
  const settings = { kivSelectPatientBeforeSearchCriteria: 1, kivSecondConfigurationTemplate: "area" };
  const page = await openSearch(desktop, { ...settings, kivShowGeolocationFirstForOperators: 1 }, "#login");
  await page.context().addInitScript(simulateMapsService);
  await app.signIn(page, "operator");
  await page.getByText("Register a new patient").first().waitFor();
  // The query decodes to `userid=1001`, so the patient is already chosen when the search opens and
  // the test can go straight to the combined field.
  await page.goto(page.url().replace(/#.*/, "#search/query/userid%3D1001"));
  await page.reload();
  await getByTestId(page, "criterion-COMBINED_CRITERION").click();
  await page.getByRole("button", { name: "Places" }).click();
  await page.getByRole("option", { name: /address/i }).click();
  // Choosing the option is enough: the patient's address is filled in without typing, and its
  // coordinates then reach the page's address.
  await expect.poll(() => getByTestId(page, "criterion-address").inputValue()).toContain("Via Mazzini 12");
  await expect.poll(() => page.url()).toContain("latitude%3D45.44");
});
