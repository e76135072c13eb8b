/*
 * Tests the routes and events of the availabilities page with the real router, while the slot list
 * is replaced by a mock. Each test starts the app, prepares the storage or booking draft if
 * needed, and then opens a route or triggers an event. The results are read in three places: the
 * options passed to the slot list, the recorded page changes in `openedPages`, and the router's
 * current fragment. The router is shared by all tests, so it is stopped after each one.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { appRouter } from "../../framework/index.ts";
import { updateBookingDraftCriteria } from "../../scheduling/booking-draft.ts";
import { loadAvailabilitiesSearch } from "../../scheduling/store/index.ts";
import { fakeKivWithSlotList } from "../../scheduling/testing.ts";

/**
 * Vitest moves `vi.mock` above the imports, so the mock function must be created by `vi.hoisted`
 * to exist by then.
 */
const showSlotList = vi.hoisted(() => vi.fn());
vi.mock("./list/show-slot-list.tsx", () => ({ showSlotList }));

beforeEach(() => {
  // The hash outlives a test, and the next one would otherwise start on the last route.
  location.hash = "";
});
afterEach(() => appRouter.stop());

function startApp(querystring: Record<string, string> = {}, settings: Record<string, unknown> = {}, members = {}) {
  const page = fakeKivWithSlotList(settings, {
    querystring,
    // Both route functions use the real router, so a route that the page rewrites without
    // triggering it is visible to its next `getCurrentRoute`.
    getCurrentRoute: () => appRouter.getCurrentFragment(),
    navigate: (route: string, options: { trigger?: boolean }) => appRouter.navigate(route, options),
    mainRegion: { show: () => {} },
    // Never settles, so whatever waits for it stays pending during the test.
    retryLoad: () => new Promise(() => {}),
    ...members,
  });
  page.KIV.start();
  appRouter.start("/");
  // Drops the calls of earlier tests and of the start, so that `getShownOptions` returns undefined
  // until this test opens a list.
  showSlotList.mockClear();
  const openRoute = (route: string) => appRouter.navigate(route, { trigger: true });
  return { ...page, openRoute };
}
const getShownOptions = () => showSlotList.mock.calls.at(-1)?.[1];

// The unknown parameter `foo` is removed from the URL's criteria. In the second case nothing is
// left, so the search opens instead of a list.
it.each([
  ["opens the slots of the service in the URL", { activityid: "12", foo: "1" }, { activityid: "12" }, 0],
  ["opens the search if the URL contains no service", { foo: "1" }, undefined, 1],
])("a route without criteria %s", (_, querystring, expectedCriteria, searchPageCount) => {
  const { openRoute, openedPages } = startApp(querystring);
  openRoute("availabilities");
  expect(getShownOptions()?.querystringObj).toEqual(expectedCriteria);
  expect(openedPages).toHaveLength(searchPageCount);
});

it("reads lists and special characters from the route, and keeps the forced criteria for the next search", () => {
  const { KIV, openRoute } = startApp();
  // The brackets are encoded twice: decoding the segment turns `%255B%255D` into `%5B%5D`, and
  // parsing the query turns that into `[]`. The two `areaid` values therefore become a list.
  openRoute(
    "availabilities/query/activityid%3D7%26areaid%255B%255D%3D1%26areaid%255B%255D%3D2%26areaTitle%3D50{PERCENT}25/forceQuery/tags%5B0%5D%3Da",
  );
  expect(getShownOptions()).toMatchObject({
    querystringObj: { activityid: "7", areaid: ["1", "2"], areaTitle: "50%" },
    isMultiple: false,
  });
  // This event adds the forced criteria saved when the list was opened. The event for several
  // appointments, below, passes none.
  KIV.trigger("availabilities:show", "activityid=9");
  expect(getShownOptions()?.querystringObj).toEqual({ activityid: "9" });
  expect(appRouter.getCurrentFragment()).toMatch(/^availabilities\/query\/activityid.*9\/forceQuery\/tags/);
  KIV.trigger("availabilities:multiple:show", "activityid=8");
  expect(appRouter.getCurrentFragment()).not.toContain("forceQuery");
});

// The service may come from the route or from the URL of the app. A `typologyid` alone is not
// enough, and the text "undefined" counts as no service.
it.each([
  ["typologyid=20", {}, "search"],
  ["activityid=undefined&resourceid=3", {}, "search"],
  ["areaid=1", { typologyid: "20" }, "search"],
  ["areaid=1", { activityid: "7" }, "list"],
  ["activityid=7", { activityid: "" }, "list"],
  ["activity_legacyid=7", {}, "list"],
  ["activity_consumerid=7", {}, "list"],
  ["all_typologyids[]=1&all_typologyids[]=2&all_activityids[]=7&all_activityids[]=8", {}, "list"],
  ["reservationid=1", {}, "list"],
])(
  "shows slots only for a service or a rescheduled appointment: the route %s with the URL parameters %j opens the %s",
  (query, querystring, page) => {
    const { KIV, openRoute, openedPages } = startApp(querystring);
    // Needed for the `reservationid` case: a stored appointment opens the list before the first
    // await, so the test can check it synchronously.
    KIV.localStorage.set("rescheduleReservation", { resid: "1" });
    const criteria = `query/${encodeURIComponent(query)}/forceQuery/tags%5B0%5D%3Da`;
    openRoute(`availabilities/${criteria}`);
    expect(getShownOptions() ? "list" : "search").toBe(page);
    expect(openedPages).toEqual(page === "list" ? [] : [["search", `search/${criteria}`, { replace: true }]]);
  },
);

it("replaces the patient in a route that was saved before another patient was chosen", () => {
  const { KIV, openRoute } = startApp({}, {}, { isLoggedIn: () => true, isAdminLoggedIn: () => true });
  openRoute("availabilities/query/activityid%3D7%26userid%3D5");
  // Choosing patient 6 makes the first route outdated. When it is opened again, the draft's
  // patient wins, and the route is rewritten in place.
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "6" } });
  openRoute("availabilities/query/activityid%3D7");
  openRoute("availabilities/query/activityid%3D7%26userid%3D5");
  expect(getShownOptions()?.querystringObj).toMatchObject({ activityid: "7", userid: "6" });
  expect(decodeURIComponent(appRouter.getCurrentFragment() ?? "")).toBe("availabilities/query/activityid=7&userid=6");
});

// The last insurance is added only for the user, not for a relative. If the previous list used it,
// the route's own criteria are completed, which lack the relative chosen in the draft. That
// explains the first case; in the second the route itself names the relative, and in the third the
// previous insurance "" differs from "2".
it.each([
  ["keeps the last insurance after a relative was chosen in the booking summary", "2", "activityid=7", "2"],
  ["adds no last insurance if the route contains a relative", "2", "activityid=7&userid=6", undefined],
  [
    "adds no last insurance after a relative was chosen, if the previous slot list had no insurance",
    "",
    "activityid=7",
    undefined,
  ],
])("the slot list %s", (_, insuranceid, routeCriteria, expectedInsuranceId) => {
  // Returns "2" for every field, which makes 2 the user's last insurance.
  const getLoggedUserDataField = () => "2";
  const settings = { preSelectLastBookedInsurance: 1, insurances: { visibility: 1 } };
  const { KIV, openRoute } = startApp({}, settings, { getLoggedUserDataField });
  // Puts the previous search into the store, where the page looks up the insurance shown last.
  loadAvailabilitiesSearch(KIV, { activityid: "7", insuranceid }, false);
  updateBookingDraftCriteria(KIV, { type: "follow", criteria: { activityid: "7", insuranceid } });
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid: "6" } });
  openRoute(`availabilities/query/${encodeURIComponent(routeCriteria)}`);
  expect(getShownOptions()?.querystringObj.userid).toBe("6");
  expect(getShownOptions()?.querystringObj.insuranceid).toBe(expectedInsuranceId);
});

it("does not use the forced criteria of an earlier list for the next search", () => {
  const { KIV, openRoute } = startApp();
  openRoute("availabilities/query/activityid%3D7/forceQuery/tags%5B0%5D%3Da");
  // A route without a `forceQuery` part resets the saved forced criteria, so the event below has
  // none to add.
  openRoute("availabilities/query/activityid%3D8");
  KIV.trigger("availabilities:show", "activityid=8&start_date=1");
  expect(appRouter.getCurrentFragment()).not.toContain("forceQuery");
});

it("recognizes several appointments from the route alone", () => {
  const { KIV, openRoute } = startApp({}, { kivAllowMultipleReservations: 1 });
  const app = KIV.AvailabilitiesApp;
  // Both lists need more than one value, so one typology with one activity is a single search.
  expect(app.isMultipleSearch({ all_typologyids: ["1", "2"], all_activityids: ["3", "4"] })).toBe(true);
  expect(app.isMultipleSearch({ all_typologyids: ["1"], all_activityids: ["3"] })).toBe(false);
  // Two stored searches must not make the list multiple, because only the opened route's criteria
  // count.
  KIV.localStorage.set("searchObjects", [{ activityid: "3" }, { activityid: "4" }]);
  KIV.localStorage.set("rescheduleReservation", { resid: "1" });
  openRoute("availabilities/query/reservationid=1");
  expect(getShownOptions()).toMatchObject({ isMultiple: false });
  KIV.trigger("search:multiple:reservationsInserted");
  expect(KIV.localStorage.has("searchObjects")).toBe(false);
});

it("opens the slot that was tapped last, even while the summary of an earlier one is loading", () => {
  const { KIV, openRoute } = startApp();
  openRoute("availabilities/query/activityid%3D7");
  KIV.trigger("availabilities:summary", "a");
  // The current route already ends in `/summary/a`. The handler cuts that part off and replaces
  // the entry, instead of appending a second summary.
  KIV.trigger("availabilities:summary", "b");
  expect(appRouter.getCurrentFragment()).toBe("availabilities/query/activityid%3D7/summary/b");
});

it("keeps the service of a rescheduled appointment, whatever the URL contains, and requires a sign-in", () => {
  // An object, so that the test can sign the user out after the app has started.
  const session = { isLoggedIn: true };
  const { KIV, openRoute, openedPages } = startApp({}, {}, { isLoggedIn: () => session.isLoggedIn });
  KIV.localStorage.set("rescheduleReservation", { resid: "1" });
  openRoute("availabilities/query/reservationid=1&activityid=7");
  expect(getShownOptions()?.querystringObj).toEqual({ reservationid: "1" });
  // A summary route of a rescheduled appointment leads back to its list route, cut off before
  // `/summary/`.
  openRoute("availabilities/query/reservationid=1/summary/a");
  expect(openedPages.at(-1)).toEqual(["availabilities", "availabilities/query/reservationid=1", { replace: true }]);
  session.isLoggedIn = false;
  // The sign-in page gets the complete route as its anchor, including the patient.
  const route = "availabilities/query/reservationid=1&userid=5";
  openRoute(route);
  expect(openedPages.at(-1)).toEqual(["login", null, { anchor: { page: "availabilities", route }, replace: true }]);
});
