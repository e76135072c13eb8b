/*
 * Opens the search page at an address, or calls `search` directly, and checks the criteria, the
 * visible controls, the stored values and the page changes that follow. A typical test builds an
 * app object with `searchKiv`, starts it, sets the hash and lets `history.start` route once;
 * `visit` bundles these steps. After that, the test acts through clicks and `KIV` events. The
 * `store` holds what outlasts a page, so a waiting request or a booking to be restored has to be
 * in it before routing.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { SearchObject } from "../../records/search-object.ts";
import { history } from "../../screen/index.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { search } from "./controller.ts";
import { searchKiv } from "./testing.ts";

/**
 * Falls back to an empty object, so a test without a search fails on the missing criterion and not
 * on `undefined`.
 */
const criteria = (KIV: Kiv) => KIV.searchObject?.toJSON() ?? {};

/**
 * Takes the same arguments as `searchKiv`. The hash has to be set before `history.start`, because
 * that call opens the page. Use it only if nothing needs to change between creating the app object
 * and starting it; otherwise a test repeats these steps itself.
 */
function visit(route: string, ...page: Parameters<typeof searchKiv>) {
  const opened = searchKiv(...page);
  opened.KIV.start();
  window.location.hash = route;
  history.start(window.location.pathname);
  history.stop();
  return opened;
}

// Covers the forms of address that the page accepts: an unknown entity falls back to `activity`, a
// query may be encoded or plain, and `forceQuery` adds its criteria to those of `query`. In the
// resource row, `100%25+O'Neil` has to be decoded exactly once, to `100% O'Neil`.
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
])("the address %s", (route, entity, expected) => {
  const { KIV } = visit(route, { areas: {}, resources: {} });
  expect(KIV.SearchApp.entity).toBe(entity);
  // The empty `activityid` is the default that a row can override, so rows without a service also
  // prove that none was set.
  expect(criteria(KIV)).toMatchObject({ activityid: "", ...expected });
  // The resource row passes `foo=1`, which must not become a criterion, because it is not a field
  // of the search.
  expect(criteria(KIV)).not.toHaveProperty("foo");
  expect(document.querySelector("#typology_activity_widget-region")).not.toBeNull();
});

test.each([
  ["resource", { areas: {} }],
  ["area", { resources: {} }],
])("a clinic that does not ask for it cannot be searched by %s", (entity, settings) => {
  // Only the other entity is enabled in `settings`, so the requested one is not available and the
  // page opens with services.
  expect(visit(`search/${entity}`, settings).KIV.SearchApp.entity).toBe("activity");
});

test.each([
  ["#second_search_resource", "search_resource", "search", "resource/"],
  ["#second_search_prescriptions", "prescriptions", "prescriptions", ""],
])("the way to search at %s stays that for the relative, and asks the rest anew", (tab, second, page, before) => {
  // Passed to `searchKiv` so that the click on the tab is recorded instead of opening a page.
  const changePage = vi.fn();
  const query = encodeQuery("activityid=4&areaid=2&userid=6");
  const { KIV } = searchKiv({ resources: {} }, { changePage });
  // Has to be replaced before the page is opened, which is why this test does not use `visit`.
  KIV.config.getSecondSearchPage = () => second;
  KIV.start();
  window.location.hash = `search/activity/query/${query}`;
  history.start(window.location.pathname);
  history.stop();
  document.querySelector<HTMLElement>(tab)?.click();
  // Of `activityid=4&areaid=2&userid=6`, only the relative's `userid=6` remains. The service and
  // the location are dropped.
  expect(changePage).toHaveBeenCalledWith(page, `${before}query/${encodeQuery("userid=6")}`);
});

// Both ways of leaving have to be covered: `startSubApp` for a change within the app, and the
// browser's `pagehide` event for a change of the whole document.
test.each<[string, (KIV: Kiv) => void]>([
  ["another page is opened", (KIV) => KIV.startSubApp()],
  ["another address is opened", () => window.dispatchEvent(new Event("pagehide"))],
])("what a search has hidden is there again when %s", (_, leave) => {
  const { KIV, store } = visit("search", { areas: {} });
  KIV.forceSearchEntitiesVisibility("areas", 0);
  leave(KIV);
  expect(store.has("areasForcedVisibility")).toBe(false);
});

// `preselectionQuery` fills `preselectionObject` and not the search itself, whose `areaid` is
// still an empty list.
test("criteria to preselect wait for their widgets", () => {
  const { KIV } = visit(`search/area/preselectionQuery/${encodeQuery("areaid=2&foo=1")}`);
  expect(KIV.preselectionObject?.get("areaid")).toBe("2");
  expect(KIV.searchObject?.get("areaid")).toEqual([]);
});

// The stored insurance is 4. It is used only if neither the route nor the page's address says
// anything about the insurance. An empty `insuranceid=` counts as an answer, and another `userid`
// rules it out, because the stored insurance belongs to the logged-in user.
test.each([
  ["nothing", "&", {}, "4"],
  ["another insurance in the route", "insuranceid=9", {}, "9"],
  ["an insurance that the patient took back", "insuranceid=", {}, ""],
  ["an insurance of the page's address", "&", { insuranceid: "7" }, "7"],
  ["another patient", "userid=6", {}, ""],
])("the last booked insurance beside %s", (_what, query, querystring, expected) => {
  const { KIV } = searchKiv(
    { insurances: {}, preSelectLastBookedInsurance: 1 },
    { isLoggedIn: () => true, getLoggedUserDataField: () => 4, querystring },
  );
  KIV.searchObject = new SearchObject();
  search(KIV, query);
  // An unset criterion can be an empty list. `String` turns that into an empty text and makes the
  // number 4 comparable with "4".
  expect(String(KIV.searchObject.get("insuranceid"))).toBe(expected);
});

// A day alone is not a selection. A service counts, unless the page's address sets it too, because
// starting over could not remove it.
test.each([
  ["nothing", "start_date=04/02/2026", {}, false],
  ["an answer", "activityid=4", {}, true],
  ["what the page's address fixes", "activityid=4", { activityid: "4" }, false],
])(
  "a search that opens with %s offers to start over only where that changes something",
  (_, query, querystring, is) => {
    visit(`search/activity/query/${encodeQuery(query)}`, {}, { querystring });
    expect(shown("#change_search_link")).toBe(is);
  },
);

// The route asks for service 1 and location 2, but the prescription's service 8 and the location 3
// of the page's address win.
test("a search starts with what the address forces and the place to search near by", () => {
  const { KIV, store } = searchKiv({}, { querystring: { areaid: "3" } });
  store.set({
    anchorPage: "search",
    searchByPrescription: { user_idnumber: "", prescription_code: "", activityid: "8" },
  });
  // `search` takes over the prescription's service only if the search starts with services.
  KIV.SearchApp.entity = "activity";
  KIV.searchObject = new SearchObject();
  search(KIV, "activityid=1&areaid=2&localization=Via+Roma+1");
  expect(criteria(KIV)).toMatchObject({ activityid: "8", areaid: "3", localization: "Via Roma 1" });
  expect(store.has("anchorPage")).toBe(false);
});

const severalAtOnce = { kivAllowMultipleReservations: 1 };
/**
 * An element counts as shown if it exists and neither it nor one of its ancestors has the class
 * `qv-hide`.
 */
const shown = (selector: string) =>
  Boolean(document.querySelector(selector)) && !document.querySelector(`.qv-hide ${selector}, ${selector}.qv-hide`);

test("up to five appointments are put together and handed over", () => {
  const changePage = vi.fn();
  const { KIV, store } = visit("search", severalAtOnce, { changePage });
  // Imitates one completed selection: sets the criteria, adds the appointment with the button and
  // reports the button's visibility again. The title contains markup on purpose, to show that the
  // list inserts it as text.
  const add = (activityid: string) => {
    KIV.searchObject?.set({ activityid, activityTitle: `<b>${activityid}</b>`, areaid: "2" });
    KIV.trigger("search:button:visibility", false);
    document.querySelector<HTMLElement>("#newSearch")?.click();
    KIV.trigger("search:button:visibility", true);
  };
  add("1");
  // Adding an appointment clears the service but keeps the location for the next one.
  expect(criteria(KIV)).toMatchObject({ activityid: "", areaid: "2" });
  // If the title were inserted as HTML, `textContent` would contain only `1`, without the tags.
  expect(document.querySelector("#multiple_search_region")?.textContent).toContain("<b>1</b>");
  expect([shown("#search_availabilities_button"), shown("#newSearch")]).toEqual([true, false]);
  // Applies to a single call, so the following event sees a next selection that has begun and
  // hides the search button. Later events use the real method again.
  vi.spyOn(KIV.searchRun, "hasBegunNext").mockReturnValueOnce(true);
  KIV.trigger("search:button:visibility", true);
  expect(shown("#search_availabilities_button")).toBe(false);
  expect(shown("#insurance_widget-region")).toBe(false);
  add("2");
  expect([shown("#search_availabilities_button"), shown("#enableNewSearch")]).toEqual([true, true]);
  document.querySelector<HTMLElement>("#enableNewSearch")?.click();
  expect([shown("#search_availabilities_button"), shown("#typology_activity_widget-region")]).toEqual([true, true]);
  add("3");
  add("4");

  KIV.searchObject?.set({ activityid: "5" });
  KIV.trigger("search:goToAvailabilities", KIV.searchObject);
  expect(store.get("searchObjects")).toHaveLength(4);
  add("5");
  // `areaid%3D2` is the encoded `areaid=2`, so the location of the appointments is part of the new
  // route.
  expect(changePage).toHaveBeenCalledWith("availabilities", expect.stringMatching(/^query\/.*areaid%3D2/));
  KIV.trigger("search:button:visibility", true);
  expect([shown("#search_availabilities_button"), shown("#newSearch")]).toEqual([true, false]);

  // The booking is full with five appointments, so a sixth is ignored and the length stays at 5.
  const sixth = new SearchObject({ activityid: "6" });
  KIV.trigger("search:multiple:add", sixth);
  expect(KIV.searchObjects).toHaveLength(5);
  document.querySelector<HTMLElement>(".removeSearch")?.click();
  expect(KIV.searchObjects?.pluck("activityid")).toEqual(["2", "3", "4", "5"]);
});

test("what has been put together is part of the visit, also while its search stands open", () => {
  const { KIV, store } = visit("search", severalAtOnce);
  KIV.trigger("search:multiple:add", new SearchObject({ activityid: "1", areaid: "2" }));
  expect(store.get("searchObjects")).toMatchObject([{ activityid: "1" }]);
  KIV.startSubApp();
  expect(store.get("searchObjects")).toMatchObject([{ activityid: "1" }]);
});

// The stored appointment has location 2 and insurance 7. A route with location 2 continues the
// booking, and a different insurance replaces the stored one. Service 301 without a location does
// not match, and an empty query is a new search, so both discard the list.
test.each([
  ["the way back from the free times", "search/activity/query/areaid%3D2%26insuranceid%3D7", ["7"]],
  ["the same for a relative", "search/activity/query/areaid%3D2%26insuranceid%3D7%26userid%3D6", ["7"]],
  ["the same with another insurance", "search/activity/query/areaid%3D2%26insuranceid%3D8", ["8"]],
  ["a link to another service", "search/activity/query/activityid%3D301", []],
  ["a new search", "search", []],
])("%s and what was put together before", (_, route, insurances) => {
  const opened = searchKiv(severalAtOnce);
  opened.store.set("searchObjects", [{ activityid: "1", areaid: "2", insuranceid: "7" }]);
  opened.KIV.start();
  window.location.hash = route;
  history.start(window.location.pathname);
  history.stop();
  expect(opened.KIV.searchObjects?.pluck("insuranceid")).toEqual(insurances);
  expect(opened.store.has("searchObjects")).toBe(insurances.length > 0);
});

test("a single search takes nothing along from an earlier booking", () => {
  const changePage = vi.fn();
  const { KIV, store } = visit("search", severalAtOnce, { changePage });
  // Stored only after the page has opened. Otherwise opening the page would already discard the
  // list, and the test would not show that the search itself does so.
  store.set("searchObjects", [{}, {}]);
  KIV.trigger("search:goToAvailabilities", KIV.searchObject);
  expect(store.has("searchObjects")).toBe(false);
  expect(changePage.mock.calls[0]?.[0]).toBe("availabilities");
});

const MINUTE = 60;
/**
 * In seconds, like `MINUTE`, whereas `Date.now()` returns milliseconds.
 */
const now = () => Date.now() / 1000;

// Three reasons not to send a request automatically: it is too old, its time is not known, or the
// device is a kiosk. The stored values are functions, so the time is taken when the test runs and
// not when the table is built.
test.each([
  ["40 minutes ago", () => ({ requestAskedAt: now() - 40 * MINUTE }), undefined],
  ["by a visitor who has left the sign-in", () => ({}), undefined],
  ["at a kiosk", () => ({ requestAskedAt: now() }), "7"],
])("a request that was made %s is shown to whoever signs in, and not sent", (_, stored, kiosk) => {
  const [ajaxRest, changePage] = [vi.fn(), vi.fn()];
  const members = { ajaxRest, changePage, isLoggedIn: () => true, isKioskKiv: () => kiosk };
  const { KIV, store } = searchKiv({}, members);
  store.set({ deferredObject: { activityid: "12" }, ...stored() });
  KIV.start();
  window.location.hash = "search/activity/thanks/auto";
  history.start(window.location.pathname);
  history.stop();
  expect(changePage.mock.calls).toEqual([["search", "activity/thanks", { replace: true }]]);
  // The request stays stored, because the user still has to confirm it on the page that is shown.
  expect([ajaxRest.mock.calls.length, store.has("deferredObject")]).toEqual([0, true]);
});

test.each([
  ["OK", { result: "OK" }, "success", false],
  ["refused", { result: "ERROR", msg: "Too late" }, "danger", true],
])("a waiting request to be called back, %s, is sent once", async (_outcome, answer, type, isKept) => {
  const [ajaxRest, changePage] = [vi.fn(async () => answer), vi.fn()];
  const route = "search/activity/thanks/auto";
  const { KIV, store } = searchKiv({}, { ajaxRest, changePage, getLoggedUserId: () => 1, isLoggedIn: () => true });
  store.passOn("1");
  store.set({ deferredObject: { activityid: "12" }, requestAskedAt: now() });
  KIV.start();
  // Waits for `changePage`, because the answer to the request arrives asynchronously, after
  // routing has finished.
  const reload = async () => {
    window.location.hash = route;
    history.start(window.location.pathname);
    history.stop();
    await vi.waitFor(() => expect(changePage).toHaveBeenCalled());
  };
  await reload();
  expect(changePage.mock.calls[0]?.[2]).toMatchObject({ alert: { type } });
  // Success removes the stored request, while a refusal keeps it.
  expect(store.has("deferredObject")).toBe(isKept);
  expect(ajaxRest).toHaveBeenCalledTimes(1);
});

test("without a waiting request nothing is sent", () => {
  const [ajaxRest, changePage] = [vi.fn(), vi.fn()];
  visit("search/activity/thanks/auto", {}, { ajaxRest, changePage });
  expect(ajaxRest).not.toHaveBeenCalled();
  expect(changePage.mock.calls[0]?.[0]).toBe("search");
});
