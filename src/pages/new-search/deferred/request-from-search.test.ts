/*
 * Checks which fields a deferred request takes from the selections of a search, and which services
 * an older URL still searches once some of them were requested. createRequest lays the selections
 * of a case over a default service and insurance, reads record fields and search fields from the
 * same criteria, and merges both into one request. The table calls it while the file loads, so an
 * exception there stops the whole file and not just one case.
 */
import { expect, test } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { buildDeferredRequest } from "../../../scheduling/deferred/build-request.ts";
import type { Criterion, CriterionItem, CriterionName } from "../criteria/criterion-types.ts";
import { getSelectedSearchFields } from "../criteria/search-fields.ts";
import type { SearchSettings } from "../criteria/search-settings.ts";
import { applySelections, buildCriteria, createItem, createServiceItem } from "../testing.ts";
import { getDeferredRequestFields } from "./request-from-search.ts";
import { omitRequestedServices } from "./requested-services.ts";

/**
 * With the plain areas criterion only the id, title and address of this record are read. Its
 * region reaches the request only through a grouped selection.
 */
const area = { areaid: "4", areaTitle: "Centro", areaAddress: "Via Roma 1", region: "Veneto" };
const region = { id: "veneto", title: "Veneto" };
/**
 * This id marks the whole group, so the request gets the title of the region and no area fields.
 */
const wholeRegion = { id: "CRITERION_SUBDATA_NO_SELECTION", title: "All" };
/**
 * The insurance case expects a kivBookability of 3 instead of this 2, which shows which of the two
 * records was read.
 */
const requestableService = { activityid: "101", activityTitle: "Visit", kivBookability: 2, show_summary_page: 0 };
/**
 * getDeferredRequestFields returns no insuranceid, so the "7" that the cases expect has to arrive
 * through the search fields.
 */
const insurance = createItem("7", { insuranceid: "7" });

type Selections = Partial<Record<CriterionName, Partial<Criterion>>>;

/** Returns the request that the app sends for these selections. */
function createRequest(
  selections: Selections,
  locationName: SearchSettings["locationCriterionName"] = "areas",
  fromInsurance = false,
) {
  // The selections of a case come last and replace the whole entry of a criterion, so { selected:
  // null } really removes the default service.
  const allSelections = {
    activities: { selected: createServiceItem(requestableService) },
    insurances: { selected: insurance },
    ...selections,
  };
  const criteria = applySelections(buildCriteria({ locationCriterionName: locationName }).criteria, allSelections);
  const requestFields = getDeferredRequestFields(criteria, fromInsurance);
  const searchFields = getSelectedSearchFields({ criteria, multipleCart: { cart: [], mode: null }, bundle: null });
  // Without a service the undefined is passed on and no request is built. Each call gets a new
  // store, so no case sees what another one saved.
  return (
    requestFields &&
    buildDeferredRequest(fakeKiv({ localStorage: createTestWindowStore() }), searchFields, requestFields)
  );
}

// Two areas in the cart give no location fields at all, and the finished request then has an empty
// title and address.
test.each<[string, ReturnType<typeof createRequest>, object]>([
  [
    "the selected location",
    createRequest({ areas: { cart: [createItem("4", area)] } }),
    { areaid: "4", areaTitle: "Centro", areaAddress: "Via Roma 1" },
  ],
  [
    "no location if several are selected",
    createRequest({ areas: { cart: [createItem("4", area), createItem("5")] } }),
    { areaTitle: "", areaAddress: "" },
  ],
  [
    "a location with its region",
    createRequest(
      { regions_areas: { selected: { item: region as CriterionItem, subItem: createItem("4", area) } } },
      "regions_areas",
    ),
    { areaid: "4", areaRegion: "Veneto" },
  ],
  [
    "a whole region",
    createRequest({ regions_areas: { selected: { item: region, subItem: wholeRegion } } }, "regions_areas"),
    { areaRegion: "Veneto", areaTitle: "" },
  ],
  [
    "a whole province",
    createRequest({ provinces_areas: { selected: { item: region, subItem: wholeRegion } } }, "provinces_areas"),
    { areaProvince: "Veneto" },
  ],
  [
    "the selected doctor",
    createRequest({ resources: { selected: createItem("3", { resourceid: "3", resourceName: "Dr. Rossi" }) } }),
    { resourceid: "3", resourceName: "Dr. Rossi" },
  ],
  [
    "the bookability of the insurance if the insurance requires the request",
    createRequest({ insurances: { selected: createItem("7", { kivBookability: 3 }) } }, "areas", true),
    { kivBookability: 3, activityid: "101" },
  ],
])("the request contains %s", (_, request, expectedFields) => {
  // toMatchObject ignores additional fields, so a case names only the fields that it is about.
  expect(request).toMatchObject({ activityTitle: "Visit", insuranceid: "7", ...expectedFields });
});

test("creates no request without a service", () => {
  expect(createRequest({ activities: { selected: null } })).toBeUndefined();
});

/**
 * The two lists belong together by index: services 1 and 2 have typology 8, and service 3 has
 * typology 9.
 */
const searchOfThreeServices = {
  activityid: "1",
  activityTitle: "One",
  all_activityids: ["1", "2", "3"],
  all_typologyids: [8, 8, 9],
};
// Without service 1, the pairs 2/8 and 3/9 remain. The first becomes the single service, and the
// lists stay because two are left. The title "One" disappears, since it belonged to service 1.
test.each([
  [
    "the services that were not requested",
    ["1"],
    { activityid: "2", typologyid: 8, all_activityids: ["2", "3"], all_typologyids: [8, 9] },
  ],
  ["the only service that was not requested", ["1", "2"], { activityid: "3", typologyid: 9 }],
  ["all services if all were requested", ["1", "2", "3"], searchOfThreeServices],
  ["all services if none was requested", [], searchOfThreeServices],
])("after deferred requests, an older URL with several services searches %s", (_, requestedIds, expected) => {
  // The userid is no service field and has to survive in each case.
  expect(omitRequestedServices({ ...searchOfThreeServices, userid: "5" }, requestedIds)).toEqual({
    ...expected,
    userid: "5",
  });
});
