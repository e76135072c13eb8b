/*
 * Checks how search criteria are loaded, filtered and turned into requests, first for a single
 * search and then for a list of searches that are booked together. Two sources of values run
 * through the tests: criteria that were chosen, and prefilters from the page's URL, which take
 * precedence. The last test also follows the list into a local storage created for the test.
 */
import { expect, test } from "vitest";
import { createTestWindowStore } from "../core/testing.ts";
import { SearchObject } from "./search-object.ts";
import { SearchObjectList } from "./search-object-list.ts";

/**
 * Passes copies, so `load` cannot change the objects of a test. Omitted prefilters become an empty
 * object.
 */
const createSearch = (values: object, prefilters?: object) => {
  const searchObject = new SearchObject();
  searchObject.load({ ...values }, { ...prefilters });
  return searchObject;
};

test("values of the page's URL override chosen ones, and are always sent", () => {
  const searchObject = createSearch(
    { activityid: 5, foo: "x", areaid: 9 },
    { areaid: 3, insuranceid: "", all_activityids: [] },
  );
  expect(searchObject.get("areaid")).toBe(3);
  expect(searchObject.has("foo")).toBe(false);
  // Only the prefilter with a value is kept: the empty string and the empty list are dropped.
  expect(searchObject.preFilters).toEqual({ areaid: 3 });
  // The argument names criteria to leave out. `areaid` is sent all the same because it came from
  // the URL, while `activityid` was merely chosen and is omitted below.
  expect(searchObject.getFiltersToSearch(["areaid", "activityid"])).toMatchObject({ areaid: 3, insuranceid: "" });
  expect(searchObject.getFiltersToSearch(["activityid"])).not.toHaveProperty("activityid");
  expect(createSearch({ areaid: 9 }).getFiltersToSearch(["areaid"])).not.toHaveProperty("areaid");

  // Loading without prefilters also discards the old ones, so `areaid` falls back to its empty
  // list.
  searchObject.resetAndLoad({ activityid: 6 });
  expect(searchObject.get("areaid")).toEqual([]);
  expect(searchObject.getFiltersToSearch()).toMatchObject({ activityid: 6, areaid: [] });
});

test("treats null and undefined in a URL as empty values", () => {
  const searchObject = createSearch({ insuranceid: "null", areaid: "undefined" }, { resourceid: "null" });
  expect(searchObject.preFilters).toEqual({});
  expect(searchObject.getFiltersToSearch()).toMatchObject({ insuranceid: "", areaid: "", resourceid: "" });
});

test("converts values to lists if requested, and never sends the app's own criteria", () => {
  const searchObject = createSearch({ activityid: 5, areaid: [1, 2], combinedEntity: "x", searchByAddress: "y" });
  // Set directly, past `load`, to show that the criterion is held back when the filters are built.
  searchObject.set({ localization: "Verona" });
  const filters = searchObject.getFiltersToSearch([], true);
  expect(filters).toMatchObject({ activityid: [5], areaid: [1, 2] });
  for (const name of ["combinedEntity", "searchByAddress", "localization"]) expect(filters).not.toHaveProperty(name);
});

test.each([
  [
    "several services",
    { nre_activityids: ["1", "2"], nre_typologyids: ["7", "8"] },
    { activityid: ["1", "2"], typologyids: ["7", "8"] },
  ],
  ["a single service", { nre_activityids: ["1"], nre_typologyids: ["7"] }, { activityid: "1", typologyid: "7" }],
])("sends %s of a prescription only together with the prescription's code", (_, prefilters, expected) => {
  // Two services are sent as lists, under `typologyids`. A single one is sent as a plain value,
  // under `typologyid`.
  const searchObject = createSearch({ prescription_code: "P1" }, prefilters);
  expect(searchObject.getFiltersToSearch([], false, true)).toMatchObject(expected);
  expect(createSearch({}, prefilters).getFiltersToSearch([], false, true)).toMatchObject({
    activityid: "",
    typologyid: "",
  });
});

test("builds query strings with and without empty values", () => {
  const searchObject = createSearch({ areaid: [1, 2], areaTitle: "Porta Nuova & Co+", insurance_title: "  " });
  // "%5B%5D" is an encoded "[]", and the name is repeated for each value of the list.
  const areas = "areaid%5B%5D=1&areaid%5B%5D=2";
  expect(searchObject.toQuerystring()).toContain(`${areas}&areaTitle=Porta+Nuova+%26+Co%2B`);
  expect(searchObject.toQuerystring()).toContain("&province=&");
  // This variant writes a space as "%20" instead of "+", and leaves out the title that consists
  // only of spaces.
  expect(searchObject.toQuerystringNotEmpty()).toBe(`${areas}&areaTitle=Porta%20Nuova%20%26%20Co%2B`);
});

test("saves the searches for several appointments, and groups them by service", () => {
  const app = { localStorage: createTestWindowStore() };
  const list = new SearchObjectList();
  expect(list.getQuerystringParams()).toEqual({});
  // `load` fills the list without saving it, whereas `add` with `app` saves it.
  list.load([createSearch({ activityid: "7", resourceid: "1", areaid: "4", minTime: "480", maxTime: "600" })]);
  expect(app.localStorage.has("searchObjects")).toBe(false);
  list.add(createSearch({ activityid: "7", resourceid: "2" }), app);
  list.add(createSearch({ activityid: "3", resourceid: "1" }), app);
  // Repeats a service and doctor already in the list: the search is added, but its `resourceid`
  // appears only once in the grouped result.
  list.add(createSearch({ activityid: "7", resourceid: "2" }), app);

  const noLegacyIds = { resource_legacyids: [], area_legacyids: [] };
  expect(list.getPostParams().activities).toEqual([
    { activityid: "3", resourceids: ["1"], ...noLegacyIds },
    { activityid: "7", resourceids: ["1", "2"], ...noLegacyIds },
  ]);
  // The common criteria come from the first search, the only one with an `areaid`.
  expect(list.getQuerystringParams()).toMatchObject({ areaid: "4" });
  expect(list.getQuerystringParams()).not.toHaveProperty("activityid");

  // One search with both times is enough.
  expect(list.areMinTimeAndMaxTimeSet()).toBe(true);
  list.resetAllMinTimeAndMaxTime(app);
  expect(list.areMinTimeAndMaxTimeSet()).toBe(false);
  const [first] = list;
  // The searches have no id of their own here, so the first is removed by its `cid`.
  list.remove(first?.cid ?? "", app);
  // Removing with `app` saves again. The empty object matches any third search, so this checks the
  // number and order of the rest.
  expect(app.localStorage.get("searchObjects")).toMatchObject([{ resourceid: "2" }, { activityid: "3" }, {}]);
});
