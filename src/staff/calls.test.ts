/*
 * Checks that the work of each staff call is laid aside and found again, and that a request from
 * the website stays with the call that answers it. staffKiv prepares the address and the store and
 * lets prepareForStaff follow them. openPage and goBackTo then imitate page changes and the Back
 * button: they write an entry of the history and send popstate, on which onStep changes the call.
 * What comes of it is read from the store, from KIV.querystring and from the address.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { notePrescribed } from "../records/prescribed.ts";
import { keepFoundPrescription } from "../records/prescription-search.ts";
import { typedPrescription } from "../records/typed-prescription.ts";
import { bookRequest, prepareForStaff } from "./calls.ts";
import { answeredRequest, chooseRequest, endRequest, waitingRequest } from "./linked-request.ts";

const prescription = { user_idnumber: "A", prescription_code: "RX" };
const files = [{ id: "f1" }] as never;

// follow imports this module by itself. Its strip would add listeners of its own and look up
// patients.
vi.mock("./booked-for.tsx", () => ({ nameBookedPatient: () => {} }));

/** The windows of earlier tests hear of steps, too. */
let latest: Kiv;

async function staffKiv(querystring: Record<string, string> = {}, values: Partial<WindowValues> = {}): Promise<Kiv> {
  // The empty state makes followLink take the app as opened anew. With a call left in it by an
  // earlier test, the link would begin none.
  window.history.replaceState(null, "", `?${new URLSearchParams(querystring)}#search`);
  const KIV = fakeKiv({
    querystring: { ...querystring },
    localStorage: windowStore(values, "201"),
    isAdminLoggedIn: () => KIV === latest,
    isKioskKiv: () => false,
    getLoggedUserId: () => "201",
    getLoggedUserDataField: () => undefined,
    config: { isSettingOn: () => false },
    startSubApp: () => {},
    // The page that stands there keeps its form as it goes.
    mainRegion: { reset: () => void KIV.localStorage.memory.set("bookingFiles", files) },
  });
  // Has to come before prepareForStaff, which does nothing while isAdminLoggedIn is false.
  latest = KIV;
  prepareForStaff(KIV);
  // follow does not wait for its two dynamic imports, so they are awaited here.
  await vi.dynamicImportSettled();
  return KIV;
}

/** In a new step of the browser's history, as a page change does. */
function openPage(changeCall: (() => void) | undefined): void {
  // The new entry has no call yet. changeCall writes one into it through beginStep; without
  // changeCall, followStep writes the current call there on popstate.
  window.history.pushState(null, "");
  changeCall?.();
  window.dispatchEvent(new Event("popstate"));
}
const beginVisit = (KIV: Kiv, patient?: string, isNextCaller = true) =>
  openPage(KIV.beginVisit?.({ patient, isNextCaller }));

test("a call that the next one interrupts is there again for whoever goes back to it, and nowhere else", async () => {
  const KIV = await staffKiv();
  const { localStorage } = KIV;
  const first = window.history.state.call;
  localStorage.set({ searchByPrescription: prescription, drafts: {} });
  beginVisit(KIV);
  const second = window.history.state.call;
  // beginStep resets the main region before goToCall, so the files that the page sets as it goes
  // are laid aside with the first call. In the other order they would turn up in the second.
  expect([localStorage.get("searchByPrescription"), localStorage.memory.get("bookingFiles")]).toEqual([
    undefined,
    undefined,
  ]);
  // Drafts are not among the names in ofCall, so exchange leaves them where they are.
  expect(localStorage.has("drafts")).toBe(true);

  // A further step of the same call.
  window.history.pushState(null, "");
  window.dispatchEvent(new Event("popstate"));
  expect(window.history.state.call).toBe(second);
  // The browser restores an entry's state before it sends popstate, and onStep reads the call from
  // there.
  window.history.replaceState({ call: first }, "");
  window.dispatchEvent(new Event("popstate"));
  expect([localStorage.get("searchByPrescription"), localStorage.memory.get("bookingFiles")]).toEqual([
    prescription,
    files,
  ]);
});

test.each([
  ["there again for their patient, whichever way staff go back", 0, ["RX", "", ""]],
  ["over once all of it is booked", 1, ["", "", ""]],
])("a prescription's codes are %s", async (_, booked, expected) => {
  const KIV = await staffKiv();
  typedPrescription(KIV, "5").settle("RX");
  keepFoundPrescription(KIV, { ...prescription, activities: [{ activityid: "1" }] });
  notePrescribed(KIV, ["1"], { userid: "5", idnumber: "A" }, booked as 0 | 1);
  // Patient 5 returns in a new call and not through the history, so the code has to be found by
  // the patient.
  for (const patient of ["6", "5"]) beginVisit(KIV, patient);
  const read = (patient: string) => typedPrescription(KIV, patient).read().code;
  expect(["5", "6", ""].map(read)).toEqual(expected);
  // Theirs is another one now.
  for (const name of ["code", "idnumber"]) typedPrescription(KIV, "5").keep({ [name]: "" });
  expect(read("5")).toBe("");
});

const link = { booking_requestid: "9", activityid: "1", insuranceid: "2", areaid: "3" };
/**
 * What must remain of the query when the request's own parameters are taken out of it.
 */
const clean = { reservation_tags: "spring" };

const goBackTo = ([state, address]: readonly [unknown, string]) => {
  window.history.replaceState(state, "", address);
  window.dispatchEvent(new Event("popstate"));
};
/**
 * State and address are kept together, because the state names the call and the address may still
 * ask for its request.
 */
const here = () => [window.history.state, window.location.href] as const;
const answered = (KIV: Kiv) => answeredRequest(KIV).booking_requestid;

test("a request is answered by the visit that its link has opened, and by no other", async () => {
  const KIV = await staffKiv({ ...link, ...clean });
  const opened = here();
  // With false, beginVisit changes the call only when the current one has to do with a request, as
  // here. Both ways must leave the request behind.
  for (const isNextCaller of [true, false]) {
    beginVisit(KIV, "5", isNextCaller);
    expect([answered(KIV), KIV.querystring, window.location.search]).toEqual([
      undefined,
      clean,
      "?reservation_tags=spring",
    ]);
    goBackTo(opened);
    expect([answered(KIV), here()[1]]).toEqual(["9", opened[1]]);
    // The address is read by what follows the history.
    Object.assign(KIV.querystring, link);
  }
});

test("the one whom the link names as its caller is booked for with the request, and anybody once staff say so", async () => {
  const KIV = await staffKiv({ ...link, lead_contact_id: "6", ...clean });
  // Patient 5 is not the lead_contact_id of the request, so this call begins without it. It goes
  // on waiting, and the visit of 6 takes it up.
  beginVisit(KIV, "5");
  beginVisit(KIV, "6");
  expect([answered(KIV), KIV.querystring]).toEqual(["9", { ...link, lead_contact_id: "6", ...clean }]);
  beginVisit(KIV, "5");
  const visits: PageChangeOptions[] = [];
  KIV.changePage = (_page?: unknown, route?: unknown, options?: unknown) => {
    expect(route).toBe("query/userid%3D5%26insuranceid%3D2");
    visits.push(options as PageChangeOptions);
  };
  // bookRequest keeps only userid and insuranceid of this route. The activityid 7 was chosen for
  // the call before and must not go into the new search.
  window.history.replaceState(window.history.state, "", "#search/query/userid%3D5%26insuranceid%3D2%26activityid%3D7");
  bookRequest(KIV);
  // Nothing changes until the page opens: the call begins in onOpening, which runs on the next
  // line.
  expect(answered(KIV)).toBeUndefined();
  openPage(visits[0]?.onOpening);
  expect([answered(KIV), KIV.querystring]).toEqual(["9", { ...link, lead_contact_id: "6", ...clean }]);
});

test("a link that only names a caller brings no request, and the next caller has nothing of it", async () => {
  const KIV = await staffKiv({ lead_contact_id: "6", activityid: "1" });
  // followLink stores a request only if nameOfLink finds a name for it, and these two parameters
  // give none.
  expect([KIV.localStorage.has("openRequest"), KIV.querystring.lead_contact_id]).toEqual([false, "6"]);
  beginVisit(KIV, "5");
  expect(KIV.querystring).toEqual({});
});

test("of two requests each stays with its own visit, and no visit brings a booked one into force again", async () => {
  const first = await staffKiv({ ...link });
  const opened = here();
  // The second link is opened in the same window: the store goes on with the values of the first,
  // where request 9 has its call.
  const KIV = await staffKiv({ ...link, booking_requestid: "10" }, first.localStorage.attributes);
  const second = here();
  const offered = () => KIV.localStorage.get("openRequest")?.booking_requestid;
  expect([answered(KIV), offered()]).toEqual(["10", "10"]);
  beginVisit(KIV, "5");
  goBackTo(opened);
  // The answered request changes with the call, while openRequest has one place for the whole
  // store and holds the one opened last.
  expect([answered(KIV), offered()]).toEqual(["9", "10"]);
  goBackTo(second);
  // Booked late, when staff have gone on to the second one.
  endRequest(KIV, { booking_requestid: "9" });
  expect([answered(KIV), offered()]).toEqual(["10", "10"]);
  // The call of 9 no longer has a requestOfCall, but its old address still asks for 9.
  // leaveLeftOver therefore takes those parameters out.
  goBackTo(opened);
  expect([answered(KIV), window.location.search]).toEqual([undefined, ""]);
  endRequest(KIV, { booking_requestid: "10" });
  expect(offered()).toBeUndefined();
});

// A shared lead_id of 7 is enough when nothing else was sent, but not when the booking_requestid
// differs, as 10 does from 9.
test.each([
  ["another kind with the same number", { lead_id: "10" }, { booking_requestid: "10" }, false],
  [
    "one of its two numbers, as with several appointments",
    { booking_requestid: "9", lead_id: "7" },
    { lead_id: "7" },
    true,
  ],
  [
    "both numbers of another one by the same caller",
    { booking_requestid: "9", lead_id: "7" },
    { booking_requestid: "10", lead_id: "7" },
    false,
  ],
])("what was booked with %s answers a request or not", async (_, openRequest, sent, isAnswered) => {
  const KIV = await staffKiv({}, { openRequest });
  endRequest(KIV, sent);
  expect(KIV.localStorage.has("openRequest")).toBe(!isAnswered);
});

test.each([
  ["waits for the next member of staff after a sign-out", [], false, true],
  ["is not offered after a sign-out while its booking has no known result", ["9"], false, false],
  ["stays for its user if the clinic has ended the session during the booking", ["9"], true, true],
])("a request from the website %s", async (_, sent, isAwaited, isKept) => {
  const changes = sent.map((booking_requestid) => ({
    ...{ kind: "booking", matter: "booking:1", about: "", ownerid: "201", state: "unknown" as const, at: Date.now() },
    data: { requests: { s1: { booking_requestid } } },
  }));
  const KIV = await staffKiv({}, { openRequest: link, changes });
  // forgetSentRequest runs on this event. The unknown booking keeps waitingRequest from finding
  // request 9, so between the last two cases isAwaited alone decides.
  KIV.vent.trigger("session:ending", isAwaited);
  KIV.localStorage.passOn("", isAwaited);
  KIV.localStorage.passOn("202");
  expect(KIV.localStorage.has("openRequest")).toBe(isKept);
});

test("what staff decline stays with its call, and takes nothing from a request that was opened since", async () => {
  const first = await staffKiv({ ...link });
  const opened = here();
  const KIV = await staffKiv({ ...link, booking_requestid: "10" }, first.localStorage.attributes);
  const second = here();
  const offered = () =>
    (["openRequest", "declinedRequest"] as const).map((place) => waitingRequest(KIV, place)?.booking_requestid);
  goBackTo(opened);
  chooseRequest(KIV, KIV.localStorage.get("requestOfCall") ?? {}, false);
  expect(offered()).toEqual(["10", "9"]);
  goBackTo(second);
  // declinedRequest is laid aside with the call of 9, so the call of 10 sees nothing of it.
  expect([answered(KIV), ...offered()]).toEqual(["10", "10", undefined]);
});

test("what staff say of it on the summary holds for the call, also on pages that were opened before", async () => {
  const KIV = await staffKiv({ ...link, ...clean });
  const times = here();
  chooseRequest(KIV, link, false);
  expect([answered(KIV), KIV.querystring]).toEqual([undefined, clean]);
  goBackTo(times);
  // The saved address still has the whole link. Once the request is declined, its parameters are
  // left over and go, and the tags stay.
  expect([answered(KIV), window.location.search]).toEqual([undefined, "?reservation_tags=spring"]);
  chooseRequest(KIV, link, true);
  goBackTo(times);
  expect(answered(KIV)).toBe("9");
  beginVisit(KIV, "5");
  expect(answered(KIV)).toBeUndefined();
});

// The call of a link has a space in its name, as "userid 5", and newCall gives digits only.
// Without a link the app therefore leaves "userid 5" but goes on with "7". A link goes on with the
// stored call if that has its name, or answers its request.
test.each<[string, Record<string, string>, string, boolean]>([
  ["another request from the website begins a call", { booking_requestid: "10" }, "booking_requestid 9", false],
  ["the app that starts anew with the same one, as for another language, does not", link, "booking_requestid 9", true],
  ["nor does it where staff have begun to book that request in another call", link, "7", true],
  ["another patient of the clinic's system begins a call", { userid: "6" }, "userid 5", false],
  ["the app that is opened for nobody begins one after a patient's", {}, "userid 5", false],
  ["it goes on with any other", {}, "7", true],
])("%s", async (_, querystring, call, isSame) => {
  // The call is in the store already, so a new one goes through goToCall, which lays the search
  // aside. On a first opening followLink would only name the call and leave the search in place.
  const KIV = await staffKiv(querystring, { call, requestOfCall: link, searchByPrescription: prescription });
  expect([KIV.localStorage.get("call") === call, KIV.localStorage.has("searchByPrescription")]).toEqual([
    isSame,
    isSame,
  ]);
});

test("the clinic's own system opens the app for one patient, and only the latest ten calls are kept", async () => {
  const KIV = await staffKiv({ userid: "5" });
  beginVisit(KIV);
  // As long as the query has a userid, beginVisit changes no call.
  expect(KIV.localStorage.get("call")).toBe("userid 5");
  KIV.querystring = {};
  for (let calls = 1; calls <= 12; calls++) {
    // newCall takes its name from the clock, so each round needs a time of its own.
    vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-02-04") + calls);
    KIV.localStorage.set("searchByPrescription", prescription);
    beginVisit(KIV);
  }
  // Twelve calls were laid aside, "userid 5" and the first eleven of the loop. The twelfth is the
  // current one and not among them.
  expect(Object.keys(KIV.localStorage.get("calls") ?? {})).toHaveLength(10);
});
