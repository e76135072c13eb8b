/*
 * Checks how clinic settings, URL parameters and preselected fields become the ordered criteria of
 * a search. Many tests compare the names joined by commas, so a missing, extra or misplaced
 * criterion fails them. Others look inside a single criterion, at its hours, keys or request path.
 * The last one protects the builder, which writes into the definitions it receives and so needs
 * new ones for each search.
 */
import { expect, it, test } from "vitest";
import { buildCriteria } from "../testing.ts";
import { criterionDefinitions } from "./criterion-definitions.ts";
import type { SearchSettings } from "./search-settings.ts";

const getCriterionNames = (...[settings, input]: Parameters<typeof buildCriteria>) =>
  buildCriteria(settings, input)
    .criteria.map(({ name }) => name)
    .join();

// `insurancesOrder` is a splice index: 0 puts the insurance first, and 99 lies past the end, so it
// is appended. A search by prescription starts from dates and times alone, so the insurance lands
// between them. Services stay even if everything is disabled, because they are compulsory by
// definition.
test.each<[string, Partial<SearchSettings>, string]>([
  ["starts with the service by default", {}, "activities,insurances,areas,resources,dates,times"],
  ["can start with the doctor", { entryEntity: "resource" }, "resources,insurances,activities,areas,dates,times"],
  [
    "can start with the province and location",
    { entryEntity: "area", locationCriterionName: "provinces_areas" },
    "provinces_areas,insurances,activities,resources,dates,times",
  ],
  [
    "by prescription has no fields for service, location and doctor",
    { entryEntity: "prescriptions" },
    "dates,insurances,times",
  ],
  ["can end with the insurance", { insurancesOrder: 99 }, "activities,areas,resources,dates,times,insurances"],
  ["always has a field for the service", { isEnabled: () => false }, "activities"],
  [
    "can start with the insurance, and combine service and location",
    { secondEntity: "area", insurancesOrder: 0 },
    "insurances,COMBINED_CRITERION,resources,dates,times",
  ],
  ["can combine service and doctor", { secondEntity: "resource" }, "COMBINED_CRITERION,insurances,areas,dates,times"],
  [
    "does not combine the service with locations that the clinic has turned off",
    { secondEntity: "area", isEnabled: (name) => name !== "areas" },
    "activities,insurances,resources,dates,times",
  ],
])("the search %s", (_, settings, expectedNames) => {
  expect(getCriterionNames(settings)).toBe(expectedNames);
});

// The fixed order covers insurance, service, location and doctor. Dates and times are not part of
// it and follow in their former order.
it("orders the criteria by the parameter of the URL", () => {
  const settings = { entryEntity: "resource" } as const;
  expect(getCriterionNames(settings, { reorderCriteria: "in_ac_ar_re" })).toBe(
    "insurances,activities,areas,resources,dates,times",
  );
});

// The preselected location takes the place of the combined field, at index 1 after the insurance,
// and the service is then inserted again next to it.
it("splits a combined criterion once one of its two criteria has a selection", () => {
  const settings = { secondEntity: "area", insurancesOrder: 0 } as const;
  const resultWithLocation = buildCriteria(settings, { preselection: { areaid: "4" } });
  expect(resultWithLocation.criteria.map(({ name }) => name).join()).toBe(
    "insurances,areas,activities,resources,dates,times",
  );
  // The skeleton is recorded before the split, so it keeps the service ahead of the location.
  expect(resultWithLocation.criteriaSkeleton.join()).toBe("insurances,activities,areas,resources,dates,times");
  expect(resultWithLocation.combinedEntity).toBe("areas");
  // Only the copies stored inside a combined criterion carry this flag, so criteria shown
  // separately must not have it.
  expect(resultWithLocation.criteria.every(({ insideCombined }) => !insideCombined)).toBe(true);
  // A service that the URL forces takes precedence over a selection in the combined criterion.
  const resultWithForcedService = buildCriteria(settings, {
    preselection: { combinedEntity: "areas" },
    prefilters: { activityid: "101" },
  });
  expect(resultWithForcedService.combinedEntity).toBe("activities");
});

// A part of the day needs both limits. In the second case the start of 0 counts as empty, so the
// morning falls back to 420–780 and its end of 700 is ignored too. The evening has no default
// hours, so without an end it is left out.
test.each([
  [
    {},
    [
      [420, 780],
      [780, 1380],
    ],
  ],
  [
    { morning: { start: 0, end: 700 }, evening: { start: 1080 } },
    [
      [420, 780],
      [780, 1380],
    ],
  ],
  [
    { morning: { start: 480, end: 720 }, evening: { start: 1080, end: 1200 } },
    [
      [480, 720],
      [780, 1380],
      [1080, 1200],
    ],
  ],
])(
  "divides the day by the clinic's settings, with default hours for incomplete parts: %j",
  (dayDivision, expectedHours) => {
    const times = buildCriteria({ dayDivision }).criteria.find(({ name }) => name === "times");
    expect(times?.staticData?.map(({ minTime, maxTime }) => [minTime, maxTime])).toEqual(expectedHours);
  },
);

it("fetches grouped doctors, and searches by the field that groups them", () => {
  const doctors = buildCriteria({ resourcesGroupedBy: "resource_consumerid" }).criteria.find(
    ({ name }) => name === "resources",
  );
  expect(doctors).toMatchObject({ overwriteAPI: "resources/_distinct" });
  // The grouping field replaces `resourceid`, and the doctor's name is no longer searched by,
  // while the key for notes stays as defined.
  expect(doctors?.keys.filter((key) => key.useInSearchObject).map((key) => key.key_logic)).toEqual([
    "resource_consumerid",
    "resource_notes",
  ]);
});

// The hours of the day are assigned to the definition of times during a build, so a shared object
// would carry one clinic's hours into the next search.
it("returns new definitions on each call", () => {
  criterionDefinitions().times.staticData?.push({ timeid: 1 });
  expect(criterionDefinitions().times.staticData).toEqual([]);
});
