/*
 * Checks what the clinic is told for the answers of a search, and what an earlier address still
 * searches after some of its services were asked for. The helper context fills the criteria, takes
 * the known fields and the searched fields from them and joins both with requestFor. Its calls in
 * the table run while the file loads, before the first test starts.
 */
import { expect, test } from "vitest";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import { requestFor } from "../../../visit/deferred/request.ts";
import { answersToSearchFields } from "../criteria/search-fields.ts";
import type { SearchSettings } from "../criteria/settings.ts";
import type { Criterion, CriterionName, Item } from "../criteria/types.ts";
import { answered, build, itemOf, serviceOf } from "../testing.ts";
import { deferredContext } from "./request.ts";
import { withoutAsked } from "./rest.ts";

/**
 * The region is used only where the place was chosen within a region. A place from the cart gives
 * id, title and address.
 */
const centro = { areaid: "4", areaTitle: "Centro", areaAddress: "Via Roma 1", region: "Veneto" };
const veneto = { id: "veneto", title: "Veneto" };
/**
 * It has no record of its own: the request can name only the title of the pair's other half.
 */
const whole = { id: "CRITERION_SUBDATA_NO_SELECTION", title: "All" };
const byRequest = { activityid: "101", activityTitle: "Visit", kivBookability: 2, show_summary_page: 0 };
/**
 * The known fields contain no insuranceid, so the expected "7" must come from
 * answersToSearchFields.
 */
const cash = itemOf("7", { insuranceid: "7" });

type Answers = Partial<Record<CriterionName, Partial<Criterion>>>;

/** The request as it is sent from a search with these answers. */
function context(answers: Answers, locationName: SearchSettings["locationName"] = "areas", fromInsurance = false) {
  // An answer replaces the default entry of the same name completely; nothing is merged within it.
  const all = { activities: { selected: serviceOf(byRequest) }, insurances: { selected: cash }, ...answers };
  // locationName has to fit the key under which a case answers, such as regions_areas, since the
  // criteria are built for one kind of location.
  const criteria = answered(build({ locationName }).criteria, all);
  const known = deferredContext(criteria, fromInsurance);
  const searched = answersToSearchFields({ criteria, multipleCart: { cart: [], mode: null }, bundle: null });
  // An undefined context is returned as it is, which the test without a service relies on.
  return known && requestFor(fakeKiv({ localStorage: windowStore() }), searched, known);
}

// The last case passes true, so kivBookability 3 is read from the insurance, while activityid 101
// still comes from the service.
test.each<[string, ReturnType<typeof context>, object]>([
  [
    "one place",
    context({ areas: { cart: [itemOf("4", centro)] } }),
    { areaid: "4", areaTitle: "Centro", areaAddress: "Via Roma 1" },
  ],
  [
    "no place of several",
    context({ areas: { cart: [itemOf("4", centro), itemOf("5")] } }),
    { areaTitle: "", areaAddress: "" },
  ],
  [
    "a place of a region",
    context({ regions_areas: { selected: { item: veneto as Item, subItem: itemOf("4", centro) } } }, "regions_areas"),
    { areaid: "4", areaRegion: "Veneto" },
  ],
  [
    "a whole region",
    context({ regions_areas: { selected: { item: veneto, subItem: whole } } }, "regions_areas"),
    { areaRegion: "Veneto", areaTitle: "" },
  ],
  [
    "a whole province",
    context({ provinces_areas: { selected: { item: veneto, subItem: whole } } }, "provinces_areas"),
    { areaProvince: "Veneto" },
  ],
  [
    "a doctor",
    context({ resources: { selected: itemOf("3", { resourceid: "3", resourceName: "Dr. Rossi" }) } }),
    { resourceid: "3", resourceName: "Dr. Rossi" },
  ],
  [
    "the insurance's way",
    context({ insurances: { selected: itemOf("7", { kivBookability: 3 }) } }, "areas", true),
    { kivBookability: 3, activityid: "101" },
  ],
])("tells the clinic of %s", (_, request, fields) => {
  // Title and insurance are expected in each case, so a place or doctor must not push them out of
  // the request.
  expect(request).toMatchObject({ activityTitle: "Visit", insuranceid: "7", ...fields });
});

test("there is nothing to ask for without a service", () => {
  expect(context({ activities: { selected: null } })).toBeUndefined();
});

/**
 * Position links the lists: service 3 belongs to typology 9, the others to 8.
 */
const three = { activityid: "1", activityTitle: "One", all_activityids: ["1", "2", "3"], all_typologyids: [8, 8, 9] };
// When 1 and 2 were asked for, only the pair 3/9 is left and both lists vanish. When all three
// were asked for, nothing would remain to search, so the fields come back unchanged.
test.each([
  ["the rest", ["1"], { activityid: "2", typologyid: 8, all_activityids: ["2", "3"], all_typologyids: [8, 9] }],
  ["a single one that is left", ["1", "2"], { activityid: "3", typologyid: 9 }],
  ["all where the clinic has every request", ["1", "2", "3"], three],
  ["all where it has none", [], three],
])("an earlier address with several services searches %s", (_, asked, expected) => {
  expect(withoutAsked({ ...three, userid: "5" }, asked)).toEqual({ ...expected, userid: "5" });
});
