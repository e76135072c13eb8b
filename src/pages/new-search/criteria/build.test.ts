/*
 * Checks which questions a new search asks and in what order, by building criteria from partial
 * settings and comparing the names that come out. The tests go through the `build` helper, which
 * takes the settings first and then the rest of the input. The later tests look into single
 * criteria: the parts of the day, the fields for grouped doctors, and whether two calls for
 * definitions share records.
 */
import { expect, it, test } from "vitest";
import { build } from "../testing.ts";
import { criterionDefinitions } from "./definitions.ts";
import type { SearchSettings } from "./settings.ts";

const names = (...[settings, input]: Parameters<typeof build>) =>
  build(settings, input)
    .criteria.map(({ name }) => name)
    .join();

// `insurancesOrder` is a position in the list without insurances: 99 lies past the end, so they
// come last. Activities remain even when `isEnabled` refuses everything, because that question is
// forced. With a combined pair, the box takes the place of whichever of the two came first.
test.each<[Partial<SearchSettings>, string]>([
  [{}, "activities,insurances,areas,resources,dates,times"],
  [{ entryEntity: "resource" }, "resources,insurances,activities,areas,dates,times"],
  [
    { entryEntity: "area", locationName: "provinces_areas" },
    "provinces_areas,insurances,activities,resources,dates,times",
  ],
  [{ entryEntity: "prescriptions" }, "dates,insurances,times"],
  [{ insurancesOrder: 99 }, "activities,areas,resources,dates,times,insurances"],
  [{ isEnabled: () => false }, "activities"],
  [{ secondEntity: "area", insurancesOrder: 0 }, "insurances,COMBINED_CRITERION,resources,dates,times"],
  [{ secondEntity: "resource" }, "COMBINED_CRITERION,insurances,areas,dates,times"],
  // A clinic without a choice of place has one question left to combine.
  [{ secondEntity: "area", isEnabled: (name) => name !== "areas" }, "activities,insurances,resources,dates,times"],
])("asks in the clinic's order: %o", (settings, order) => {
  expect(names(settings)).toBe(order);
});

it("follows the order of the page's address", () => {
  const settings = { entryEntity: "resource" } as const;
  expect(names(settings, { reorderCriteria: "in_ac_ar_re" })).toBe("insurances,activities,areas,resources,dates,times");
});

// Areas are answered, so they take the pair's position 1 and activities follow at 2, while the
// skeleton keeps the clinic's order.
it("takes a combined question apart once one of the two is answered", () => {
  const settings = { secondEntity: "area", insurancesOrder: 0 } as const;
  const built = build(settings, { wishes: { areaid: "4" } });
  expect(built.criteria.map(({ name }) => name).join()).toBe("insurances,areas,activities,resources,dates,times");
  expect(built.criteriaSkeleton.join()).toBe("insurances,activities,areas,resources,dates,times");
  expect(built.combinedEntity).toBe("areas");
  expect(built.criteria.every(({ insideCombined }) => !insideCombined)).toBe(true);
  // What the address fixes wins over what the route remembers.
  const fixed = build(settings, { wishes: { combinedEntity: "areas" }, prefilters: { activityid: "101" } });
  expect(fixed.combinedEntity).toBe("activities");
});

// In minutes after midnight, 420 is 7:00 and 780 is 13:00. In the second case the start of 0
// counts as unset, so the 700 is dropped too, and an evening without an end gives no part.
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
])("divides the day: %j", (dayDivision, parts) => {
  const times = build({ dayDivision }).criteria.find(({ name }) => name === "times");
  expect(times?.staticData?.map(({ minTime, maxTime }) => [minTime, maxTime])).toEqual(parts);
});

it("asks for doctors by the field that groups them", () => {
  const doctors = build({ resourcesGroupedBy: "resource_consumerid" }).criteria.find(
    ({ name }) => name === "resources",
  );
  expect(doctors).toMatchObject({ overwriteAPI: "resources/_distinct" });
  expect(doctors?.keys.filter((key) => key.useInSearchObject).map((key) => key.key_logic)).toEqual([
    "resource_consumerid",
    "resource_notes",
  ]);
});

it("gives new records each time", () => {
  criterionDefinitions().times.staticData?.push({ timeid: 1 });
  expect(criterionDefinitions().times.staticData).toEqual([]);
});
