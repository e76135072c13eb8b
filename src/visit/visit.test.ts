/*
 * Checks which parts of a visit survive when another begins, and what is left of the link that
 * opened the app. The cases build a `KIV` with `slotKiv`, act through `startVisit`, `changeVisit`
 * or `noteAnswer`, and read the outcome from the session's store, the recorded page changes or the
 * address.
 */
import { expect, test } from "vitest";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import { prescriptionSearch, setPrescriptionSearch } from "../records/prescription-search.ts";
import { slotKiv } from "./testing.ts";
import { changeVisit, noteAnswer, readVisit, startVisit } from "./visit.ts";

const time = { id: "9", answers: [], areaStates: {}, lang: "en" };

test("a choice that comes late is kept for its person, also once their session has ended, and for nobody else", () => {
  const { KIV } = slotKiv();
  KIV.localStorage.passOn("", true);
  changeVisit(KIV, { time }, "5");
  // The first read names no owner and finds nothing; the second names "5" and finds the time.
  expect([readVisit(KIV, "time"), readVisit(KIV, "time", "5")]).toEqual([undefined, time]);
  KIV.localStorage.passOn("6");
  changeVisit(KIV, { time }, "5");
  // Once the store has passed to "6", a write for "5" reaches neither of them.
  expect([readVisit(KIV, "time"), readVisit(KIV, "time", "5")]).toEqual([undefined, undefined]);
});

test("another page begins a visit with its answers, and with none of the visit before", () => {
  const { KIV, visits } = slotKiv();
  noteAnswer(KIV, { type: "give", question: "doctor", fields: { resourceid: "1" } });
  changeVisit(KIV, { request: { activityid: "4" }, time });
  startVisit(KIV, { resourceid: "7", areaid: ["3"] }, { entity: "resource" });
  startVisit(KIV, { activityid: "12" }, { at: "times" });
  expect(visits.map(([page, route]) => [page, decodeURIComponent(String(route))])).toEqual([
    ["search", "search/resource/query/resourceid=7&areaid{PERCENT}5B{PERCENT}5D=3"],
    ["availabilities", "availabilities/query/activityid=12"],
  ]);
  // `leaveLink` drops the answers and the `untilNextVisit` keys take the request along; the chosen
  // time is in neither group.
  expect([readVisit(KIV, "answers"), readVisit(KIV, "request"), readVisit(KIV, "time")]).toEqual([
    undefined,
    undefined,
    time,
  ]);
});

/**
 * The link goes into both the query string and the window's address, as a visit must shorten both
 * alike. `members` come last and override the defaults.
 */
const openedByLink = (link: Record<string, string>, members = {}) => {
  const { KIV } = slotKiv({}, { querystring: { ...link }, isKioskKiv: () => false, ...members });
  window.history.replaceState(null, "", `?${new URLSearchParams(link)}`);
  return KIV;
};

// A doctor also ends the link's service, a place ends service and doctor, and a move ends every
// question. A patient alone ends none of these four names.
test.each<[string, object, string[]]>([
  ["a doctor", { resourceid: "7" }, ["areaid", "insuranceid"]],
  ["a place", { areaid: ["3"] }, ["insuranceid"]],
  ["an appointment that is moved", { reservationid: "9" }, []],
  ["nothing but a patient", { userid: "5" }, ["activityid", "areaid", "insuranceid", "resourceid"]],
])("a visit that begins with %s is not that of the link which opened the app", (_, answers, kept) => {
  const link = { activityid: "1", areaid: "2", insuranceid: "3", resourceid: "4" };
  const KIV = openedByLink(link);
  startVisit(KIV, answers);
  // Arrays compare in order, so the names that stay must also keep the link's order.
  expect(Object.keys(KIV.querystring)).toEqual(kept);
  expect([...new URLSearchParams(window.location.search).keys()]).toEqual(kept);
});

test("staff stay with the patient and, unless they choose another, the place that the app was opened for", () => {
  const KIV = openedByLink({ userid: "5", areaid: "2", activityid: "1" }, { isAdminLoggedIn: () => true });
  startVisit(KIV, { userid: "5", areaid: "3" }, { isSuggestion: true });
  // A suggestion skips `leaveLink`, so even the differing place "3" leaves the link's "2" alone.
  expect(KIV.querystring).toEqual({ userid: "5", areaid: "2", activityid: "1" });
  startVisit(KIV, { userid: "5", areaid: "3" });
  // A chosen place ends place, service and doctor, but for staff the patient question is exempt.
  expect(KIV.querystring).toEqual({ userid: "5" });
});

test.each([
  ["the same service", { activityid: "3" }, "3"],
  ["another service", { activityid: "9" }, null],
])("a prescription that a patient has typed, in a visit for %s", (_, answers, is) => {
  const { KIV } = slotKiv({}, { isKioskKiv: () => false });
  setPrescriptionSearch(KIV, { user_idnumber: "A", prescription_code: "RX", activityid: "3" });
  startVisit(KIV, answers);
  // `null` rather than `undefined` shows that the search record is still there and has only lost
  // its service.
  expect(prescriptionSearch(KIV)?.activityid).toBe(is);
});

// Both cases ask for the prescription's own service "3", so `isPrescribed` alone makes the
// difference.
test.each([
  ["changes nothing before its page opens, in whatever call", {}, undefined],
  ["keeps the prescription that it is for", { isPrescribed: true }, "3"],
])("staff's visit for a patient %s", async (_, start, is) => {
  const { KIV, visits } = slotKiv({}, { isAdminLoggedIn: () => true, isKioskKiv: () => false });
  setPrescriptionSearch(KIV, { user_idnumber: "A", prescription_code: "RX", activityid: "3" });
  changeVisit(KIV, { request: { activityid: "4" } });
  const steps: string[] = [];
  // Because this returns a function, `startVisit` hands its changes to the page as `onOpening`
  // instead of making them at once.
  KIV.beginVisit =
    ({ patient }) =>
    () =>
      void steps.push(`the call of ${patient}`);
  startVisit(KIV, { activityid: "3", userid: "8" }, start);
  expect([prescriptionSearch(KIV)?.activityid, readVisit(KIV, "request"), steps]).toEqual([
    "3",
    { activityid: "4" },
    [],
  ]);
  // Runs the callback by hand, in place of the page's opening.
  (visits[0]?.[2] as PageChangeOptions | undefined)?.onOpening?.();
  expect([prescriptionSearch(KIV)?.activityid, readVisit(KIV, "request"), steps]).toEqual([
    is,
    undefined,
    ["the call of 8"],
  ]);
});
