/*
 * Checks the translation of criteria into search fields, for chosen items and for items still
 * waiting for their list. The table covers criterionToSearchFields one criterion at a time, and
 * the later tests cover the functions that merge the fields of a whole list.
 */
import { expect, it, test } from "vitest";
import { applySelections, buildCriteria, createItem, createServiceItem } from "../testing.ts";
import { addressItem, localizationItem, subdataNoSelectionItem } from "./criterion-items.ts";
import type { Criterion, CriterionName } from "./criterion-types.ts";
import { criterionToSearchFields, getPendingSearchFields, getSelectedSearchFields } from "./search-fields.ts";
import type { SearchSettings } from "./search-settings.ts";

const coordinates = { latitude: "45", longitude: "11" };

// Each selection is laid over a freshly built criterion. Special items lose their internal id: the
// last insurance yields insuranceid 7, and a position yields coordinates with an empty areaid
// list. Clearing matters too: a whole province sends empty area fields, and a missing service
// empties the field of every key, including those for display.
test.each<[string, CriterionName, Partial<Criterion>, object, Partial<SearchSettings>?]>([
  [
    "a service",
    "activities",
    { selected: createServiceItem() },
    { typologyid: "10", typologyTitle: "Title 10", activityid: "101", activityTitle: "Title 101" },
  ],
  ["several locations", "areas", { cart: [createItem("4"), createItem("9")] }, { areaid: ["4", "9"] }],
  [
    "a position",
    "areas",
    { cart: [localizationItem("x", "45", "11")] },
    { ...coordinates, searchByAddress: "0", areaid: [] },
  ],
  [
    "an address",
    "areas",
    { cart: [addressItem("x", coordinates)] },
    { ...coordinates, searchByAddress: "1", areaid: [] },
  ],
  [
    "a time of day",
    "times",
    { selected: { id: "1", title: "Morning", minTime: 420, maxTime: 780 } },
    { minTime: 420, maxTime: 780 },
  ],
  [
    "the last insurance",
    "insurances",
    { selected: { id: "CRITERION_PRESELECTED_INSURANCE", title: "Last: X", insurance_id: "7", insurance_title: "X" } },
    { insuranceid: "7", insurance_title: "X" },
  ],
  [
    "the last doctor",
    "resources",
    { selected: { id: "CRITERION_PRESELECTED_RESOURCE", title: "Last", resourceid: null, resource_consumerid: "C3" } },
    { resource_consumerid: "C3" },
  ],
  [
    "a search without a service",
    "activities",
    {},
    {
      description: "",
      synonyms: "",
      kivNotice: "",
      activityid: "",
      kivBookability: "",
      isHiddenArea: "",
      setid: "",
      typologyid: "",
      typologyTitle: "",
      activityTitle: "",
    },
  ],
  [
    "a whole province",
    "provinces_areas",
    { selected: { item: { id: "verona", title: "Verona" }, subItem: subdataNoSelectionItem("All") } },
    { province: "verona", areaid: "", areaTitle: "" },
    { locationCriterionName: "provinces_areas" },
  ],
])("creates the search fields for %s", (_, name, selection, expectedFields, settings) => {
  const criterion = buildCriteria(settings).criteria.find((item) => item.name === name) as Criterion;
  // toEqual also fails on additional fields with a value, so a row must list everything that is
  // sent.
  expect(criterionToSearchFields({ ...criterion, ...selection })).toEqual(expectedFields);
});

// The doctor is both selected and hidden, which shows that hiding wins over a selection. In
// BUNDLE_CART mode the bundle's id 900 is sent beside the service ids from the cart.
it("leaves out hidden criteria, and adds the services of a bundle", () => {
  const { criteria } = buildCriteria();
  const cartEntry = { typologyid: "10", activityid: "101", typologyTitle: "", activityTitle: "" };
  const fields = getSelectedSearchFields({
    criteria: applySelections(criteria, { resources: { selected: createItem("3"), isHidden: true } }),
    multipleCart: { cart: [cartEntry], mode: "BUNDLE_CART" },
    bundle: { activityid: "900", bundle_nominal_search_for: "101" } as never,
  });
  expect(fields).toMatchObject({
    all_activityids: ["101"],
    bundle_activityid: "900",
    bundle_nominal_search_for: "101",
  });
  // Needs its own assertion, because toMatchObject accepts additional fields.
  expect(fields).not.toHaveProperty("resourceid");
});

// A round trip: the fields become earlier choices and must come back unchanged. areaid is given as
// a list because locations are returned as one, even if there is just one. No titles are given, so
// none are expected.
it("returns the preselected items whose lists have not loaded yet", () => {
  const preselection = {
    typologyid: "10",
    activityid: "101",
    insuranceid: "7",
    areaid: ["4"],
    minTime: "420",
    resourceid: "3",
  };
  expect(getPendingSearchFields(buildCriteria({}, { preselection }).criteria)).toEqual(preselection);
});
