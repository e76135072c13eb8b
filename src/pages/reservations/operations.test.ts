/*
 * Runs the reservation operations against a real store and a faked `KIV`. Each list request waits
 * in `requests` until the test answers it, so a test decides the order in which answers arrive.
 * Single appointments are answered by `reading`, cancellations by `cancel` and the sync check by
 * `sync`, which a test sets before the operation that asks for them. Most tests follow one
 * pattern: dispatch, answer, await `settled()`, then compare the store, the alerts and the calls.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import * as pageProblem from "../../core/navigation/page-problem.ts";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { takeSeed } from "./detail/seed.ts";
import {
  cancelAppointment,
  fetchReservationList,
  loadReservationsIfNeeded,
  selectReservationById,
  waitForReservationsSync,
} from "./operations.ts";
import { createReservationsStore, setUser } from "./store.ts";

type Answer = { result: string; msg?: string; additional_data?: object; list?: ReservationFields[] };

/**
 * These mocks are shared by all tests; `clearAllMocks` in `beforeEach` resets their calls, so
 * counts hold for one test only. The same goes for the spies on `showFailedPage`, which are not
 * restored.
 */
const changePage = vi.fn();
const dropped = vi.fn();
const cancel = vi.fn();
const alerts: { type?: string; msg?: string }[] = [];
/** Waiting list requests: whose they are, and how to answer them. */
let requests: { userid: unknown; answer: (answer: Answer) => void }[];
/**
 * The fakes read these variables when they are called, not when they are built, so a test can
 * still change them after `beforeEach` has run.
 */
let isSynced: boolean;
let sync: Promise<unknown>;
let isPortal: boolean;
/** What the platform answers to whoever asks for one appointment. */
let reading: Promise<object>;
let KIV: Kiv;

/**
 * Without arguments this is a successful answer with an empty list, which is not the same as a
 * failed one.
 */
const listOf = (...reservations: ReservationFields[]): Answer => ({ result: "OK", list: reservations });
/**
 * A timer callback runs only after the queued promise steps, so awaiting this lets an operation
 * continue until it waits for something new. It needs the real `setTimeout`.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/**
 * Stands in for the platform's list collection: `fetch` stays pending until the test calls
 * `answer`, and `toJSON` then returns the answered list. Each collection keeps its own `received`,
 * so a late answer to one request cannot alter the list of another.
 */
function reservationList() {
  let received: ReservationFields[] = [];
  return {
    fetch: (_: Kiv, { querystring }: { querystring: { userid: unknown } }) =>
      new Promise((resolve) => {
        const answer = (given: Answer) => {
          received = given.list ?? [];
          resolve(given);
        };
        // Tests look at `requests` right after a dispatch, without awaiting anything, so they
        // count on the request going out in the same turn.
        requests.push({ userid: querystring.userid, answer });
      }),
    toJSON: () => received,
  };
}

beforeEach(() => {
  requests = [];
  alerts.length = 0;
  isSynced = false;
  isPortal = false;
  vi.clearAllMocks();
  KIV = fakeKiv({
    changePage,
    log: vi.fn(),
    getCurrentPage: () => "reservations",
    clearResponseCacheItemsByJsonFn: dropped,
    isFromKEZ111: () => false,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    isLoggedIn: () => true,
    getLoggedUserId: () => "1",
    // Makes person "2" a relative of the logged-in user "1". An id such as "77" belongs to nobody
    // here.
    getLoggedUserData: () => ({ id: "1", parents: { "2": "Leo" } }),
    getLoggedUserDataField: () => ({ "2": "Leo" }),
    config: { isPortalInstance: () => isPortal },
    ajaxRest: () => reading,
    getCurrentRoute: () => "reservations",
    getLoggedUser: () => ({ isReservationsSynced: () => isSynced, notifyOnReservationsSynced: () => sync }),
    localStorage: windowStore(),
  });
  // Alerts are recorded in order instead of shown, so `alerts.at(-1)` is the latest one.
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert ?? {}) });
  KIV.reqres.setHandlers({
    "reservation:entities:new": reservationList as never,
    "reservation:entity:new": (() => ({
      // Joins the two steps, setting the fields and cancelling, into one call of the mock, so a
      // test can check both arguments together.
      set: (fields: object) => ({ cancel: (reason: string) => cancel(fields, reason) }),
    })) as never,
  });
});

it("fetches a person's list once, and shows nobody else's appointments after a quick change of relative", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  dispatch(loadReservationsIfNeeded(KIV));
  dispatch(setUser("2"));
  dispatch(loadReservationsIfNeeded(KIV));
  expect(requests.map(({ userid }) => userid)).toEqual(["1", "2"]);
  // The second request is answered first. When the answer for "1" arrives, the store's
  // `fetchParams` already belong to the request for "2", so the late list is dropped.
  requests[1]?.answer(listOf({ resid: "20" }));
  await settled();
  requests[0]?.answer(listOf({ resid: "10" }));
  await settled();
  expect(getState().reservations).toMatchObject({ requesting: false, data: [{ resid: "20" }] });

  // The list of "2" is already loaded, so "20" is selected from it and the number of requests
  // stays at two.
  await dispatch(loadReservationsIfNeeded(KIV, false, "20"));
  expect(requests).toHaveLength(2);
  expect(getState().reservation).toEqual({ resid: "20" });

  dispatch(setUser("3"));
  dispatch(loadReservationsIfNeeded(KIV));
  const failedPage = vi.spyOn(pageProblem, "showFailedPage").mockImplementation(() => {});
  requests[2]?.answer({ result: "ERROR", msg: "Not allowed" });
  await settled();
  // Nothing is left to show for person "3", so the failed page opens. The answer carries a message
  // and no `NO_ANSWER` code, so the alert appears as well.
  expect(failedPage).toHaveBeenCalledOnce();
  expect(getState().reservations).toMatchObject({ requesting: false, data: [] });
  expect(alerts).toEqual([{ type: "danger", msg: "Not allowed" }]);
});

it("shows an appointment that was handed over without a request, and fetches the list only afterwards", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  expect([requests.length, getState().reservation]).toEqual([0, { resid: "5" }]);
  // Alone it is no list, whatever could not be fetched before.
  void dispatch(fetchReservationList(KIV, undefined, true));
  requests[0]?.answer({ result: "ERROR" });
  await settled();
  dispatch(loadReservationsIfNeeded(KIV));
  const failedPage = vi.spyOn(pageProblem, "showFailedPage").mockImplementation(() => {});
  requests[1]?.answer({ result: "ERROR" });
  await settled();
  expect(failedPage).toHaveBeenCalledOnce();
});

it("takes over only the appointment that was asked for", () => {
  const left = () => Object.keys(KIV.localStorage.attributes);
  KIV.localStorage.set({
    from_summary_reservation: 1,
    last_reservation_added: { resid: "5" },
    last_reservation_added_checkin_configs: { clinic: { showCheckinCode: 1 } },
    last_reservation_modified: { resid: "6" },
  });
  // Asking for "5" uses up the three entries that belong to the added reservation and leaves the
  // modified one, "6". Asking for "7" matches nothing, yet removes that entry too, so it cannot
  // turn up later.
  expect(takeSeed(KIV, "5")).toMatchObject({ reservation: { resid: "5" }, checkinConfigs: { clinic: {} } });
  expect(left()).toEqual(["last_reservation_modified"]);
  expect(takeSeed(KIV, "7")).toBeUndefined();
  expect(left()).toEqual([]);
});

it("reads an appointment that the list lacks, and says why one cannot be shown", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  // Here the appointment sits in `return.results`, while other tests put it directly in `return`;
  // both forms have to be read.
  reading = Promise.resolve({ result: "OK", return: { results: { resid: "9", memberid: "2" } } });
  await dispatch(selectReservationById(KIV, "9"));
  expect(getState().reservation).toMatchObject({ resid: "9" });

  reading = Promise.resolve({ result: "ERROR", msg: "Not found" });
  await dispatch(selectReservationById(KIV, "8"));
  // The platform's message comes first, followed by the two hints for users with an account,
  // joined by spaces. Here the texts are the translation keys themselves.
  const alert = { type: "warning", msg: "Not found Kiv Link Of Another Account Kiv Link Of Visit Alone" };
  expect(changePage).toHaveBeenCalledExactlyOnceWith("reservations", null, { replace: true, alert });
  // The page changes while the answer is still on its way. The operation checks the current page
  // after its await and stops, so `changePage` keeps its single call from before.
  const late = dispatch(selectReservationById(KIV, "8"));
  KIV.getCurrentPage = () => "search";
  await late;
  expect(changePage).toHaveBeenCalledOnce();
});

// Each row gives the extra fields of the open appointment, the answer to reading it again, and the
// expected message. Only a plain error for an appointment that is not yet cancelled leads away; an
// answer with an `exception` code says nothing about the appointment, so the page stays.
it.each([
  ["the clinic has removed", {}, { result: "ERROR", msg: "Not found" }, "Kiv Visit Removed"],
  ["was cancelled before", { is_pending: 3 }, { result: "ERROR", msg: "Not found" }, undefined],
  ["nobody can ask about", {}, { result: "ERROR", exception: "NO_ANSWER" }, undefined],
  [
    "only its own person may see, who is to sign in again",
    {},
    { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" },
    undefined,
  ],
])("leaves the page of an appointment that is gone, and of no other: one that %s", async (_, fields, answer, told) => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", ...fields } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  reading = Promise.resolve(answer);
  dispatch(fetchReservationList(KIV, undefined, true));
  // The new list lacks the open appointment "5", which makes the operation read it on its own.
  // That is why `reading` is set beforehand.
  requests[0]?.answer(listOf({ resid: "6" }));
  await settled();
  expect(getState().reservations.data).toHaveLength(1);
  expect(changePage.mock.calls.map(([, , { alert }]) => alert.msg)).toEqual(told ? [told] : []);
});

it("turns on a portal to the relative whose appointment a message leads to", async () => {
  isPortal = true;
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  // `portal_memberid` decides whose appointment it is: "2" is a relative, "77" is not. As "2"
  // differs from the current person "1", the store switches to "2" and that person's list is
  // fetched.
  reading = Promise.resolve({ result: "OK", return: { resid: "9", memberid: "77", portal_memberid: "2" } });
  dispatch(selectReservationById(KIV, "9"));
  await settled();
  expect(requests.map(({ userid }) => userid)).toEqual(["2"]);
  requests[0]?.answer(listOf({ resid: "9", startTime: "09:00" }));
  await settled();
  // The start time occurs only in the list's answer, so it proves that the selected record came
  // from the list and not from the single read.
  expect(getState()).toMatchObject({ userid: "2", reservation: { resid: "9", startTime: "09:00" } });
});

it("cancels, makes room for a new booking of the prescription and shows the new list", async () => {
  KIV.localStorage.set("searchByPrescription", {
    user_idnumber: "",
    activityid: "3",
    providerSessionId: "p",
    prescription_code: "RX",
    activities: [
      { activityid: "3", booked: 1 },
      { activityid: "4", booked: 1 },
    ],
  });
  const reservation = { resid: "5", activityid: "3" };
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  // Plays the part of the page, which fetches the list quietly when a change is announced.
  KIV.on("data:changed", () => void dispatch(fetchReservationList(KIV, undefined, true)));

  cancel.mockResolvedValueOnce({ result: "OK", msg: "Cancelled" });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  await settled();
  requests[0]?.answer(listOf({ ...reservation, is_pending: 3 }));
  await settled();
  expect(cancel).toHaveBeenLastCalledWith(reservation, "ill");
  expect(getState().reservation).toMatchObject({ resid: "5", is_pending: 3 });
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Cancelled" });
  // Only the booked mark of the cancelled activity "3" goes from 1 to 0; "4" stays booked. The
  // chosen activity and the provider session are removed, while the prescription code stays for a
  // new search.
  expect(KIV.localStorage.get("searchByPrescription")).toEqual({
    user_idnumber: "",
    prescription_code: "RX",
    activities: [
      { activityid: "3", booked: 0 },
      { activityid: "4", booked: 1 },
    ],
  });
  expect(dropped.mock.calls.flat()).toEqual(["search_reservations", "reservations"]);
});

it("shows a cancelled appointment as cancelled also when the new list does not come", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  cancel.mockResolvedValueOnce({ result: "OK", msg: "Cancelled" });
  dispatch(cancelAppointment(KIV, visit, "ill"));
  await settled();
  requests[0]?.answer({ result: "ERROR", msg: "Not now" });
  await settled();
  // Both the open appointment and its row in the list go from 0 to 3. The operation writes this
  // itself once the cancellation is known to be made, without relying on a new list.
  expect(getState()).toMatchObject({ reservation: { is_pending: 3 }, reservations: { data: [{ is_pending: 3 }] } });
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Cancelled" });
});

/**
 * Used by a test further up as well, which works because test bodies run only after the whole
 * module has been evaluated.
 */
const visit: ReservationFields = { resid: "5" };
const refusal = { result: "ERROR", msg: "Too late" };
/**
 * Unlike a refusal, this leaves open whether the cancellation was carried out, so the two must be
 * told apart by the `exception` code.
 */
const silence = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" };
const exception = Promise.reject(undefined);
// The promise is rejected as soon as it is created, long before a test uses it. This handler keeps
// it from being reported as an unhandled rejection.
exception.catch(() => {});

// Each row gives the outcome of the cancellation, the status that a later read returns, and the
// type of the one expected alert. The status read afterwards decides: a refusal with 3 counts as a
// success, with 0 as a failure, and silence with 0 ends in a warning.
it.each([
  ["refused", refusal, 0, "danger"],
  ["refused because an earlier try had arrived", refusal, 3, "success"],
  ["stopped by an exception, which the patient knows of", exception, 0, undefined],
  ["unanswered, and carried out", silence, 3, "success"],
  ["unanswered, and never carried out", silence, 0, "warning"],
])("looks the appointment up when a cancellation is %s", async (_, outcome, is_pending, told) => {
  // Only `setTimeout` is faked, so the five seconds advanced below let any waiting between the
  // lookups pass at once. The real timer has to come back afterwards, or `settled()` in later
  // tests would never resolve.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  // `Promise.resolve` wraps the plain answers and hands back an existing promise unchanged, so the
  // rejected one still rejects.
  cancel.mockReturnValueOnce(Promise.resolve(outcome));
  reading = Promise.resolve({ result: "OK", return: { resid: "5", is_pending } });
  dispatch(cancelAppointment(KIV, visit, "ill"));
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(getState()).toMatchObject({ reservation: { is_pending }, reservations: { requesting: false } });
  expect(alerts.map(({ type }) => type)).toEqual(told ? [told] : []);
});

it("finds a cancellation whose answer was lost also while another relative's list is open", async () => {
  const { dispatch } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  cancel.mockResolvedValueOnce(silence);
  reading = Promise.resolve({ result: "OK", return: { resid: "5", is_pending: 3 } });
  dispatch(cancelAppointment(KIV, visit, "ill"));
  // The person changes while the cancellation is still open. Its result must be reported all the
  // same, although the store now shows somebody else.
  dispatch(setUser("2"));
  await settled();
  requests[0]?.answer(listOf({ resid: "20" }));
  await settled();
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Kiv Cancellation Arrived" });
});

it("stays with the appointment that was opened while another one was being cancelled", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  const both = listOf({ resid: "5" }, { resid: "6" });
  dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  requests[0]?.answer(both);
  await settled();
  cancel.mockResolvedValueOnce({ result: "OK" });
  dispatch(cancelAppointment(KIV, visit, "ill"));
  dispatch(selectReservationById(KIV, "6"));
  await settled();
  requests[1]?.answer(both);
  await settled();
  // The exact comparison also shows that the cancelled status of "5" was not written onto "6".
  expect(getState().reservation).toEqual({ resid: "6" });
});

async function leftPage() {
  // The test calls this before it dispatches the operation, and the listener for `hashchange` is
  // added only during that dispatch. The await postpones the event until then; without it the
  // event would be missed and the timeout would raise the "danger" alert.
  await undefined;
  window.dispatchEvent(new Event("hashchange"));
  throw { type: "maxExecutionTime" };
}

// Each row gives how the wait ends, the number of list requests and the type of the last alert.
// "warning" is the notice from the start of the wait, so it means that nothing was said
// afterwards.
it.each([
  ["when all have arrived", () => Promise.resolve(), 1, "success"],
  ["unless they take too long", () => Promise.reject({ type: "maxExecutionTime" }), 0, "danger"],
  ["without a word of it on the next page", leftPage, 0, "warning"],
  ["unless the question fails, which is no news", () => Promise.reject({}), 0, "warning"],
])("waits for the clinic's own appointments and fetches the list %s", async (_, outcome, fetched, told) => {
  sync = outcome();
  const { dispatch } = createReservationsStore(KIV);
  dispatch(waitForReservationsSync(KIV));
  await settled();
  expect([requests.length, alerts.at(-1)?.type]).toEqual([fetched, told]);
});

it("reads the settings that come with the list", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  dispatch(fetchReservationList(KIV));
  const kiv_configurations = { clinic: { confirmable_time_frame: 48 } };
  const checkin = { clinic: { showCheckinCode: 1 } };
  const additional_data = {
    kiv_configurations,
    checkin_reservation_additional_fields_configurations_by_instance: checkin,
  };
  // The list is empty, yet its settings must still reach the store: the general ones go to
  // `additionalData`, those for the check-in to `checkinConfigs`.
  requests[0]?.answer({ ...listOf(), additional_data });
  await settled();
  expect(getState()).toMatchObject({ additionalData: { kiv_configurations }, checkinConfigs: checkin });
});
