/*
 * Exercises the stored booking draft and the start of a new booking on a fake KIV that keeps
 * values in memory and records opened pages. The first test covers whose draft a save reaches, and
 * the others what `openSearchForNewBooking` clears and what it leaves alone. Where a link has
 * opened the app, its criteria sit in both `KIV.querystring` and the page's URL. If
 * `prepareBooking` returns a function, the clearing waits for the `beforeOpen` callback of the
 * opened page.
 */
import { expect, test } from "vitest";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import { getPrescriptionSearch, savePrescriptionSearch } from "../records/prescription-search.ts";
import {
  getBookingDraft,
  openSearchForNewBooking,
  updateBookingDraft,
  updateBookingDraftCriteria,
} from "./booking-draft.ts";
import { fakeKivWithSlotList } from "./testing.ts";

const chosenSlot = { id: "9", responses: [], areaStates: {}, lang: "en" };

test("saves a slot for its user after the session has expired, but not after another user has signed in", () => {
  const { KIV } = fakeKivWithSlotList();
  // The session ends without a new user. User 5's section can then still be found by its id, while
  // a read without an owner yields nothing.
  KIV.localStorage.switchOwner("", true);
  updateBookingDraft(KIV, { chosenSlot }, "5");
  expect([getBookingDraft(KIV, "chosenSlot"), getBookingDraft(KIV, "chosenSlot", "5")]).toEqual([
    undefined,
    chosenSlot,
  ]);
  // Once user 6 has signed in, a late save for user 5 must neither bring back the old draft nor
  // land in the draft of user 6.
  KIV.localStorage.switchOwner("6");
  updateBookingDraft(KIV, { chosenSlot }, "5");
  expect([getBookingDraft(KIV, "chosenSlot"), getBookingDraft(KIV, "chosenSlot", "5")]).toEqual([undefined, undefined]);
});

test("starts a booking with the given criteria, without those of the previous booking", () => {
  const { KIV, openedPages } = fakeKivWithSlotList();
  updateBookingDraftCriteria(KIV, { type: "choose", group: "doctor", fields: { resourceid: "1" } });
  updateBookingDraft(KIV, { request: { activityid: "4" }, chosenSlot });
  openSearchForNewBooking(KIV, { resourceid: "7", areaid: ["3"] }, { entity: "resource" });
  openSearchForNewBooking(KIV, { activityid: "12" }, { startPage: "times" });
  // The query is encoded twice. One decoding makes the route legible, but the brackets of the
  // array name stay encoded.
  expect(openedPages.map(([page, route]) => [page, decodeURIComponent(String(route))])).toEqual([
    ["search", "search/resource/query/resourceid=7&areaid{PERCENT}5B{PERCENT}5D=3"],
    ["availabilities", "availabilities/query/activityid=12"],
  ]);
  expect([
    getBookingDraft(KIV, "criteria"),
    getBookingDraft(KIV, "request"),
    getBookingDraft(KIV, "chosenSlot"),
  ]).toEqual([undefined, undefined, chosenSlot]);
});

const createKivOpenedByLink = (link: Record<string, string>, members = {}) => {
  const { KIV } = fakeKivWithSlotList({}, { querystring: { ...link }, isKioskKiv: () => false, ...members });
  // The removal has to reach the address bar too, so the URL starts with the same parameters as
  // `KIV.querystring`.
  window.history.replaceState(null, "", `?${new URLSearchParams(link)}`);
  return KIV;
};

// A new doctor or location also replaces the link's service, and a new location replaces its
// doctor as well. With `resourceid` 7, for example, `resourceid` and `activityid` go, while
// `areaid` and `insuranceid` stay. A `reservationid` replaces every group.
test.each<[string, object, string[]]>([
  ["a doctor", { resourceid: "7" }, ["areaid", "insuranceid"]],
  ["a location", { areaid: ["3"] }, ["insuranceid"]],
  ["an appointment that is moved", { reservationid: "9" }, []],
  ["only a patient", { userid: "5" }, ["activityid", "areaid", "insuranceid", "resourceid"]],
])(
  "starting a booking with %s removes only the replaced criteria of the link that opened the app",
  (_title1, criteria, remainingNames) => {
    const link = { activityid: "1", areaid: "2", insuranceid: "3", resourceid: "4" };
    const KIV = createKivOpenedByLink(link);
    openSearchForNewBooking(KIV, criteria);
    expect(Object.keys(KIV.querystring)).toEqual(remainingNames);
    expect([...new URLSearchParams(window.location.search).keys()]).toEqual(remainingNames);
  },
);

test("a booking by staff keeps the link's patient, and also its location unless staff have chosen another one", () => {
  const KIV = createKivOpenedByLink({ userid: "5", areaid: "2", activityid: "1" }, { isAdminLoggedIn: () => true });
  // A suggestion skips `clearPreviousCriteria`, so even the differing location 3 leaves the link
  // whole.
  openSearchForNewBooking(KIV, { userid: "5", areaid: "3" }, { isSuggestion: true });
  expect(KIV.querystring).toEqual({ userid: "5", areaid: "2", activityid: "1" });
  openSearchForNewBooking(KIV, { userid: "5", areaid: "3" });
  expect(KIV.querystring).toEqual({ userid: "5" });
});

test.each([
  ["the same service keeps", { activityid: "3" }, "3"],
  ["another service deletes", { activityid: "9" }, null],
])("a new booking for %s the patient's prescription", (_, criteria, expectedActivityid) => {
  const { KIV } = fakeKivWithSlotList({}, { isKioskKiv: () => false });
  // The expected null, as opposed to undefined, means that the saved search still exists and has
  // merely lost its service.
  savePrescriptionSearch(KIV, { user_idnumber: "A", prescription_code: "RX", activityid: "3" });
  openSearchForNewBooking(KIV, criteria);
  expect(getPrescriptionSearch(KIV)?.activityid).toBe(expectedActivityid);
});

test.each([
  ["deselects the prescribed service", {}, undefined],
  ["keeps the service that was just prescribed", { isPrescribed: true }, "3"],
])(
  "a booking by staff for a patient changes nothing until its page opens, and then %s",
  async (_, startOptions, expectedActivityid) => {
    const { KIV, openedPages } = fakeKivWithSlotList({}, { isAdminLoggedIn: () => true, isKioskKiv: () => false });
    savePrescriptionSearch(KIV, { user_idnumber: "A", prescription_code: "RX", activityid: "3" });
    updateBookingDraft(KIV, { request: { activityid: "4" } });
    const phoneCallChanges: string[] = [];
    KIV.prepareBooking =
      ({ patient }) =>
      () =>
        void phoneCallChanges.push(`the call of ${patient}`);
    // The service equals the prescribed one, so `deselectPrescribedService` keeps it in both rows.
    // Only `isPrescribed` makes the difference.
    openSearchForNewBooking(KIV, { activityid: "3", userid: "8" }, startOptions);
    expect([getPrescriptionSearch(KIV)?.activityid, getBookingDraft(KIV, "request"), phoneCallChanges]).toEqual([
      "3",
      { activityid: "4" },
      [],
    ]);
    // The fake only records the page change, so the test runs the callback itself.
    (openedPages[0]?.[2] as PageChangeOptions | undefined)?.beforeOpen?.();
    expect([getPrescriptionSearch(KIV)?.activityid, getBookingDraft(KIV, "request"), phoneCallChanges]).toEqual([
      expectedActivityid,
      undefined,
      ["the call of 8"],
    ]);
  },
);
