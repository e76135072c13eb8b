/*
 * Plays whole sessions of the search page against a fake catalogue and checks that the lists, the
 * selected criteria, the address and the blocked state agree. A test opens a page with openSearch,
 * which leaves the first list requests unanswered, and then decides when each answer arrives: all
 * at once with respondToAll, or one by one with takeRequest. Selections go through the page's
 * commands, as a user's would, and usually cause new requests that have to be answered before the
 * next check. The expected ids follow from the table of offers, so a change to a row there changes
 * the results of many tests.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import { updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { encodePlatformQuery } from "../../../utilities/query.ts";
import type { StartEntity } from "../page-state.ts";
import { search } from "../start-search.ts";
import { createFakeCatalogue, createSearchKiv, type Offer, waitForPromises } from "../testing.ts";
import { initWidgetFlow, resetWidgetsFlow } from "../widget-flow.ts";
import type { EntityBase } from "./entity-base.ts";

/**
 * A default of 0 leaves a criterion optional. The tests with a compulsory insurance use 1 instead,
 * which holds back the list of services until an insurance is selected.
 */
const optionalSetting = { default: 0 };
const everyCriterion = { insurances: optionalSetting, areas: optionalSetting, resources: optionalSetting };

/**
 * Each row is one bookable combination of insurance, service, location and doctor, in that order.
 * The rows are chosen for what they leave open: a3 exists only in south but with r2 and r3, so
 * selecting it settles the location and leaves the doctor open, while a1 exists in both locations.
 */
const defaultOffers: Offer[] = [
  ["i1", "a1", "north", "r1"],
  ["i1", "a1", "south", "r2"],
  ["i1", "a2", "south", "r1"],
  ["i2", "a1", "north", "r1"],
  ["i2", "a3", "south", "r2"],
  ["i2", "a3", "south", "r3"],
];

/**
 * The literal types matter here: the keys become the allowed widget names, and the values are the
 * id fields that are read from both the lists and the search.
 */
const FIELDS_BY_WIDGET = {
  Insurance: "insuranceid",
  TypologyActivity: "activityid",
  Area: "areaid",
  Resource: "resourceid",
} as const;
type EntityWidgetName = keyof typeof FIELDS_BY_WIDGET;

const getWidget = (KIV: Kiv, name: EntityWidgetName) => KIV.widgets[name] as EntityBase;
const getListedIds = (KIV: Kiv, name: EntityWidgetName) =>
  getWidget(KIV, name).collection.pluck(FIELDS_BY_WIDGET[name]);
/**
 * Reads the criteria from the search object and not from the widgets, so a test can compare the
 * two. Missing values become an empty text and numbers become texts, so all four fields are
 * present even when no search is open.
 */
const getSelectedIds = (KIV: Kiv) =>
  Object.fromEntries(
    Object.values(FIELDS_BY_WIDGET).map((field) => [field, String(KIV.searchObject?.get(field) ?? "")]),
  );

/**
 * Fails at once if the item is not in the current list, so that a wrong setup shows up here and
 * not in a later check. It does not answer the requests that the selection causes, and it stays
 * pending as long as a beforeUserSelect check has no result.
 */
const selectItem = async (KIV: Kiv, name: EntityWidgetName, id: string) => {
  const item = getWidget(KIV, name).collection.get(id);
  if (!item) throw new Error(`${name} does not offer ${id}`);
  await KIV.execute("KIV:widget:select", name, item);
  await waitForPromises();
};

/**
 * Passes the criteria in twice, to the widget flow and, encoded like the query of a URL, to the
 * search. Values that a link brings go into members.querystring instead. The entity must be set
 * before the search starts, because the address is built from it. The returned page still has its
 * first requests open, and some tests check exactly these.
 */
function openSearch(
  settings: Record<string, unknown> = everyCriterion,
  {
    entity = "activity" as StartEntity,
    criteria = {},
    members = {},
    offers = defaultOffers,
    addedServiceIds = [] as string[],
  } = {},
) {
  const page = createSearchKiv(settings, members);
  const catalogue = createFakeCatalogue(offers);
  const { KIV } = page;
  KIV.SearchApp.entity = entity;
  updateBookingDraft(KIV, { appointmentCriteria: addedServiceIds.map((activityid) => ({ activityid })) });
  initWidgetFlow(KIV, entity, catalogue.widgetClasses, { areaid: "", ...criteria });
  search(KIV, encodePlatformQuery(criteria));
  return { ...page, ...catalogue };
}

// Several tests switch to fake timers, and some of them end without switching back or could fail
// before they do. Without this reset, the next test would inherit a clock that stands still.
beforeEach(() => {
  vi.useRealTimers();
});

test("each selection filters the later lists, and the only item is selected automatically", async () => {
  const { KIV, respondToAll, route } = openSearch();
  await respondToAll();
  expect(getListedIds(KIV, "TypologyActivity")).toEqual(["a1", "a2", "a3"]);
  expect(getListedIds(KIV, "Area")).toEqual([]);

  await selectItem(KIV, "TypologyActivity", "a3");
  await respondToAll();
  // a3 is offered in south only, so the location is filled in without a click. The doctor stays
  // empty because r2 and r3 are both possible, and the insurance stays empty although i2 is the
  // only one that offers a3.
  expect(getSelectedIds(KIV)).toEqual({ insuranceid: "", activityid: "a3", areaid: "south", resourceid: "" });
  expect(getListedIds(KIV, "Resource")).toEqual(["r2", "r3"]);
  expect(route()).toContain("search/activity/query/");
  expect(route()).toContain("activityid=a3&activityTitle=a3&areaid=south");
  expect(document.querySelector("#area_widget-region .one_solution")?.textContent).toBe("south");
});

test("clears an automatically selected doctor together with the location", async () => {
  const { KIV, respondToAll } = openSearch();
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  await respondToAll();
  await selectItem(KIV, "Area", "north");
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ areaid: "north", resourceid: "r1" });
  // The app has selected the doctor, so that selection does not filter the locations.
  expect(getListedIds(KIV, "Area")).toEqual(["north", "south"]);
  // In north, a1 is offered by r1 only, which is why the doctor was selected too. If r1 stayed
  // after the location is cleared, it would fit a1 in north only and could bring the same location
  // back.
  await KIV.execute("KIV:widget:deselect", "Area");
  await waitForPromises();
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ areaid: "", resourceid: "" });
});

test.each<[string, Record<string, string>, string]>([
  [
    "is removed if an earlier search has saved it with a location",
    { activityid: "a1", areaid: "north", province: "Verona" },
    "",
  ],
  ["is kept if it comes from a link, even after a selection and a reload", { province: "Verona" }, "Verona"],
])("a province without a widget %s", async (_, criteria, province) => {
  const { KIV, widgetClasses, respondToAll, requests, route } = openSearch(everyCriterion, { criteria });
  // Looks at the requests that are still unanswered. It is also true for an empty list, so it
  // proves something only when called before respondToAll, as both calls here are.
  const isFilteredByProvince = () => requests.every(({ query }) => (query.province ?? "") === province);
  expect(isFilteredByProvince()).toBe(true);
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a2");
  await respondToAll();
  expect(getSelectedIds(KIV).areaid).toBe("south");

  // Imitates a reload: the flow starts again without criteria, and the search gets nothing but the
  // query part that the address kept.
  initWidgetFlow(KIV, "activity", widgetClasses);
  search(KIV, route().replace(/.*query\//, ""));
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  expect([isFilteredByProvince(), KIV.searchObject?.get("province")]).toEqual([true, province]);
  await respondToAll();
  // The user has not selected a location.
  expect(getSelectedIds(KIV).areaid).toBe(criteria.areaid ?? "");
});

test("shows the selected item while its list is reloading", async () => {
  // Builds all four pairs of two locations and two doctors for the single service a1. The service
  // is therefore selected automatically, while both locations and both doctors stay open, and r2
  // remains possible after south is selected.
  const offers: Offer[] = ["north", "south"].flatMap((place) =>
    ["r1", "r2"].map((doctor): Offer => ["i1", "a1", place, doctor]),
  );
  const { KIV, respondToAll, requests } = openSearch(
    { areas: optionalSetting, resources: optionalSetting },
    { offers },
  );
  await respondToAll();
  await selectItem(KIV, "Resource", "r2");
  await respondToAll();
  await selectItem(KIV, "Area", "south");
  expect(requests.map(({ field }) => field)).toContain("resourceid");
  // The request for the doctors is still open here, so the text must come from the old view, which
  // stays in the region marked as retired.
  const shownText = document.querySelector("#resource_widget-region .qv-criterion--retired .js-list")?.textContent;
  expect(shownText).toContain("r2");
  await respondToAll();
});

test("the doctor of a link filters the services until the user clears the doctor", async () => {
  const { KIV, respondToAll } = openSearch(everyCriterion, { criteria: { resourceid: "r2" } });
  await respondToAll();
  // r2 offers a1 and a3 in the table, but a2 belongs to r1 alone. The service a2 is thus the sign
  // of whether the doctor still filters the list.
  expect(getListedIds(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
  await selectItem(KIV, "TypologyActivity", "a1");
  await respondToAll();
  expect(getSelectedIds(KIV).resourceid).toBe("r2");
  await KIV.execute("KIV:widget:deselect", "Resource");
  await waitForPromises();
  await respondToAll();
  expect(getListedIds(KIV, "TypologyActivity")).toEqual(["a1", "a2", "a3"]);
  expect(getSelectedIds(KIV)).toMatchObject({ activityid: "a1", resourceid: "" });
});

test("ignores a list that was requested for an earlier selection", async () => {
  const { KIV, respondToAll, takeRequest } = openSearch();
  await respondToAll();
  await selectItem(KIV, "Insurance", "i1");
  const firstRequest = takeRequest("activityid");
  await selectItem(KIV, "Insurance", "i2");
  const secondRequest = takeRequest("activityid");
  // The answers arrive in reverse order. The late one, for i1, contains a1 and a2; if it were
  // used, it would replace the a1 and a3 that belong to the selected i2.
  await secondRequest.respond();
  await firstRequest.respond();
  expect(getListedIds(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ insuranceid: "i2", activityid: "" });
});

test("ignores a list of locations that arrives after the service was cleared", async () => {
  const { KIV, respondToAll, takeRequest } = openSearch();
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a3");
  const areas = takeRequest("areaid");
  await KIV.execute("KIV:widget:deselect", "TypologyActivity");
  // This answer holds south as the only location for a3. If it were still used, south would be
  // selected automatically for a service that is no longer chosen.
  await areas.respond();
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ activityid: "", areaid: "" });
  expect(document.querySelector("#area_widget-region")?.children).toHaveLength(0);
});

test("changes nothing on another page after the user has left the search", async () => {
  const { KIV, respondToAll, takeRequest, routes } = openSearch();
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  const areas = takeRequest("areaid");
  const routeCount = routes.length;
  KIV.mainRegion.reset();
  await areas.respond();
  expect(routes).toHaveLength(routeCount);
  // The second call checks that resetting a flow that has already been reset does no harm.
  resetWidgetsFlow(KIV);
  resetWidgetsFlow(KIV);
  expect(KIV.searchObject).toBeNull();
});

test("does not wait for a failed list, and requests it again after the next selection", async () => {
  // The fake timers must be in place before the page opens, because the delay of the waiting sign
  // begins then. Only the two timeout functions are replaced.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { KIV, takeRequest } = openSearch();
  // Without the layout or the element this returns true, so the first check for false also proves
  // that the sign exists and is hidden.
  const isWaiting = () => !KIV.searchAppLayout?.find(".js-waiting")?.classList.contains("qv-hide");
  expect(isWaiting()).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(isWaiting()).toBe(true);
  vi.useRealTimers();
  await takeRequest("insuranceid").respond();
  await takeRequest("activityid").fail();
  expect(isWaiting()).toBe(false);
  await selectItem(KIV, "Insurance", "i2");
  await takeRequest("activityid").respond();
  expect(getListedIds(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
});

test("requests a failed list again after a click on its button", async () => {
  const { KIV, takeRequest } = openSearch();
  const clearAlert = vi.fn();
  KIV.commands.setHandlers({ "KIV:clearAlert": clearAlert });
  await takeRequest("insuranceid").respond();
  await takeRequest("activityid").fail();
  KIV.widgets.TypologyActivity?.region.el.querySelector("button")?.click();
  expect(clearAlert).toHaveBeenCalledOnce();
  await takeRequest("activityid").respond();
  expect(getListedIds(KIV, "TypologyActivity")).toHaveLength(3);
});

test("blocks the search if a list is refused, but still loads the other widgets", async () => {
  const { KIV, takeRequest } = openSearch();
  const onBlockedChange = vi.fn();
  KIV.on("search:button:visibility", onBlockedChange);
  // This request succeeds, but its content is a refusal. Unlike a failed request, which the page
  // merely stops waiting for, it blocks the search.
  await takeRequest("insuranceid").respond({ result: "ERROR" });
  expect(onBlockedChange).toHaveBeenLastCalledWith(true);
  await takeRequest("activityid").respond();
  expect(getListedIds(KIV, "TypologyActivity")).toHaveLength(3);
});

test("keeps the alert about an insurance without services until another insurance is selected", async () => {
  const criteria = { insuranceid: "i1", activityid: "a1" };
  const { KIV, takeRequest, respondToAll } = openSearch(everyCriterion, { criteria });
  const clearAlert = vi.fn();
  await takeRequest("insuranceid").respond();
  // The handler is set only after the insurances have arrived, so that clearing the alert during
  // the start does not count.
  KIV.commands.setHandlers({ "KIV:search:clearAlert": clearAlert });
  await takeRequest("activityid").respond({ return: { results: [] } } as never);
  await respondToAll();
  expect(getSelectedIds(KIV).activityid).toBe("");
  expect(clearAlert).not.toHaveBeenCalled();
  await selectItem(KIV, "Insurance", "i2");
  expect(clearAlert).toHaveBeenCalled();
});

test("restores the search from the URL, without items that the clinic no longer offers", async () => {
  const criteria = { insuranceid: "i1", activityid: "a1", areaid: "gone", resourceid: "r2" };
  const { KIV, respondToAll } = openSearch(everyCriterion, { criteria: { ...criteria, areaid: "south" } });
  await respondToAll();
  expect(getSelectedIds(KIV)).toEqual({ ...criteria, areaid: "south" });
  expect(getWidget(KIV, "Resource").collection.selected?.id).toBe("r2");

  // a1 is offered in two locations, so none is selected automatically in place of the unknown one.
  // With a service such as a3, the field would be filled again and the check for an empty location
  // would fail.
  const outdatedSearch = openSearch(everyCriterion, { criteria: { activityid: "a1", areaid: "gone" } });
  await outdatedSearch.respondToAll();
  expect(getSelectedIds(outdatedSearch.KIV).areaid).toBe("");
});

test("a link preselects the day and hours, which the patient can change, but forces the location", () => {
  const querystring: Record<string, unknown> = { start_date: "20/02/2099", minTime: "480", areaid: "north" };
  const { KIV } = openSearch(everyCriterion, { members: { querystring }, criteria: { start_date: "01/02/2099" } });
  expect(KIV.searchObject?.getFiltersToSearch()).toMatchObject({ start_date: "20/02/2099", minTime: "480" });
  expect(KIV.searchObject?.preFilters).toEqual({ areaid: "north" });
  // The day and the hour have been taken out of the link's values, so they apply once and the
  // patient can change them. The location remains there and is a fixed filter.
  expect(querystring).toEqual({ areaid: "north" });
});

// Days are written as day, month and year: the first has a day that February lacks, the second has
// 14 as its month, and the third is real but past.
test.each(["31/02/2099", "02/14/2099", "01/02/2020"])(
  "a link or URL with the past or invalid day %s starts today",
  (start_date) => {
    for (const options of [{ criteria: { start_date } }, { members: { querystring: { start_date } } }]) {
      const { KIV } = openSearch(everyCriterion, options);
      expect(KIV.searchObject?.getFiltersToSearch().start_date).toBe("");
    }
  },
);

test.each([
  ["activity", everyCriterion],
  ["area", everyCriterion],
  ["resource", everyCriterion],
  ["activity", { ...everyCriterion, insurances: { default: 1 } }],
  ["resource", { ...everyCriterion, insurances: { default: 1 } }],
] as const)("restores all criteria of the %s search from the URL, with the settings %j", async (entity, settings) => {
  // These four ids form the second row of the offers, so they fit together whichever criterion the
  // search begins with.
  const criteria = { insuranceid: "i1", activityid: "a1", areaid: "south", resourceid: "r2" };
  const { KIV, respondToAll } = openSearch(settings, { entity, criteria });
  await respondToAll();
  expect(getSelectedIds(KIV)).toEqual(criteria);
});

test("waits for the check of free slots, and ignores it after another selection", async () => {
  const resolveChecks: ((hasSlots: boolean) => void)[] = [];
  const { KIV, respondToAll } = openSearch();
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  await respondToAll();
  // Collects one open check for each doctor that the user selects. The next step selects north,
  // where r1 follows automatically; this must not start a check, or the positions 0 and 1 below
  // would belong to other selections.
  getWidget(KIV, "Resource").beforeUserSelect = () => new Promise<boolean>((resolve) => resolveChecks.push(resolve));
  await selectItem(KIV, "Area", "north").then(respondToAll);
  await KIV.execute("KIV:widget:deselect", "Area").then(respondToAll);
  const items = getWidget(KIV, "Resource").collection;
  const [firstDoctor, secondDoctor] = items.models;
  if (!firstDoctor || !secondDoctor) throw new Error("Two doctors are needed");
  const firstSelection = KIV.execute("KIV:widget:select", "Resource", firstDoctor);
  const secondSelection = KIV.execute("KIV:widget:select", "Resource", secondDoctor);
  // The second selection is confirmed first. The check of the first one then also succeeds, but it
  // must not replace the newer doctor.
  resolveChecks[1]?.(true);
  await secondSelection;
  resolveChecks[0]?.(true);
  await firstSelection;
  await respondToAll();
  expect(getSelectedIds(KIV).resourceid).toBe(secondDoctor.id);
});

/** Both doctors work at both locations, so the lists of locations and doctors are loaded again for each other. */
const mutualOffers = ["i1", "i2"].flatMap((insurance) =>
  ["north", "south"].flatMap((place) => ["r1", "r2"].map((doctor): Offer => [insurance, "a1", place, doctor])),
);

// Each case gives what the user does while the locations are loading, the list that must be open
// afterwards, and the locations that are then shown. The typed text "nor" leaves only north, and a
// closed list shows no options.
test.each<[string, () => void, string | undefined, string[]]>([
  ["stays open with the typed text", () => {}, "areaid_select", ["north"]],
  ["stays closed after the user has closed it", () => document.body.click(), undefined, []],
  [
    "does not open after the user has opened another list",
    () => document.querySelector<HTMLElement>("#insuranceid_select")?.click(),
    "insuranceid_select",
    [],
  ],
])("an open list that is loaded again %s", async (_, act, openListId, shownLocations) => {
  const { KIV, respondToAll, takeRequest } = openSearch(everyCriterion, { offers: mutualOffers });
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  await respondToAll();
  document.querySelector<HTMLElement>("#areaid_select")?.click();
  await selectItem(KIV, "Resource", "r2");
  // The user can continue to type meanwhile, but cannot select an old item.
  const searchBox = document.activeElement as HTMLInputElement;
  searchBox.value = "nor";
  // Enter would normally take the matching item. While the list is loading again, it must neither
  // select the old north nor close the list.
  searchBox.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  act();
  await takeRequest("areaid").respond();
  expect(document.querySelector("[aria-expanded=true][aria-haspopup]")?.id).toBe(openListId);
  const focusedListId = document.activeElement?.closest(".qv-select")?.querySelector("[aria-haspopup]")?.id;
  // When no list is open, the focus must still be in the location widget, although its content has
  // been replaced.
  expect(focusedListId).toBe(openListId ?? "areaid_select");
  const items = [...document.querySelectorAll("#area_widget-region [role=option]")];
  expect(items.map((item) => item.textContent)).toEqual(shownLocations);
});

test("a pending selection is kept while another selection reloads its list, but not after a change of the service", async () => {
  const resolveChecks: Partial<Record<EntityWidgetName, (isAllowed: boolean) => void>> = {};
  const { KIV, respondToAll, requests } = openSearch(everyCriterion, { offers: [...mutualOffers, ...defaultOffers] });
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1");
  await respondToAll();
  // Replaces the check of the widget with one that stays open until the test resolves it. The
  // returned promise must not be awaited before that, or the test would hang.
  const startSelection = (name: "Area" | "Resource", id: string) => {
    getWidget(KIV, name).beforeUserSelect = () =>
      new Promise((resolve) => {
        resolveChecks[name] = resolve;
      });
    return selectItem(KIV, name, id);
  };
  const areaSelection = startSelection("Area", "south");
  const doctorSelection = startSelection("Resource", "r2");
  resolveChecks.Area?.(true);
  await areaSelection;
  await respondToAll();
  resolveChecks.Resource?.(true);
  await doctorSelection;
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ areaid: "south", resourceid: "r2" });
  expect(getWidget(KIV, "Resource").collection.selected?.id).toBe("r2");

  // The check for north is still open when the service changes to a3, which is offered in south
  // only. Its later approval must therefore have no effect.
  const outdatedSelection = startSelection("Area", "north");
  await selectItem(KIV, "TypologyActivity", "a3");
  expect(requests.map(({ field }) => field)).toEqual(["areaid"]);
  await respondToAll();
  resolveChecks.Area?.(true);
  await outdatedSelection;
  await respondToAll();
  expect(getSelectedIds(KIV)).toMatchObject({ activityid: "a3", areaid: "south" });
});

test("a list that has waited for a refused selection is loaded again", async () => {
  const { KIV, respondToAll } = openSearch();
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1").then(respondToAll);
  let refuseDoctor = () => {};
  getWidget(KIV, "Resource").beforeUserSelect = () =>
    new Promise((resolve) => {
      refuseDoctor = () => resolve(false);
    });
  const doctorSelection = selectItem(KIV, "Resource", "r2");
  // With a1 in north, only r1 remains, but the list of doctors has to wait because the check for
  // r2 is still open. The refusal must release it, or it would go on listing r2.
  await selectItem(KIV, "Area", "north").then(respondToAll);
  refuseDoctor();
  await doctorSelection;
  await respondToAll();
  expect(getListedIds(KIV, "Resource")).toEqual(["r1"]);
});

test("lists the doctor of a link at once, but no services before a compulsory insurance is selected", async () => {
  const settings = { ...everyCriterion, insurances: { default: 1 } };
  const { KIV, respondToAll } = openSearch(settings, { members: { querystring: { resourceid: "r2" } } });
  await respondToAll();
  expect([getListedIds(KIV, "Resource"), getListedIds(KIV, "TypologyActivity")]).toEqual([["r2"], []]);
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(true);
});

test("loads no other list before a compulsory insurance is selected", async () => {
  const { KIV, respondToAll, requests } = openSearch({ ...everyCriterion, insurances: { default: 1 } });
  await respondToAll();
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(true);
  expect(getListedIds(KIV, "TypologyActivity")).toEqual([]);
  await selectItem(KIV, "Insurance", "i1");
  // The insurance opens the services alone. Locations and doctors are not requested until a
  // service is known.
  expect(requests.map(({ field }) => field)).toEqual(["activityid"]);
  await respondToAll();
  await selectItem(KIV, "TypologyActivity", "a1").then(respondToAll);
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(false);
  // Clearing the compulsory insurance takes the service with it, and the search is blocked again.
  await KIV.execute("KIV:widget:deselect", "Insurance").then(respondToAll);
  expect(getSelectedIds(KIV)).toEqual({ insuranceid: "", activityid: "", areaid: "", resourceid: "" });
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(true);
});

/** Returns a random generator with a seed, so that a failing order can be repeated. */
const createRandomGenerator = (seed: number) => () => {
  // The new seed replaces the old one, so every call continues the same sequence. Seed 1 becomes
  // 1103527590, which gives about 0.514. The result is at least 0 and below 1, which keeps the
  // index in pickRandom within its list.
  seed = (seed * 1103515245 + 12345) % 2147483648;
  return seed / 2147483648;
};

/**
 * The order of these names decides which widget a random number picks, so reordering the fields
 * above changes what a known seed plays.
 */
const widgetNames = Object.keys(FIELDS_BY_WIDGET) as EntityWidgetName[];
const randomRuns = (["activity", "area", "resource"] as const).flatMap((entity) =>
  Array.from({ length: 25 }, (_, index) => ({ entity, seed: index + 1 })),
);

// One test for each seed, so that the name of a failing test shows which order to repeat.
test.each(randomRuns)(
  "the $entity search shows the criteria that it searches with, in any order of responses and selections (seed $seed)",
  async ({ entity, seed }) => {
    // Uses fake timers, so that only the seed decides when time passes.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const random = createRandomGenerator(seed);
    // Returns undefined for an empty list but still uses up one random number.
    const pickRandom = <Value>(values: Value[]) => values[Math.floor(random() * values.length)];
    const { KIV, requests, respondToAll, getOfferedIds } = openSearch(everyCriterion, { entity });
    for (let step = 0; step < 25; step += 1) {
      const request = random() < 0.6 ? pickRandom(requests) : undefined;
      const name = pickRandom(widgetNames) ?? "Area";
      const { region, collection } = getWidget(KIV, name);
      // A list that is being replaced stays visible but is marked as hidden for assistive
      // technology. The user cannot select from it, so the test does not either.
      const isListShown = region.currentView && !region.currentView.el.hasAttribute("aria-hidden");
      const item = isListShown ? pickRandom(collection.models) : undefined;
      if (request) {
        // The request is picked directly from the list and has to be removed by hand, or a later
        // step could answer it a second time.
        requests.splice(requests.indexOf(request), 1);
        await (random() < 0.1 ? request.fail() : request.respond());
      } else if (random() < 0.2) await KIV.execute("KIV:widget:deselect", name);
      else if (item) await KIV.execute("KIV:widget:select", name, item);
      else vi.advanceTimersByTime(1000);
    }
    // Loads the lists again that have failed.
    KIV.widgetUpdater.retryAndUpdateWidgets();
    await respondToAll();
    // Takes the ids from what the widgets have selected, to compare them with the criteria in the
    // search object. A difference would mean that the page searches with something other than it
    // shows.
    const shownIds = Object.fromEntries(
      widgetNames.map((name) => [FIELDS_BY_WIDGET[name], getWidget(KIV, name).collection.selected?.id ?? ""]),
    );
    expect(shownIds).toEqual(getSelectedIds(KIV));
    // The list of the first widget is complete, so that the user can select another item.
    const firstWidgetName = ({ activity: "TypologyActivity", area: "Area", resource: "Resource" } as const)[entity];
    expect(getListedIds(KIV, firstWidgetName)).toEqual(
      getOfferedIds(FIELDS_BY_WIDGET[firstWidgetName], { insuranceid: getSelectedIds(KIV).insuranceid }),
    );
    if (entity === "activity" && shownIds.activityid) {
      // The location is emptied last, after the other criteria are copied, so that the selected
      // location does not limit its own expected list.
      expect(getListedIds(KIV, "Area")).toEqual(getOfferedIds("areaid", { ...getSelectedIds(KIV), areaid: "" }));
    }
  },
);

test.each([
  ["loads no lists before a third one is started", {}, 0],
  ["loads the list of services if the URL contains the service of a third one", { activityid: "a3" }, 1],
])("a search to which two appointments were added %s", async (_, criteria, requestCount) => {
  const { KIV, requests, respondToAll } = openSearch(
    { ...everyCriterion, kivAllowMultipleReservations: 1 },
    { criteria, addedServiceIds: ["a1", "a2"], offers: [["i2", "a3", "south", "r2"]] },
  );
  expect(requests.map(({ field }) => field)).toEqual(requestCount ? ["activityid"] : []);
  await respondToAll();
  expect(getSelectedIds(KIV).activityid).toBe(requestCount ? "a3" : "");
  document.querySelector<HTMLElement>("#enableNewSearch")?.click();
  await respondToAll();
  // a3 is the only service on offer, so the first case also ends with it, once the click has
  // started the third search.
  expect(getSelectedIds(KIV)).toMatchObject({ insuranceid: "", activityid: "a3", areaid: "" });
});
