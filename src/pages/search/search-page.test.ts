/*
 * Opens the search page by its routes and checks the shared state, the visible elements, the store
 * and the calls to other pages. Most tests go through openRoute, which starts the page, sets the
 * hash and runs the router just long enough to handle it. Afterwards they act on the page by
 * clicks and events and read the result from KIV or the document. Where the store or the
 * configuration has to be prepared first, a test takes these steps itself, in the same order.
 * Calls to the server and page changes are mocked where a test has to observe them.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { appRouter } from "../../framework/index.ts";
import { SearchObject } from "../../records/search-object.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { search } from "./start-search.ts";
import { createSearchKiv } from "./testing.ts";

/**
 * Gives an empty object while there is no search object, so that a failing test shows the missing
 * criteria instead of throwing.
 */
const getCriteria = (KIV: Kiv) => KIV.searchObject?.toJSON() ?? {};

/**
 * Takes the arguments of createSearchKiv after the route: the clinic's settings, then the members
 * to replace. The hash is set before the router starts, because the router stops again at once and
 * would miss a later change. All tests share this one router, so it must not keep running.
 */
function openRoute(route: string, ...page: Parameters<typeof createSearchKiv>) {
  const openedPage = createSearchKiv(...page);
  openedPage.KIV.start();
  window.location.hash = route;
  appRouter.start(window.location.pathname);
  appRouter.stop();
  return openedPage;
}

// An unknown entity falls back to the service, and a query works with or without an entity before
// it, encoded or not. In the row with the doctor, "%25" is read as "%" and "+" as a space, which
// gives "100% O'Neil". The criteria of forceQuery are added to those of query.
test.each([
  ["search", "activity", {}],
  ["search/area", "area", {}],
  ["search/mistyped", "activity", {}],
  [
    `search/resource/query/${encodeQuery("resourceid=3&resourceName=100%25+O'Neil&foo=1")}`,
    "resource",
    { resourceName: "100% O'Neil" },
  ],
  ["search/mistyped/query/activityid=4", "activity", { activityid: "4" }],
  ["search/query/activityid=4&areaTitle=50%25", "activity", { activityid: "4", areaTitle: "50%" }],
  [`search/query/activityid%3D4/forceQuery/${encodeQuery("areaid=2")}`, "activity", { activityid: "4", areaid: "2" }],
  [`search_area/query/${encodeQuery("areaid=2")}`, "area", { areaid: "2" }],
])("the route %s opens the search by %s with the criteria %j", (route, entity, expected) => {
  const { KIV } = openRoute(route, { areas: {}, resources: {} });
  expect(KIV.SearchApp.entity).toBe(entity);
  // The expected criteria come last and replace the empty activityid, so a route without a service
  // must leave that criterion empty.
  expect(getCriteria(KIV)).toMatchObject({ activityid: "", ...expected });
  expect(getCriteria(KIV)).not.toHaveProperty("foo");
  expect(document.querySelector("#typology_activity_widget-region")).not.toBeNull();
});

// Each row turns on only the other criterion, so the one in the route is off and the search begins
// with the service.
test.each([
  ["resource", { areas: {} }],
  ["area", { resources: {} }],
])("a search cannot start with the criterion %s if the clinic has turned it off", (entity, settings) => {
  expect(openRoute(`search/${entity}`, settings).KIV.SearchApp.entity).toBe("activity");
});

// The columns are the tab's selector, the clinic's second search page, and the page and route
// prefix the tab leads to. A prescription has a page of its own and therefore no entity in its
// route.
test.each([
  ["#second_search_resource", "search_resource", "search", "resource/"],
  ["#second_search_prescriptions", "prescriptions", "prescriptions", ""],
])("the tab %s keeps the patient, but no other criteria", (tabSelector, secondPage, page, routePrefix) => {
  const changePage = vi.fn();
  const query = encodeQuery("activityid=4&areaid=2&userid=6");
  const { KIV } = createSearchKiv({ resources: {} }, { changePage });
  // The tabs read the second page from the configuration, so it is replaced before the page
  // starts. openRoute would leave no moment for this.
  KIV.config.getSecondSearchPage = () => secondPage;
  KIV.start();
  window.location.hash = `search/activity/query/${query}`;
  appRouter.start(window.location.pathname);
  appRouter.stop();
  document.querySelector<HTMLElement>(tabSelector)?.click();
  // Of activityid=4, areaid=2 and userid=6, only userid=6 may be left.
  expect(changePage).toHaveBeenCalledWith(page, `${routePrefix}query/${encodeQuery("userid=6")}`);
});

// Leaving for another URL does not run startSubApp, so the page has to react to the browser's
// pagehide event as well.
test.each<[string, (KIV: Kiv) => void]>([
  ["another page is opened", (KIV) => KIV.startSubApp()],
  ["another URL is opened", () => window.dispatchEvent(new Event("pagehide"))],
])("shows hidden criteria again when %s", (_, leavePage) => {
  const { KIV, store } = openRoute("search", { areas: {} });
  KIV.forceSearchEntitiesVisibility("areas", 0);
  leavePage(KIV);
  expect(store.has("areasForcedVisibility")).toBe(false);
});

// The settings do not turn on places, so no widget takes the value. It has to wait in
// preselectionObject and must not count as a selected criterion yet.
test("keeps preselected criteria until their widgets are created", () => {
  const { KIV } = openRoute(`search/area/preselectionQuery/${encodeQuery("areaid=2&foo=1")}`);
  expect(KIV.preselectionObject?.get("areaid")).toBe("2");
  expect(KIV.searchObject?.get("areaid")).toEqual([]);
});

// The columns are the expected choice, the route's query, the criteria set by the URL and the
// resulting id. "&" is a query without any criteria, whereas "insuranceid=" names the insurance
// and leaves it empty, which must not bring back the last one. With userid=6 the search is for
// somebody else, so the signed-in patient's insurance does not apply.
test.each([
  ["the patient's last insurance", "&", {}, "4"],
  ["the insurance of the route", "insuranceid=9", {}, "9"],
  ["no insurance if the patient has cleared it", "insuranceid=", {}, ""],
  ["the insurance that the URL sets", "&", { insuranceid: "7" }, "7"],
  ["no insurance for another patient", "userid=6", {}, ""],
])("selects %s", (_, query, querystring, expectedInsuranceId) => {
  const { KIV } = createSearchKiv(
    { insurances: {}, preSelectLastBookedInsurance: 1 },
    { isLoggedIn: () => true, getLoggedUserDataField: () => 4, querystring },
  );
  // The page is not started here, so the search object that search fills has to be created by
  // hand.
  KIV.searchObject = new SearchObject();
  search(KIV, query);
  // The patient's data give the number 4 but a query gives text, hence the conversion.
  expect(String(KIV.searchObject.get("insuranceid"))).toBe(expectedInsuranceId);
});

test.each([
  ["is hidden if only a day is selected", "start_date=04/02/2026", {}, false],
  ["is shown if a service is selected", "activityid=4", {}, true],
  ["is hidden if the URL sets the selected service", "activityid=4", { activityid: "4" }, false],
])("the link that clears the search %s", (_, query, querystring, isLinkShown) => {
  openRoute(`search/activity/query/${encodeQuery(query)}`, {}, { querystring });
  // isVisible is declared further down. That works because the tests run only after the whole
  // module has been evaluated.
  expect(isVisible("#change_search_link")).toBe(isLinkShown);
});

// Each source wins once: the prescription's service 8 replaces the route's 1, and the URL's place
// 3 replaces the route's 2. The street address is only in the route and is kept.
test("combines the service of a prescription, the criteria of the URL and the street address of the route", () => {
  const { KIV, store } = createSearchKiv({}, { querystring: { areaid: "3" } });
  store.set({
    anchorPage: "search",
    searchByPrescription: { user_idnumber: "", prescription_code: "", activityid: "8" },
  });
  KIV.SearchApp.entity = "activity";
  KIV.searchObject = new SearchObject();
  search(KIV, "activityid=1&areaid=2&localization=Via+Roma+1");
  expect(getCriteria(KIV)).toMatchObject({ activityid: "8", areaid: "3", localization: "Via Roma 1" });
  expect(store.has("anchorPage")).toBe(false);
});

const multipleSettings = { kivAllowMultipleReservations: 1 };
/**
 * An element is visible if it exists and neither it nor an element around it has the class
 * qv-hide. The selector is inserted into a list of selectors, so it must not contain a comma
 * itself.
 */
const isVisible = (selector: string) =>
  Boolean(document.querySelector(selector)) && !document.querySelector(`.qv-hide ${selector}, ${selector}.qv-hide`);

// Goes through one long visit, in which each step builds on the appointments added before.
// changePage is mocked, so the search stays open even after the slot list has been requested.
test("adds up to five appointments and opens their slot list", () => {
  const changePage = vi.fn();
  const { KIV, store } = openRoute("search", multipleSettings, { changePage });
  const addAppointment = (activityid: string) => {
    // The title contains markup on purpose: the list of added appointments has to show it as plain
    // text.
    KIV.searchObject?.set({ activityid, activityTitle: `<b>${activityid}</b>`, areaid: "2" });
    KIV.trigger("search:button:visibility", false);
    document.querySelector<HTMLElement>("#newSearch")?.click();
    KIV.trigger("search:button:visibility", true);
  };
  addAppointment("1");
  // The next appointment starts without a service but keeps the place, since the search restarts
  // with the criteria that the added appointments have in common.
  expect(getCriteria(KIV)).toMatchObject({ activityid: "", areaid: "2" });
  expect(document.querySelector("#multiple_search_region")?.textContent).toContain("<b>1</b>");
  expect([isVisible("#search_availabilities_button"), isVisible("#newSearch")]).toEqual([true, false]);
  // The mocked answer holds for one call only, so the steps after it see the real state again.
  vi.spyOn(KIV.widgetUpdater, "isSelectingNextAppointment").mockReturnValueOnce(true);
  KIV.trigger("search:button:visibility", true);
  expect(isVisible("#search_availabilities_button")).toBe(false);
  expect(isVisible("#insurance_widget-region")).toBe(false);
  addAppointment("2");
  expect([isVisible("#search_availabilities_button"), isVisible("#enableNewSearch")]).toEqual([true, true]);
  document.querySelector<HTMLElement>("#enableNewSearch")?.click();
  expect([isVisible("#search_availabilities_button"), isVisible("#typology_activity_widget-region")]).toEqual([
    true,
    true,
  ]);
  addAppointment("3");
  addAppointment("4");

  // A fifth service is selected but not added. Opening the slot list must leave it out, so the
  // store still has four appointments.
  KIV.searchObject?.set({ activityid: "5" });
  KIV.trigger("search:goToAvailabilities", KIV.searchObject);
  expect(store.get("searchObjects")).toHaveLength(4);
  addAppointment("5");
  // This matches the call made with four appointments. The query is encoded, so areaid=2 appears
  // as areaid%3D2.
  expect(changePage).toHaveBeenCalledWith("availabilities", expect.stringMatching(/^query\/.*areaid%3D2/));
  KIV.trigger("search:button:visibility", true);
  // Five is the limit: the slot list can still be opened, but the button for another appointment
  // stays hidden.
  expect([isVisible("#search_availabilities_button"), isVisible("#newSearch")]).toEqual([true, false]);

  const sixthSearch = new SearchObject({ activityid: "6" });
  // The event gets past the hidden button, so this checks the limit in the handler itself, which
  // returns before it adds anything.
  KIV.trigger("search:multiple:add", sixthSearch);
  expect(KIV.searchObjects).toHaveLength(5);
  // The first remove button belongs to the appointment added first, so service 1 goes and the
  // others keep their order.
  document.querySelector<HTMLElement>(".removeSearch")?.click();
  expect(KIV.searchObjects?.pluck("activityid")).toEqual(["2", "3", "4", "5"]);
});

// The list in KIV belongs to the search page, so only the copy in the store can bring the
// appointments back later.
test("saves an added appointment in the booking draft at once, and keeps it after leaving the search", () => {
  const { KIV, store } = openRoute("search", multipleSettings);
  KIV.trigger("search:multiple:add", new SearchObject({ activityid: "1", areaid: "2" }));
  expect(store.get("searchObjects")).toMatchObject([{ activityid: "1" }]);
  KIV.startSubApp();
  expect(store.get("searchObjects")).toMatchObject([{ activityid: "1" }]);
});

// The saved appointment has service 1, place 2 and insurance 7. A route without a service that
// repeats the common criteria counts as going back; a different insurance in it is carried over to
// the appointments. A route with a service, or one without any criteria, begins a new search and
// empties both the list and the store.
test.each([
  [
    "going back from the slot list restores the added appointments",
    "search/activity/query/areaid%3D2%26insuranceid%3D7",
    ["7"],
  ],
  [
    "going back from the slot list for a relative restores the added appointments",
    "search/activity/query/areaid%3D2%26insuranceid%3D7%26userid%3D6",
    ["7"],
  ],
  [
    "going back from the slot list with another insurance restores the added appointments with that insurance",
    "search/activity/query/areaid%3D2%26insuranceid%3D8",
    ["8"],
  ],
  [
    "a link to another service removes the appointments that were added to the search",
    "search/activity/query/activityid%3D301",
    [],
  ],
  ["a new search removes the appointments that were added to the previous one", "search", []],
])("%s", (_, route, insurances) => {
  const openedPage = createSearchKiv(multipleSettings);
  openedPage.store.set("searchObjects", [{ activityid: "1", areaid: "2", insuranceid: "7" }]);
  openedPage.KIV.start();
  window.location.hash = route;
  appRouter.start(window.location.pathname);
  appRouter.stop();
  expect(openedPage.KIV.searchObjects?.pluck("insuranceid")).toEqual(insurances);
  expect(openedPage.store.has("searchObjects")).toBe(insurances.length > 0);
});

test("a search for one appointment removes the appointments that were added to the previous search", () => {
  const changePage = vi.fn();
  const { KIV, store } = openRoute("search", multipleSettings, { changePage });
  // The appointments are written to the store only, so the list in KIV stays empty. The handler
  // then takes the path for an ordinary search and has to clear the old draft before it changes
  // the page.
  store.set("searchObjects", [{}, {}]);
  KIV.trigger("search:goToAvailabilities", KIV.searchObject);
  expect(store.has("searchObjects")).toBe(false);
  expect(changePage.mock.calls[0]?.[0]).toBe("availabilities");
});

const MINUTE_S = 60;
/**
 * In seconds, like the saved deferredRequestedAt.
 */
const getTimestamp = () => Date.now() / 1000;

// The saved fields are created by functions, so that the time is taken when the test runs and not
// when the table is built. The kiosk's request is new, which shows that the kiosk alone is enough
// to hold it back.
test.each([
  ["40 minutes ago", () => ({ deferredRequestedAt: getTimestamp() - 40 * MINUTE_S }), undefined],
  ["by a visitor who has left the sign-in", () => ({}), undefined],
  ["at a kiosk", () => ({ deferredRequestedAt: getTimestamp() }), "7"],
])("a deferred request that was made %s is shown after the sign-in, but not sent", (_, createSavedFields, kioskId) => {
  const [ajaxRest, changePage] = [vi.fn(), vi.fn()];
  const members = { ajaxRest, changePage, isLoggedIn: () => true, isKioskKiv: () => kioskId };
  const { KIV, store } = createSearchKiv({}, members);
  store.set({ deferredObject: { activityid: "12" }, ...createSavedFields() });
  KIV.start();
  window.location.hash = "search/activity/thanks/auto";
  appRouter.start(window.location.pathname);
  appRouter.stop();
  // Exactly one page change is expected. It replaces the address with one without "auto", and the
  // request stays in the store.
  expect(changePage.mock.calls).toEqual([["search", "activity/thanks", { replace: true }]]);
  expect([ajaxRest.mock.calls.length, store.has("deferredObject")]).toEqual([0, true]);
});

test.each([
  ["and deletes it if the clinic accepts it", { result: "OK" }, "success", false],
  ["and keeps it if the clinic refuses it", { result: "ERROR", msg: "Too late" }, "danger", true],
])("sends a saved deferred request %s", async (_, response, type, isKept) => {
  const [ajaxRest, changePage] = [vi.fn(async () => response), vi.fn()];
  const route = "search/activity/thanks/auto";
  const { KIV, store } = createSearchKiv(
    {},
    { ajaxRest, changePage, getLoggedUserId: () => 1, isLoggedIn: () => true },
  );
  // The owner is the id that getLoggedUserId returns, as text. It is switched before saving, so
  // that the request is stored for the patient who is signed in.
  store.switchOwner("1");
  store.set({ deferredObject: { activityid: "12" }, deferredRequestedAt: getTimestamp() });
  KIV.start();
  const openRequestRoute = async () => {
    window.location.hash = route;
    appRouter.start(window.location.pathname);
    appRouter.stop();
    // The answer arrives after the router has stopped, so the test waits for the page change that
    // follows it.
    await vi.waitFor(() => expect(changePage).toHaveBeenCalled());
  };
  await openRequestRoute();
  expect(changePage.mock.calls[0]?.[2]).toMatchObject({ alert: { type } });
  expect(store.has("deferredObject")).toBe(isKept);
  expect(ajaxRest).toHaveBeenCalledTimes(1);
});

// Even with nothing to send, the page must change to the search, so that the visitor does not stay
// on the "auto" address.
test("sends nothing without a saved deferred request", () => {
  const [ajaxRest, changePage] = [vi.fn(), vi.fn()];
  openRoute("search/activity/thanks/auto", {}, { ajaxRest, changePage });
  expect(ajaxRest).not.toHaveBeenCalled();
  expect(changePage.mock.calls[0]?.[0]).toBe("search");
});
