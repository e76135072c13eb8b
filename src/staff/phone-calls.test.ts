/*
 * Exercises the switching of staff phone calls against the window's real history, with a store and
 * an application object made for testing. A test first creates the application object, which puts
 * a link's parameters into the URL and starts the link's phone call. It then opens or revisits
 * history entries and sends `popstate` itself, so that the listener registered by
 * `prepareStaffPage` archives one call's values and restores another's. The assertions compare
 * three places that have to agree: the stored values, `KIV.querystring` and the URL. The tests
 * share one window, so a history entry, its state and its URL carry over until they are replaced.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import type { WindowValues } from "../core/storage/stored-values.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { savePrescribedServiceBookedStatus } from "../records/prescription-criteria.ts";
import { createPrescriptionDraftStorage } from "../records/prescription-draft.ts";
import { savePrescriptionWithoutService } from "../records/prescription-search.ts";
import { findUnsentForm, saveUnsentForm } from "../scheduling/unsent-forms.ts";
import { prepareStaffPage, startWebsiteRequestSearch } from "./phone-calls.ts";
import {
  deleteAnsweredWebsiteRequest,
  findUnbookedWebsiteRequest,
  getWebsiteRequestOfBooking,
  setBookingAnswersWebsiteRequest,
} from "./website-request.ts";

const prescription = { user_idnumber: "A", prescription_code: "RX" };
const files = [{ id: "f1" }] as never;

vi.mock("./patient-strip.tsx", () => ({ initializePatientStrip: () => {} }));

/**
 * The application object of the current test. The objects of earlier tests still receive history events, and must
 * ignore them.
 */
let latestKiv: Kiv;

/**
 * Opens the app as user 201 with a link's parameters, and with values that the window has stored
 * before. Passing another object's `attributes` as `values` acts like a second link opened in the
 * same window.
 */
async function createStaffKiv(
  querystring: Record<string, string> = {},
  values: Partial<WindowValues> = {},
): Promise<Kiv> {
  // The null state matters: an entry without a `call` counts as newly opened, and only then is the
  // link compared with the stored phone call.
  window.history.replaceState(null, "", `?${new URLSearchParams(querystring)}#search`);
  const KIV = fakeKiv({
    querystring: { ...querystring },
    localStorage: createTestWindowStore(values, "201"),
    isAdminLoggedIn: () => KIV === latestKiv,
    isKioskKiv: () => false,
    getLoggedUserId: () => "201",
    getLoggedUserDataField: () => undefined,
    config: { isSettingOn: () => false },
    startSubApp: () => {},
    // Simulates a page that saves its form when it closes.
    mainRegion: { reset: () => saveUnsentForm(KIV, "booking", undefined, {} as never, files) },
  });
  // Has to precede `prepareStaffPage`. Until then `isAdminLoggedIn` returns false for this object,
  // and the preparation would return early without setting `prepareBooking` or the listener.
  latestKiv = KIV;
  prepareStaffPage(KIV);
  // Waits for the modules that the preparation imports without awaiting them, so that they do not
  // finish loading in the middle of a test.
  await vi.dynamicImportSettled();
  return KIV;
}

/** Opens a page in a new history entry. Advances the clock, because the time distinguishes the phone calls. */
function openPageInNewEntry(changeCall: (() => void) | undefined): void {
  vi.setSystemTime(Date.now() + 1000);
  // The entry is added before `changeCall` runs, because starting a phone call writes its id into
  // the current entry. In the reverse order, the previous entry would be assigned to the new call,
  // and going back to it would restore nothing.
  window.history.pushState(null, "");
  changeCall?.();
  window.dispatchEvent(new Event("popstate"));
}
/**
 * `prepareBooking` is evaluated before the new entry exists, and returns undefined if the current
 * phone call continues. The entry then receives the current call's id from the `popstate` handler.
 */
const startBooking = (KIV: Kiv, patient?: string, isNextCaller = true) =>
  openPageInNewEntry(KIV.prepareBooking?.({ patient, isForNextCaller: isNextCaller }));

test("restores an interrupted phone call when staff go back to it", async () => {
  const KIV = await createStaffKiv();
  const { localStorage } = KIV;
  const firstCall = window.history.state.call;
  localStorage.set({ searchByPrescription: prescription, drafts: {} });
  startBooking(KIV);
  const secondCall = window.history.state.call;
  // The form was saved by `mainRegion.reset` before the switch, so it belongs to the first call
  // and is not found in the second. `drafts` is not a value of a phone call and therefore stays.
  expect([localStorage.get("searchByPrescription"), findUnsentForm(KIV, "booking")]).toEqual([undefined, undefined]);
  expect(localStorage.has("drafts")).toBe(true);

  // Adds another history entry to the same phone call.
  window.history.pushState(null, "");
  window.dispatchEvent(new Event("popstate"));
  expect(window.history.state.call).toBe(secondCall);
  // Puts the first call's id into the current entry, which to the handler looks the same as going
  // back.
  window.history.replaceState({ call: firstCall }, "");
  window.dispatchEvent(new Event("popstate"));
  expect([localStorage.get("searchByPrescription"), findUnsentForm(KIV, "booking")?.uploads?.files]).toEqual([
    prescription,
    files,
  ]);
});

test.each([
  ["restored for their patient when staff go back", 0, ["RX", "", ""]],
  ["deleted after all prescribed services are booked", 1, ["", "", ""]],
])("a prescription's codes are %s", async (_, booked, expected) => {
  const KIV = await createStaffKiv();
  createPrescriptionDraftStorage(KIV, "5").complete("RX");
  savePrescriptionWithoutService(KIV, { ...prescription, activities: [{ activityid: "1" }] });
  savePrescribedServiceBookedStatus(KIV, ["1"], { userid: "5", idnumber: "A" }, booked as 0 | 1);
  // Patient 6 comes first, so that the code must disappear for another patient before it can
  // return for patient 5.
  for (const patient of ["6", "5"]) startBooking(KIV, patient);
  // Creates the draft storage anew for each read, so that the result comes from the stored values.
  const loadCode = (patient: string) => createPrescriptionDraftStorage(KIV, patient).load().code;
  expect(["5", "6", ""].map(loadCode)).toEqual(expected);
  // Staff clear the fields, because the patient has another prescription now.
  for (const name of ["code", "idnumber"]) createPrescriptionDraftStorage(KIV, "5").save({ [name]: "" });
  expect(loadCode("5")).toBe("");
});

const linkParameters = { booking_requestid: "9", activityid: "1", insuranceid: "2", areaid: "3" };
const otherParameters = { reservation_tags: "spring" };

/**
 * Replaces the current entry instead of calling `history.back()`, which takes effect
 * asynchronously. `KIV.querystring` is not restored by this.
 */
const goBackTo = ([state, url]: readonly [unknown, string]) => {
  window.history.replaceState(state, "", url);
  window.dispatchEvent(new Event("popstate"));
};
const getCurrentEntry = () => [window.history.state, window.location.href] as const;
const getAnsweredRequestId = (KIV: Kiv) => getWebsiteRequestOfBooking(KIV).booking_requestid;

test("a website request is answered only by the booking that its link has opened", async () => {
  const KIV = await createStaffKiv({ ...linkParameters, ...otherParameters });
  const openedEntry = getCurrentEntry();
  // The two values take different paths. For the next caller the phone call is simply switched.
  // Otherwise a new one starts because the current call has a request, and the prescription search
  // continues in it.
  for (const isNextCaller of [true, false]) {
    startBooking(KIV, "5", isNextCaller);
    expect([getAnsweredRequestId(KIV), KIV.querystring, window.location.search]).toEqual([
      undefined,
      otherParameters,
      "?reservation_tags=spring",
    ]);
    goBackTo(openedEntry);
    expect([getAnsweredRequestId(KIV), getCurrentEntry()[1]]).toEqual(["9", openedEntry[1]]);
    // Restores the URL's parameters, as the app does after a history change.
    Object.assign(KIV.querystring, linkParameters);
  }
});

test("a website request is used for the caller in its link, and for other patients only if staff choose it", async () => {
  const KIV = await createStaffKiv({ ...linkParameters, lead_contact_id: "6", ...otherParameters });
  // The link names caller 6. Patient 5 therefore gets a call without the request, and patient 6
  // gets one with the request and its parameters.
  startBooking(KIV, "5");
  startBooking(KIV, "6");
  expect([getAnsweredRequestId(KIV), KIV.querystring]).toEqual([
    "9",
    { ...linkParameters, lead_contact_id: "6", ...otherParameters },
  ]);
  startBooking(KIV, "5");
  const pageChanges: PageChangeOptions[] = [];
  KIV.changePage = (_page?: unknown, route?: unknown, options?: unknown) => {
    expect(route).toBe("query/userid%3D5%26insuranceid%3D2");
    pageChanges.push(options as PageChangeOptions);
  };
  // Keeps the entry's state, so that it stays with its phone call. Of the three criteria in the
  // hash, the search takes over `userid=5` and `insuranceid=2`, and drops `activityid=7`.
  window.history.replaceState(window.history.state, "", "#search/query/userid%3D5%26insuranceid%3D2%26activityid%3D7");
  startWebsiteRequestSearch(KIV);
  // Requesting the search does not switch the call yet. That happens in `beforeOpen`, once the new
  // history entry exists.
  expect(getAnsweredRequestId(KIV)).toBeUndefined();
  openPageInNewEntry(pageChanges[0]?.beforeOpen);
  expect([getAnsweredRequestId(KIV), KIV.querystring]).toEqual([
    "9",
    { ...linkParameters, lead_contact_id: "6", ...otherParameters },
  ]);
});

test("a link that only names the caller contains no website request, and does not affect the next phone call", async () => {
  const KIV = await createStaffKiv({ lead_contact_id: "6", activityid: "1" });
  expect([KIV.localStorage.has("lastWebsiteRequest"), KIV.querystring.lead_contact_id]).toEqual([false, "6"]);
  startBooking(KIV, "5");
  expect(KIV.querystring).toEqual({});
});

test("each website request belongs to its own booking, and is not used again after that booking", async () => {
  const previousKiv = await createStaffKiv({ ...linkParameters });
  const firstEntry = getCurrentEntry();
  // The stored values already contain a phone call, so the call of request 9 is archived, and
  // request 10 gets its own.
  const KIV = await createStaffKiv({ ...linkParameters, booking_requestid: "10" }, previousKiv.localStorage.attributes);
  const secondEntry = getCurrentEntry();
  const getOfferedRequestId = () => KIV.localStorage.get("lastWebsiteRequest")?.booking_requestid;
  expect([getAnsweredRequestId(KIV), getOfferedRequestId()]).toEqual(["10", "10"]);
  startBooking(KIV, "5");
  goBackTo(firstEntry);
  // The answered request belongs to the phone call and changes with it, whereas the offered one is
  // the latest of the window and stays 10.
  expect([getAnsweredRequestId(KIV), getOfferedRequestId()]).toEqual(["9", "10"]);
  goBackTo(secondEntry);
  // The first request is booked while staff are already working on the second one.
  deleteAnsweredWebsiteRequest(KIV, { booking_requestid: "9" });
  expect([getAnsweredRequestId(KIV), getOfferedRequestId()]).toEqual(["10", "10"]);
  goBackTo(firstEntry);
  // The archived call has lost its request, so the handler also removes the parameters that the
  // old entry's URL still contains.
  expect([getAnsweredRequestId(KIV), window.location.search]).toEqual([undefined, ""]);
  deleteAnsweredWebsiteRequest(KIV, { booking_requestid: "10" });
  expect(getOfferedRequestId()).toBeUndefined();
});

test.each([
  [
    "does not answer a request of another kind with the same number",
    { lead_id: "10" },
    { booking_requestid: "10" },
    false,
  ],
  [
    "answers a request with two numbers if only one of them was sent, as with several appointments",
    { booking_requestid: "9", lead_id: "7" },
    { lead_id: "7" },
    true,
  ],
  [
    "does not answer another request by the same caller",
    { booking_requestid: "9", lead_id: "7" },
    { booking_requestid: "10", lead_id: "7" },
    false,
  ],
])("a booking %s", async (_, lastWebsiteRequest, sentRequest, isAnswered) => {
  const KIV = await createStaffKiv({}, { lastWebsiteRequest });
  // The names count as well as the numbers: `lead_id` 10 is not `booking_requestid` 10. A number
  // missing from the sent request does no harm, but a different one does, even if `lead_id` 7
  // matches.
  deleteAnsweredWebsiteRequest(KIV, sentRequest);
  expect(KIV.localStorage.has("lastWebsiteRequest")).toBe(!isAnswered);
});

test.each([
  ["waits for the next member of staff after a sign-out", [], false, true],
  ["is not offered after a sign-out while its booking has no known result", ["9"], false, false],
  ["stays for its user if the clinic has ended the session during the booking", ["9"], true, true],
])("a request from the website %s", async (_, sentRequestIds, isSessionExpired, isRequestKept) => {
  const changes = sentRequestIds.map((booking_requestid) => ({
    ...{
      kind: "booking",
      subject: "booking:1",
      subjectName: "",
      ownerid: "201",
      state: "unknown" as const,
      sentAt: Date.now(),
    },
    data: { requests: { s1: { booking_requestid } } },
  }));
  const KIV = await createStaffKiv({}, { lastWebsiteRequest: linkParameters, changes });
  // Comes before the change of owner, as the handler looks for the request's unfinished booking
  // among the values of the user who is leaving.
  KIV.vent.trigger("session:ending", isSessionExpired);
  KIV.localStorage.switchOwner("", isSessionExpired);
  KIV.localStorage.switchOwner("202");
  expect(KIV.localStorage.has("lastWebsiteRequest")).toBe(isRequestKept);
});

test("a declined website request stays with its phone call, and does not affect a newer request", async () => {
  const previousKiv = await createStaffKiv({ ...linkParameters });
  const firstEntry = getCurrentEntry();
  const KIV = await createStaffKiv({ ...linkParameters, booking_requestid: "10" }, previousKiv.localStorage.attributes);
  const secondEntry = getCurrentEntry();
  const getOfferedAndDeclinedIds = () =>
    (["lastWebsiteRequest", "declinedWebsiteRequest"] as const).map(
      (storageKey) => findUnbookedWebsiteRequest(KIV, storageKey)?.booking_requestid,
    );
  goBackTo(firstEntry);
  // Declines request 9 in its own call. The declined request is archived with that call, so it is
  // undefined after the return to the second one.
  setBookingAnswersWebsiteRequest(KIV, KIV.localStorage.get("callWebsiteRequest") ?? {}, false);
  expect(getOfferedAndDeclinedIds()).toEqual(["10", "9"]);
  goBackTo(secondEntry);
  expect([getAnsweredRequestId(KIV), ...getOfferedAndDeclinedIds()]).toEqual(["10", "10", undefined]);
});

test("the choice whether a booking answers the request applies to the whole phone call, also after going back", async () => {
  const KIV = await createStaffKiv({ ...linkParameters, ...otherParameters });
  const slotListEntry = getCurrentEntry();
  setBookingAnswersWebsiteRequest(KIV, linkParameters, false);
  expect([getAnsweredRequestId(KIV), KIV.querystring]).toEqual([undefined, otherParameters]);
  // The phone call is the same as before, so nothing is restored from the archive. The entry's URL
  // still names request 9, which the call no longer answers, and loses those parameters.
  goBackTo(slotListEntry);
  expect([getAnsweredRequestId(KIV), window.location.search]).toEqual([undefined, "?reservation_tags=spring"]);
  setBookingAnswersWebsiteRequest(KIV, linkParameters, true);
  goBackTo(slotListEntry);
  expect(getAnsweredRequestId(KIV)).toBe("9");
  startBooking(KIV, "5");
  expect(getAnsweredRequestId(KIV)).toBeUndefined();
});

test.each<[string, Record<string, string>, string, boolean]>([
  [
    "a link with another website request starts a phone call",
    { booking_requestid: "10" },
    "booking_requestid 9",
    false,
  ],
  ["a reload with the same website request continues the phone call", linkParameters, "booking_requestid 9", true],
  ["a reload continues the phone call that answers the same website request", linkParameters, "7", true],
  ["a link with another patient starts a phone call", { userid: "6" }, "userid 5", false],
  ["a link without a patient starts a phone call after a patient's link", {}, "userid 5", false],
  ["a link without a patient continues a phone call that no link has started", {}, "7", true],
])("%s", async (_, querystring, call, isSame) => {
  // The stored call has the id `call` and answers request 9. In the third row, the id 7 differs
  // from the link's `booking_requestid 9`, but the answered request matches, so the call
  // continues. Without an identifying parameter in the link, the blank in `userid 5` marks a call
  // that a link has started, and 7 has none.
  const KIV = await createStaffKiv(querystring, {
    phoneCallId: call,
    callWebsiteRequest: linkParameters,
    searchByPrescription: prescription,
  });
  expect([KIV.localStorage.get("phoneCallId") === call, KIV.localStorage.has("searchByPrescription")]).toEqual([
    isSame,
    isSame,
  ]);
});

test("a patient's link belongs to a single phone call, and otherwise the latest ten phone calls are saved", async () => {
  const KIV = await createStaffKiv({ userid: "5" });
  // Has no effect on the phone call, because `userid` in the query string means that the app was
  // opened for one patient.
  startBooking(KIV);
  expect(KIV.localStorage.get("phoneCallId")).toBe("userid 5");
  KIV.querystring = {};
  for (let calls = 1; calls <= 12; calls++) {
    // Gives every round its own millisecond, since two calls with the same time would share an id.
    vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-02-04") + calls);
    KIV.localStorage.set("searchByPrescription", prescription);
    startBooking(KIV);
  }
  // The twelve switches archive the link's call and the first eleven new ones, while the twelfth
  // is current. Ten of these twelve are kept.
  expect(Object.keys(KIV.localStorage.get("archivedPhoneCalls") ?? {})).toHaveLength(10);
});
