import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { history } from "../../screen/index.ts";
import { loadAvailabilitiesSearch } from "../../visit/store/index.ts";
import { slotKiv } from "../../visit/testing.ts";
import { noteAnswer } from "../../visit/visit.ts";

const showSlotList = vi.hoisted(() => vi.fn());
vi.mock("./list/controller.tsx", () => ({ showSlotList }));

beforeEach(() => {
  location.hash = "";
});
afterEach(() => history.stop());

function started(querystring: Record<string, string> = {}, settings: Record<string, unknown> = {}, members = {}) {
  const page = slotKiv(settings, {
    querystring,
    getCurrentRoute: () => history.fragment(),
    navigate: (route: string, options: { trigger?: boolean }) => history.navigate(route, options),
    mainRegion: { show: () => {} },
    retryLoad: () => new Promise(() => {}),
    ...members,
  });
  page.KIV.start();
  history.start("/");
  showSlotList.mockClear();
  const go = (route: string) => history.navigate(route, { trigger: true });
  return { ...page, go };
}
const shown = () => showSlotList.mock.calls.at(-1)?.[1];

it.each([
  [{ activityid: "12", foo: "1" }, { activityid: "12" }, 0],
  [{ foo: "1" }, undefined, 1],
])("opens without a search what the page's address asks for: %j", (querystring, query, searches) => {
  const { go, visits } = started(querystring);
  go("availabilities");
  expect(shown()?.querystringObj).toEqual(query);
  expect(visits).toHaveLength(searches);
});

it("reads lists and signs out of the route, and carries the forced part to the next search", () => {
  const { KIV, go } = started();
  go(
    "availabilities/query/activityid%3D7%26areaid%255B%255D%3D1%26areaid%255B%255D%3D2%26areaTitle%3D50{PERCENT}25/forceQuery/tags%5B0%5D%3Da",
  );
  expect(shown()).toMatchObject({
    querystringObj: { activityid: "7", areaid: ["1", "2"], areaTitle: "50%" },
    isMultiple: false,
  });
  KIV.trigger("availabilities:show", "activityid=9");
  expect(shown()?.querystringObj).toEqual({ activityid: "9" });
  expect(history.fragment()).toMatch(/^availabilities\/query\/activityid.*9\/forceQuery\/tags/);
  KIV.trigger("availabilities:multiple:show", "activityid=8");
  expect(history.fragment()).not.toContain("forceQuery");
});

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
  "only an address with a service or an appointment shows free times: %s with %j opens the %s",
  (query, querystring, page) => {
    const { KIV, go, visits } = started(querystring);
    KIV.localStorage.set("rescheduleReservation", { resid: "1" });
    const criteria = `query/${encodeURIComponent(query)}/forceQuery/tags%5B0%5D%3Da`;
    go(`availabilities/${criteria}`);
    expect(shown() ? "list" : "search").toBe(page);
    expect(visits).toEqual(page === "list" ? [] : [["search", `search/${criteria}`, { replace: true }]]);
  },
);

it("an address from before the patient was chosen is brought up to date, for a reload and for whoever reads it", () => {
  const { KIV, go } = started({}, {}, { isLoggedIn: () => true, isAdminLoggedIn: () => true });
  go("availabilities/query/activityid%3D7%26userid%3D5");
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "6" } });
  go("availabilities/query/activityid%3D7");
  go("availabilities/query/activityid%3D7%26userid%3D5");
  expect(shown()?.querystringObj).toMatchObject({ activityid: "7", userid: "6" });
  expect(decodeURIComponent(history.fragment() ?? "")).toBe("availabilities/query/activityid=7&userid=6");
});

it.each([
  ["behind the summary of a relative gets the insurance of that summary", "2", "activityid=7", "2"],
  ["for a relative gets no insurance", "2", "activityid=7&userid=6", undefined],
  ["behind a summary without the user's insurance gets none either", "", "activityid=7", undefined],
])("an address %s", (_, insuranceid, address, expected) => {
  const getLoggedUserDataField = () => "2";
  const settings = { preSelectLastBookedInsurance: 1, insurances: { visibility: 1 } };
  const { KIV, go } = started({}, settings, { getLoggedUserDataField });
  loadAvailabilitiesSearch(KIV, { activityid: "7", insuranceid }, false);
  noteAnswer(KIV, { type: "follow", criteria: { activityid: "7", insuranceid } });
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid: "6" } });
  go(`availabilities/query/${encodeURIComponent(address)}`);
  expect(shown()?.querystringObj.userid).toBe("6");
  expect(shown()?.querystringObj.insuranceid).toBe(expected);
});

it("carries no forced part of an earlier list to another one's next search", () => {
  const { KIV, go } = started();
  go("availabilities/query/activityid%3D7/forceQuery/tags%5B0%5D%3Da");
  go("availabilities/query/activityid%3D8");
  KIV.trigger("availabilities:show", "activityid=8&start_date=1");
  expect(history.fragment()).not.toContain("forceQuery");
});

it("knows from the route alone when several appointments are booked together", () => {
  const { KIV, go } = started({}, { kivAllowMultipleReservations: 1 });
  const app = KIV.AvailabilitiesApp;
  expect(app.isMultipleSearch({ all_typologyids: ["1", "2"], all_activityids: ["3", "4"] })).toBe(true);
  expect(app.isMultipleSearch({ all_typologyids: ["1"], all_activityids: ["3"] })).toBe(false);
  KIV.localStorage.set("searchObjects", [{ activityid: "3" }, { activityid: "4" }]);
  KIV.localStorage.set("rescheduleReservation", { resid: "1" });
  go("availabilities/query/reservationid=1");
  expect(shown()).toMatchObject({ isMultiple: false });
  KIV.trigger("search:multiple:reservationsInserted");
  expect(KIV.localStorage.has("searchObjects")).toBe(false);
});

it("opens the slot that was tapped last, also when the first one's summary was still loading", () => {
  const { KIV, go } = started();
  go("availabilities/query/activityid%3D7");
  KIV.trigger("availabilities:summary", "a");
  KIV.trigger("availabilities:summary", "b");
  expect(history.fragment()).toBe("availabilities/query/activityid%3D7/summary/b");
});

it("keeps the service of an appointment that is moved, whatever the address says, and asks whose it is", () => {
  const signedIn = { isLoggedIn: true };
  const { KIV, go, visits } = started({}, {}, { isLoggedIn: () => signedIn.isLoggedIn });
  KIV.localStorage.set("rescheduleReservation", { resid: "1" });
  go("availabilities/query/reservationid=1&activityid=7");
  expect(shown()?.querystringObj).toEqual({ reservationid: "1" });
  go("availabilities/query/reservationid=1/summary/a");
  expect(visits.at(-1)).toEqual(["availabilities", "availabilities/query/reservationid=1", { replace: true }]);
  signedIn.isLoggedIn = false;
  const route = "availabilities/query/reservationid=1&userid=5";
  go(route);
  expect(visits.at(-1)).toEqual(["login", null, { anchor: { page: "availabilities", route }, replace: true }]);
});
