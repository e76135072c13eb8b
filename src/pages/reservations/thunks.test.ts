/*
 * Runs the page's thunks against a store from `createReservationsStore` and a fake `KIV`, so that
 * each test decides what the platform answers and when. A request for the list stays pending in
 * `requests` until the test responds to it by its index, which makes late or overtaken responses
 * possible. Fetching a single appointment returns `detailResponse`, and a cancellation returns
 * what the test has queued in `cancel`. Results are read from the store, from `alerts` and from
 * the calls of `changePage`. `beforeEach` does not reset `detailResponse` and `sync`, so a test
 * that needs one of them must set it first.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import * as pageProblem from "../../core/navigation/error-page.ts";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { takePreloadedReservation } from "./detail/preloaded-reservation.ts";
import { getListQuery } from "./requests.ts";
import { createReservationsStore, setListUser } from "./store.ts";
import {
  cancelAppointment,
  fetchReservationList,
  loadReservationsIfNeeded,
  selectReservationById,
  waitForReservationsSync,
} from "./thunks.ts";

/**
 * The thunks treat a `result` of "OK" as a success; a response with another value takes the error
 * path, even if it contains a list.
 */
type ListResponse = { result: string; msg?: string; additional_data?: object; list?: ReservationFields[] };

const changePage = vi.fn();
const clearCache = vi.fn();
const cancel = vi.fn();
const alerts: { type?: string; msg?: string }[] = [];
/** Pending requests for the list: the user's id, and a function that responds. */
let requests: { userid: unknown; respond: (response: ListResponse) => void }[];
/**
 * The fake `KIV` reads this variable, `sync`, `isPortal` and `detailResponse` only when its
 * methods are called, so a test can still change them after `beforeEach` has built `KIV`.
 */
let isSynced: boolean;
let sync: Promise<unknown>;
let isPortal: boolean;
/** The response to a request for the list that searches one appointment in it. */
let detailResponse: Promise<object>;
let KIV: Kiv;

const createListResponse = (...reservations: ReservationFields[]): ListResponse => ({
  result: "OK",
  list: reservations,
});
/**
 * A timer callback runs after the pending promise callbacks, so chains of awaits on settled
 * promises have finished by then. While `setTimeout` is faked, this would wait until the test
 * advances the timers.
 */
const waitForPromises = () => new Promise((resolve) => setTimeout(resolve));

/**
 * Each call keeps its received appointments in its own closure, so a late response to one list
 * cannot overwrite the content of another.
 */
function createReservationList() {
  let receivedReservations: ReservationFields[] = [];
  return {
    fetch: (_: Kiv, { querystring }: { querystring: { userid: unknown } }) =>
      new Promise((resolve) => {
        const respond = (response: ListResponse) => {
          // Stores the appointments before the promise resolves, because `toJSON` may be read as
          // soon as it does. An error response without a list leaves an empty array.
          receivedReservations = response.list ?? [];
          resolve(response);
        };
        // Keeps requests in the order in which they were sent: `requests[0]` is the oldest one,
        // even if it is answered last.
        requests.push({ userid: querystring.userid, respond });
      }),
    toJSON: () => receivedReservations,
  };
}

beforeEach(() => {
  requests = [];
  alerts.length = 0;
  isSynced = false;
  isPortal = false;
  // The mocks are created once for the module, so their recorded calls must be cleared for
  // assertions such as `toHaveBeenCalledOnce` to count the calls of one test only.
  vi.clearAllMocks();
  KIV = fakeKiv({
    changePage,
    log: vi.fn(),
    // With another page name, the thunks would drop the response for a single appointment and show
    // no error page for a failed list.
    getCurrentPage: () => "reservations",
    clearResponseCacheItemsByJsonFn: clearCache,
    // If this were true, `createReservationsStore` would not use the signed-in user's id, and
    // `userid` would be null in the tests that pass no id.
    isFromKEZ111: () => false,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    isLoggedIn: () => true,
    getLoggedUserId: () => "1",
    // Id 2 is the relative to whose list the portal test switches.
    getLoggedUserData: () => ({ id: "1", parents: { "2": "Leo" } }),
    getLoggedUserDataField: () => ({ "2": "Leo" }),
    config: { isPortalInstance: () => isPortal },
    ajaxRest: () => detailResponse,
    getCurrentRoute: () => "reservations",
    getLoggedUser: () => ({ isReservationsSynced: () => isSynced, notifyOnReservationsSynced: () => sync }),
    localStorage: createTestWindowStore(),
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert ?? {}) });
  KIV.reqres.setHandlers({
    "reservation:entities:new": createReservationList as never,
    "reservation:entity:new": (() => ({
      // Passes on the fields from `set` together with the reason, so that a test can check which
      // appointment was cancelled.
      set: (fields: object) => ({ cancel: (reason: string) => cancel(fields, reason) }),
    })) as never,
  });
});

it("fetches each person's list once, and ignores late responses for another person", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  // Not awaited, because the promise settles only after the test has responded to the request.
  dispatch(loadReservationsIfNeeded(KIV));
  dispatch(setListUser("2"));
  dispatch(loadReservationsIfNeeded(KIV));
  expect(requests.map(({ userid }) => userid)).toEqual(["1", "2"]);
  requests[1]?.respond(createListResponse({ resid: "20" }));
  await waitForPromises();
  // The answer for person 1 arrives last. By then `fetchParams` holds the query for person 2, so
  // `fetchReservationList` returns before it changes the state, and appointment 20 stays in the
  // list.
  requests[0]?.respond(createListResponse({ resid: "10" }));
  await waitForPromises();
  expect(getState().reservations).toMatchObject({ requesting: false, data: [{ resid: "20" }] });

  // The list for person 2 is loaded and its query matches the current user, so nothing is
  // requested. Appointment 20 is selected from the loaded data.
  await dispatch(loadReservationsIfNeeded(KIV, false, "20"));
  expect(requests).toHaveLength(2);
  expect(getState().reservation).toEqual({ resid: "20" });

  // Switching the person empties the list. The failed request therefore leaves nothing to show,
  // which leads to the error page. The alert appears as well, because the response has no
  // exception code for a lost connection.
  dispatch(setListUser("3"));
  dispatch(loadReservationsIfNeeded(KIV));
  const showFailedPage = vi.spyOn(pageProblem, "showErrorPage").mockImplementation(() => {});
  requests[2]?.respond({ result: "ERROR", msg: "Not allowed" });
  await waitForPromises();
  expect(showFailedPage).toHaveBeenCalledOnce();
  expect(getState().reservations).toMatchObject({ requesting: false, data: [] });
  expect(alerts).toEqual([{ type: "danger", msg: "Not allowed" }]);
});

it("shows an appointment from another page without a request, and fetches the list later", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  // The store starts with `notFetch` set, so this call only selects appointment 5 and then clears
  // the flag. The next call can send a request again.
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  expect([requests.length, getState().reservation]).toEqual([0, { resid: "5" }]);
  // A single appointment is not a complete list, so a failed request must still show the error page.
  void dispatch(fetchReservationList(KIV, undefined, true));
  requests[0]?.respond({ result: "ERROR" });
  await waitForPromises();
  // Without an id to select, one passed-on appointment does not count as a loaded list, so this
  // sends a request and shows the spinner. Both are needed for the error page while `data` still
  // has one entry.
  dispatch(loadReservationsIfNeeded(KIV));
  const showFailedPage = vi.spyOn(pageProblem, "showErrorPage").mockImplementation(() => {});
  requests[1]?.respond({ result: "ERROR" });
  await waitForPromises();
  expect(showFailedPage).toHaveBeenCalledOnce();
});

it("takes only the requested appointment from storage", () => {
  const getRemainingKeys = () => Object.keys(KIV.localStorage.attributes);
  KIV.localStorage.set({
    from_summary_reservation: 1,
    last_reservation_added: { resid: "5" },
    last_reservation_added_checkin_configs: { clinic: { showCheckinCode: 1 } },
    last_reservation_modified: { resid: "6" },
  });
  expect(takePreloadedReservation(KIV, "5")).toMatchObject({
    reservation: { resid: "5" },
    checkinConfigs: { clinic: {} },
  });
  expect(getRemainingKeys()).toEqual(["last_reservation_modified"]);
  // Id 7 matches neither stored appointment. The result is undefined, but the remaining entry is
  // removed all the same, so it cannot turn up on a later visit.
  expect(takePreloadedReservation(KIV, "7")).toBeUndefined();
  expect(getRemainingKeys()).toEqual([]);
});

it("fetches an appointment that is not in the list, and explains why it cannot be shown if the request fails", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  detailResponse = Promise.resolve({ result: "OK", return: { results: [{ resid: "9", memberid: "2" }] } });
  await dispatch(selectReservationById(KIV, "9"));
  expect(getState().reservation).toMatchObject({ resid: "9" });

  detailResponse = Promise.resolve({ result: "ERROR", msg: "Not found" });
  await dispatch(selectReservationById(KIV, "8"));
  // Appointment 8 is not the one on the page, so the refusal leads back to the list. The alert
  // joins the platform's text with two hints, because `isOneTimeUser` returns false; a one-time
  // user would get a single, different hint.
  const alert = { type: "warning", msg: "Not found Kiv Link Of Another Account Kiv Link Of Visit Alone" };
  expect(changePage).toHaveBeenCalledExactlyOnceWith("reservations", null, { replace: true, alert });
  const lateSelection = dispatch(selectReservationById(KIV, "8"));
  // The thunk checks the page after its request, so changing the page before awaiting the result
  // is early enough. The count of `changePage` calls must stay at one.
  KIV.getCurrentPage = () => "search";
  await lateSelection;
  expect(changePage).toHaveBeenCalledOnce();
});

// Each row gives extra fields of the shown appointment, the response to fetching it again, and the
// expected alert. Only an "ERROR" without an exception code counts as deleted, and an appointment
// that is already cancelled stays open even then.
it.each([
  [
    "leaves the page if the clinic has deleted the appointment",
    {},
    { result: "ERROR", msg: "Not found" },
    "Kiv Visit Removed",
  ],
  [
    "keeps showing a cancelled appointment that the clinic deletes",
    { is_pending: 3 },
    { result: "ERROR", msg: "Not found" },
    undefined,
  ],
  [
    "keeps showing an appointment that cannot be fetched without a connection",
    {},
    { result: "ERROR", exception: "NO_ANSWER" },
    undefined,
  ],
  [
    "keeps showing an appointment that cannot be fetched without a new sign-in",
    {},
    { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" },
    undefined,
  ],
])("%s", async (_, fields, response, expectedAlert) => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", ...fields } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  detailResponse = Promise.resolve(response);
  dispatch(fetchReservationList(KIV, undefined, true));
  // The refreshed list contains only appointment 6, while the page shows 5. The thunk therefore
  // fetches 5 separately and receives `detailResponse`, which decides whether the page stays open.
  requests[0]?.respond(createListResponse({ resid: "6" }));
  await waitForPromises();
  expect(getState().reservations.data).toHaveLength(1);
  expect(changePage.mock.calls.map(([, , { alert }]) => alert.msg)).toEqual(expectedAlert ? [expectedAlert] : []);
});

it("requests the appointments of the whole family, unless the page has a selector for its members", () => {
  // Calls `getListQuery` anew each time, because the query depends on the current answers of
  // `KIV`. Only the presence of the key is checked, not its value.
  const excludesRelatives = () => "exclude_relatives" in getListQuery(KIV, "1");
  expect(excludesRelatives()).toBe(false);
  isPortal = true;
  expect(excludesRelatives()).toBe(true);
  // Patients from the clinic's own booking page see no selector.
  KIV.isFromKEZ111 = () => true;
  expect(excludesRelatives()).toBe(false);
});

it("in a portal, a link to a family member's appointment switches to that member's list", async () => {
  isPortal = true;
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5" } });
  // The two ids differ on purpose: the list must switch to 2, the `portal_memberid`, and not to
  // 77.
  detailResponse = Promise.resolve({ result: "OK", return: [{ resid: "9", memberid: "77", portal_memberid: "2" }] });
  dispatch(selectReservationById(KIV, "9"));
  await waitForPromises();
  expect(requests.map(({ userid }) => userid)).toEqual(["2"]);
  // Only the list contains a start time, so finding it in the selected appointment proves that the
  // selection was repeated from the new list after the switch.
  requests[0]?.respond(createListResponse({ resid: "9", startTime: "09:00" }));
  await waitForPromises();
  expect(getState()).toMatchObject({ userid: "2", reservation: { resid: "9", startTime: "09:00" } });
});

it("cancels an appointment, allows a new booking of the prescription and updates the list", async () => {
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
  // Refreshes silently after a change, so `requests[0]` below is this refresh. The appointment was
  // passed on to the store, so no earlier request exists.
  KIV.on("data:changed", () => void dispatch(fetchReservationList(KIV, undefined, true)));

  cancel.mockResolvedValueOnce({ result: "OK", msg: "Cancelled" });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  await waitForPromises();
  requests[0]?.respond(createListResponse({ ...reservation, is_pending: 3 }));
  await waitForPromises();
  expect(cancel).toHaveBeenLastCalledWith(reservation, "ill");
  expect(getState().reservation).toMatchObject({ resid: "5", is_pending: 3 });
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Cancelled" });
  // Only the cancelled activity 3 becomes bookable again, while activity 4 stays booked. The
  // chosen activity and the provider's session are removed, but the prescription code is kept for
  // the new booking.
  expect(KIV.localStorage.get("searchByPrescription")).toEqual({
    user_idnumber: "",
    prescription_code: "RX",
    activities: [
      { activityid: "3", booked: 0 },
      { activityid: "4", booked: 1 },
    ],
  });
  expect(clearCache.mock.calls.flat()).toEqual(["search_reservations", "reservations"]);
});

it("shows a cancelled appointment as cancelled even if the list cannot be refreshed", async () => {
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  cancel.mockResolvedValueOnce({ result: "OK", msg: "Cancelled" });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  await waitForPromises();
  requests[0]?.respond({ result: "ERROR", msg: "Not now" });
  await waitForPromises();
  // The appointment is held twice in the state, in the list and as the shown one.
  // `updateReservationFields` has to change both, or the page and the list would disagree.
  expect(getState()).toMatchObject({ reservation: { is_pending: 3 }, reservations: { data: [{ is_pending: 3 }] } });
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Cancelled" });
});

/**
 * The test above already uses this constant. That works because test callbacks run only after the
 * whole module has been evaluated.
 */
const reservation: ReservationFields = { resid: "5" };
const refusedResponse = { result: "ERROR", msg: "Too late" };
const noResponse = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" };
const exception = Promise.reject(undefined);
// Handles the rejection at once. Otherwise it would be reported as unhandled before the test that
// uses this promise starts.
exception.catch(() => {});

// Each row gives the result of the cancellation, the `is_pending` value that fetching the
// appointment returns afterwards, and the type of the expected alert. The fetched value decides: a
// refusal followed by 3 is reported as a success, but one followed by 0 as an error.
it.each([
  ["is refused", refusedResponse, 0, "danger"],
  ["is refused because an earlier attempt was successful", refusedResponse, 3, "success"],
  ["is stopped by an exception that the patient has seen", exception, 0, undefined],
  ["gets no response, but was successful", noResponse, 3, "success"],
  ["gets no response and was not successful", noResponse, 0, "warning"],
])("checks the appointment if a cancellation %s", async (_, cancellationResult, is_pending, expectedAlert) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { dispatch, getState } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  // `Promise.resolve` returns an existing promise unchanged, so `exception` still rejects, while
  // the plain responses become fulfilled promises.
  cancel.mockReturnValueOnce(Promise.resolve(cancellationResult));
  detailResponse = Promise.resolve({ result: "OK", return: [{ resid: "5", is_pending }] });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  // Runs the timers that fall due within 5000 ms and the promise callbacks between them, without
  // waiting in real time.
  await vi.advanceTimersByTimeAsync(5000);
  // Restores the real timer before the assertions, because a failed one would otherwise leave it
  // faked, and `waitForPromises` would hang in later tests.
  vi.useRealTimers();
  expect(getState()).toMatchObject({ reservation: { is_pending }, reservations: { requesting: false } });
  expect(alerts.map(({ type }) => type)).toEqual(expectedAlert ? [expectedAlert] : []);
});

it("detects a successful cancellation without a response while another person's list is open", async () => {
  const { dispatch } = createReservationsStore(KIV, "1", { reservation: { resid: "5", is_pending: 0 } });
  await dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  cancel.mockResolvedValueOnce(noResponse);
  detailResponse = Promise.resolve({ result: "OK", return: [{ resid: "5", is_pending: 3 }] });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  // Removes appointment 5 from the list and from the page while its cancellation is running. The
  // outcome must therefore come from fetching the appointment, not from the store.
  dispatch(setListUser("2"));
  await waitForPromises();
  requests[0]?.respond(createListResponse({ resid: "20" }));
  await waitForPromises();
  expect(alerts.at(-1)).toMatchObject({ type: "success", msg: "Kiv Cancellation Arrived" });
});

it("keeps showing an appointment that was opened during another one's cancellation", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  const bothReservations = createListResponse({ resid: "5" }, { resid: "6" });
  dispatch(loadReservationsIfNeeded(KIV, false, "5"));
  requests[0]?.respond(bothReservations);
  await waitForPromises();
  cancel.mockResolvedValueOnce({ result: "OK" });
  dispatch(cancelAppointment(KIV, reservation, "ill"));
  // Appointment 6 is in the loaded list, so it is selected without a request, while the
  // cancellation of 5 is still pending.
  dispatch(selectReservationById(KIV, "6"));
  await waitForPromises();
  requests[1]?.respond(bothReservations);
  await waitForPromises();
  // The exact comparison also shows that the cancellation has not written its fields into
  // appointment 6.
  expect(getState().reservation).toEqual({ resid: "6" });
});

async function leavePage() {
  // Delays the event until `waitForReservationsSync` has added its listener, because `waitForSync`
  // is called before the thunk is dispatched. The error then has the type of a timeout, so only
  // the recorded departure prevents the error alert.
  await undefined;
  window.dispatchEvent(new Event("hashchange"));
  throw { type: "maxExecutionTime" };
}

// The rows contain functions instead of promises, so that a rejection arises only when its own
// test runs. The warning is shown at the start in each case, and stays the last alert if nothing
// else is reported.
it.each([
  ["succeeds, fetches the list", () => Promise.resolve(), 1, "success"],
  ["takes too long, shows an error", () => Promise.reject({ type: "maxExecutionTime" }), 0, "danger"],
  ["ends after the user has left the page, only shows a warning", leavePage, 0, "warning"],
  ["fails, shows a warning", () => Promise.reject({}), 0, "warning"],
])(
  "if the synchronisation with the clinic's own system %s",
  async (_, waitForSync, expectedRequests, expectedAlert) => {
    sync = waitForSync();
    const { dispatch } = createReservationsStore(KIV);
    dispatch(waitForReservationsSync(KIV));
    await waitForPromises();
    expect([requests.length, alerts.at(-1)?.type]).toEqual([expectedRequests, expectedAlert]);
  },
);

it("saves the settings that are sent with the list", async () => {
  const { dispatch, getState } = createReservationsStore(KIV);
  dispatch(fetchReservationList(KIV));
  const kiv_configurations = { clinic: { confirmable_time_frame: 48 } };
  const checkin = { clinic: { showCheckinCode: 1 } };
  const additional_data = {
    kiv_configurations,
    checkin_reservation_additional_fields_configurations_by_instance: checkin,
  };
  requests[0]?.respond({ ...createListResponse(), additional_data });
  await waitForPromises();
  // The check-in settings are expected in their own field of the state, where appointments from
  // other pages bring theirs, too. An empty list counts as a success and does not prevent the
  // settings from being saved.
  expect(getState()).toMatchObject({ additionalData: { kiv_configurations }, checkinConfigs: checkin });
});
