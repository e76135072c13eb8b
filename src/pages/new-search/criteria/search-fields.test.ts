import { expect, it, test } from "vitest";
import { answered, build, itemOf, serviceOf } from "../testing.ts";
import { addressItem, localizationItem, subdataNoSelectionItem } from "./items.ts";
import { answersToSearchFields, criterionToSearchFields, waitingSearchFields } from "./search-fields.ts";
import type { SearchSettings } from "./settings.ts";
import type { Criterion, CriterionName } from "./types.ts";

const near = { latitude: "45", longitude: "11" };

test.each<[string, CriterionName, Partial<Criterion>, object, Partial<SearchSettings>?]>([
  [
    "a service",
    "activities",
    { selected: serviceOf() },
    { typologyid: "10", typologyTitle: "Title 10", activityid: "101", activityTitle: "Title 101" },
  ],
  ["several places", "areas", { cart: [itemOf("4"), itemOf("9")] }, { areaid: ["4", "9"] }],
  ["a position", "areas", { cart: [localizationItem("x", "45", "11")] }, { ...near, searchByAddress: "0", areaid: [] }],
  ["an address", "areas", { cart: [addressItem("x", near)] }, { ...near, searchByAddress: "1", areaid: [] }],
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
    "no service",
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
    { locationName: "provinces_areas" },
  ],
])("searches for %s", (_, name, answer, fields, settings) => {
  const criterion = build(settings).criteria.find((one) => one.name === name) as Criterion;
  expect(criterionToSearchFields({ ...criterion, ...answer })).toEqual(fields);
});

it("leaves out what a hidden question holds, and adds the services of a set", () => {
  const { criteria } = build();
  const entry = { typologyid: "10", activityid: "101", typologyTitle: "", activityTitle: "" };
  const fields = answersToSearchFields({
    criteria: answered(criteria, { resources: { selected: itemOf("3"), isHidden: true } }),
    multipleCart: { cart: [entry], mode: "BUNDLE_CART" },
    bundle: { activityid: "900", bundle_nominal_search_for: "101" } as never,
  });
  expect(fields).toMatchObject({
    all_activityids: ["101"],
    bundle_activityid: "900",
    bundle_nominal_search_for: "101",
  });
  expect(fields).not.toHaveProperty("resourceid");
});

it("names the answers whose lists are still to come", () => {
  const wishes = {
    typologyid: "10",
    activityid: "101",
    insuranceid: "7",
    areaid: ["4"],
    minTime: "420",
    resourceid: "3",
  };
  expect(waitingSearchFields(build({}, { wishes }).criteria)).toEqual(wishes);
});
