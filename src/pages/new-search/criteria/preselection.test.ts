import { expect, test } from "vitest";
import { build } from "../testing.ts";
import { wishTitle } from "./items.ts";
import type { Wishes } from "./preselection.ts";
import type { SearchSettings } from "./settings.ts";
import type { CriterionName } from "./types.ts";

test("a whole province is spoken of by its name, also when an address asks for it", () => {
  const { criteria } = build({ locationName: "provinces_areas" }, { wishes: { province: "reggio emilia" } });
  const wish = criteria.find(({ name }) => name === "provinces_areas")?.prevSelection;
  expect(wish && wishTitle(wish)).toBe("Reggio Emilia: Search All Areas In Province");
});

const near = { latitude: "45.4", longitude: "11.0" };

test.each<[string, Partial<SearchSettings>, CriterionName, Wishes, unknown]>([
  [
    "an insurance with its group",
    { insurancesGroupedByTags: 1 },
    "insurances",
    { insuranceid: 7, insurance_tags: "North" },
    { id: "7", insurance_tags: "North" },
  ],
  ["an insurance", {}, "insurances", { insuranceid: 7, insurance_tags: "North" }, { id: "7" }],
  [
    "the day on which the free times began",
    {},
    "dates",
    { start_date: "02/01/2027", init_start_date: "28/12/2026" },
    { start_date: "28/12/2026" },
  ],
  ["a time of day", {}, "times", { minTime: "420" }, { minTime: "420" }],
  ["no service without its group's member", {}, "activities", { typologyid: "10" }, null],
  ["a service", {}, "activities", { typologyid: "A", activityid: "B1" }, { item: { id: "a" }, subItem: { id: "b1" } }],
  [
    "several places",
    { allowsSeveralAreas: true },
    "areas",
    { areaid: ["4", "9"] },
    { type: "CART", values: [{ id: "4" }, { id: "9" }] },
  ],
  ["no place", {}, "areas", {}, { type: "SIMPLE", values: [] }],
  [
    "a whole province",
    { locationName: "provinces_areas" },
    "provinces_areas",
    { province: "Navarra" },
    { item: { id: "navarra" }, subItem: { id: "CRITERION_SUBDATA_NO_SELECTION" } },
  ],
  [
    "a place without its province",
    { locationName: "provinces_areas" },
    "provinces_areas",
    { areaid: "3" },
    { item: { id: "" }, subItem: { id: "3" } },
  ],
  [
    "the patient's position",
    {},
    "areas",
    { ...near, searchByAddress: "0" },
    { type: "SIMPLE", values: [{ id: "CRITERION_LOCALIZATION_AREA", title: "KIV Near Me", ...near }] },
  ],
  [
    "an operator's position",
    { isOperator: true, locationName: "regions_areas" },
    "regions_areas",
    near,
    { id: "CRITERION_LOCALIZATION_AREA", title: "KIV Select Address", ...near },
  ],
  [
    "an address",
    {},
    "areas",
    { ...near, searchByAddress: "1" },
    { values: [{ id: "CRITERION_ADDRESS_AREA", address: { ...near, localization: "Via Roma 1" } }] },
  ],
  [
    "no address that has gone",
    {},
    "areas",
    { latitude: "1", longitude: "2", searchByAddress: "1" },
    { type: "SIMPLE", values: [] },
  ],
])("starts from %s", (_, settings, name, wishes, wanted) => {
  const { criteria } = build(settings, { wishes, lastAddress: { ...near, localization: "Via Roma 1" } });
  const found = criteria.find((criterion) => criterion.name === name)?.prevSelection;
  if (wanted === null) expect(found).toBeNull();
  else expect(found).toMatchObject(wanted as object);
});

test.each<[string, Wishes, unknown]>([
  [
    "several services",
    { all_typologyids: ["10", "20"], all_activityids: ["101", "201"] },
    [
      { typologyid: "10", activityid: "101" },
      { typologyid: "20", activityid: "201" },
    ],
  ],
  ["nothing of lists that do not match", { all_typologyids: ["10", "20"], all_activityids: ["101"] }, null],
  ["a set and not its contents", { all_typologyids: ["10"], all_activityids: ["101"], bundle_activityid: "900" }, null],
])("brings back %s", (_, wishes, cart) => {
  const services = build({}, { wishes }).criteria[0];
  expect(services?.prevSelectionCart).toEqual(cart);
  expect(services?.prevSelectionBundleId).toBe(wishes.bundle_activityid ?? null);
});
