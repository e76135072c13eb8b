/*
 * Checks which earlier choice the criteria remember when a search starts from the values of a URL.
 * Each test passes settings and preselection fields to buildCriteria, then reads prevSelection,
 * prevSelectionCart or prevSelectionBundleId from the resulting list. The tables keep one input
 * and its expected result per row, while the first test follows a selection on to the text that
 * joinSelectionTitles makes of it.
 */
import { expect, test } from "vitest";
import { buildCriteria } from "../testing.ts";
import { joinSelectionTitles } from "./criterion-items.ts";
import type { CriterionName } from "./criterion-types.ts";
import type { PreselectionFields } from "./preselection.ts";
import type { SearchSettings } from "./search-settings.ts";

// With a province but no areaid, the selection is a pair: the province, whose title is made from
// its id, and the no-selection item in place of an area. The joined text shows both titles.
test("returns a readable title for a whole province that a link selects", () => {
  const { criteria } = buildCriteria(
    { locationCriterionName: "provinces_areas" },
    { preselection: { province: "reggio emilia" } },
  );
  const previousSelection = criteria.find(({ name }) => name === "provinces_areas")?.prevSelection;
  // If the selection is missing, the assertion receives that empty value and fails there, instead
  // of joinSelectionTitles being called without a selection.
  expect(previousSelection && joinSelectionTitles(previousSelection)).toBe(
    "Reggio Emilia: Search All Areas In Province",
  );
});

/**
 * Serves both as the position in the URL and as the last address, because an address is restored
 * only if both coordinates equal the last ones as text. The row with 1 and 2 differs, so it
 * expects no values.
 */
const coordinates = { latitude: "45.4", longitude: "11.0" };

// The columns are label, settings, criterion to read, URL fields and expected selection. Service
// ids are expected in lower case, so A and B1 become a and b1.
test.each<[string, Partial<SearchSettings>, CriterionName, PreselectionFields, unknown]>([
  [
    "an insurance with its group",
    { insurancesGroupedByTags: 1 },
    "insurances",
    { insuranceid: 7, insurance_tags: "North" },
    { id: "7", insurance_tags: "North" },
  ],
  ["an insurance without its group", {}, "insurances", { insuranceid: 7, insurance_tags: "North" }, { id: "7" }],
  [
    "the first day of the previous slot list",
    {},
    "dates",
    { start_date: "02/01/2027", init_start_date: "28/12/2026" },
    { start_date: "28/12/2026" },
  ],
  ["a time of day", {}, "times", { minTime: "420" }, { minTime: "420" }],
  ["no service if the link contains only its group", {}, "activities", { typologyid: "10" }, null],
  ["a service", {}, "activities", { typologyid: "A", activityid: "B1" }, { item: { id: "a" }, subItem: { id: "b1" } }],
  [
    "several locations",
    { allowsSeveralAreas: true },
    "areas",
    { areaid: ["4", "9"] },
    { type: "CART", values: [{ id: "4" }, { id: "9" }] },
  ],
  ["no location if the URL contains none", {}, "areas", {}, { type: "SIMPLE", values: [] }],
  [
    "a whole province",
    { locationCriterionName: "provinces_areas" },
    "provinces_areas",
    { province: "Navarra" },
    { item: { id: "navarra" }, subItem: { id: "CRITERION_SUBDATA_NO_SELECTION" } },
  ],
  [
    "a location without its province",
    { locationCriterionName: "provinces_areas" },
    "provinces_areas",
    { areaid: "3" },
    { item: { id: "" }, subItem: { id: "3" } },
  ],
  [
    "locations near the patient",
    {},
    "areas",
    { ...coordinates, searchByAddress: "0" },
    { type: "SIMPLE", values: [{ id: "CRITERION_LOCALIZATION_AREA", title: "KIV Near Me", ...coordinates }] },
  ],
  [
    "locations near an address, for operators",
    { isOperator: true, locationCriterionName: "regions_areas" },
    "regions_areas",
    coordinates,
    { id: "CRITERION_LOCALIZATION_AREA", title: "KIV Select Address", ...coordinates },
  ],
  [
    "the address that was searched last",
    {},
    "areas",
    { ...coordinates, searchByAddress: "1" },
    { values: [{ id: "CRITERION_ADDRESS_AREA", address: { ...coordinates, localization: "Via Roma 1" } }] },
  ],
  [
    "no address if another address was searched last",
    {},
    "areas",
    { latitude: "1", longitude: "2", searchByAddress: "1" },
    { type: "SIMPLE", values: [] },
  ],
])("from the values of a URL, preselects %s", (_, settings, name, preselection, expectedSelection) => {
  const { criteria } = buildCriteria(settings, {
    preselection,
    lastAddress: { ...coordinates, localization: "Via Roma 1" },
  });
  const selection = criteria.find((criterion) => criterion.name === name)?.prevSelection;
  // A null row means that nothing may be preselected. For the others, toMatchObject compares just
  // the fields that the row lists, so additional ones do not fail the test.
  if (expectedSelection === null) expect(selection).toBeNull();
  else expect(selection).toMatchObject(expectedSelection as object);
});

// The two id lists are paired by position: 10 goes with 101, and 20 with 201. Two ids against one
// cannot be paired, so no cart is expected.
test.each<[string, PreselectionFields, unknown]>([
  [
    "several services",
    { all_typologyids: ["10", "20"], all_activityids: ["101", "201"] },
    [
      { typologyid: "10", activityid: "101" },
      { typologyid: "20", activityid: "201" },
    ],
  ],
  ["nothing if the lists of ids differ in length", { all_typologyids: ["10", "20"], all_activityids: ["101"] }, null],
  [
    "a bundle instead of its services",
    { all_typologyids: ["10"], all_activityids: ["101"], bundle_activityid: "900" },
    null,
  ],
])("for the cart, preselects %s", (_, preselection, cart) => {
  // Relies on the services being the first criterion in the built list.
  const services = buildCriteria({}, { preselection }).criteria[0];
  expect(services?.prevSelectionCart).toEqual(cart);
  expect(services?.prevSelectionBundleId).toBe(preselection.bundle_activityid ?? null);
});
