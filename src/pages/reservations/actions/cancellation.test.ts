/*
 * Checks the texts shown before a cancellation, the notice period, the outcome of a request to the
 * clinic and the list of reasons. The tests share one fake `KIV`, whose settings and phrases are
 * set again before each test. The clock stands at noon on 15 June 2026, and the expected refunds
 * and deadlines are counted from there. Responses come from `ajaxRest`, and messages to the
 * patient end up in `alert`.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { fetchCancellationReasons } from "../../../records/cancellation-reasons.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { createReservationsStore } from "../store.ts";
import { cancelAppointmentAction } from "./cancel.tsx";
import { cancelOrRequestCancellation, getCancellationText } from "./cancellation.ts";

const ajaxRest = vi.fn();
const alert = vi.fn();
/**
 * Looked up by name at the time of each call, so a test can assign a new object although `KIV` was
 * created earlier.
 */
let settings: Record<string, unknown>;
const KIV = fakeKiv({
  ajaxRest,
  log: vi.fn(),
  environment: "production",
  isAdminLoggedIn: () => false,
  isFromKEZ111: () => false,
  getLoggedUserId: () => "1",
  localStorage: createTestWindowStore({}, "1"),
  config: { getInstanceConfig: (name: string) => settings[name], getCurrencySymbol: () => "€" },
});
// Routes the alert command to the mock, so that tests can count the messages and read their type.
KIV.commands.setHandlers({ "KIV:alert": alert });

/**
 * Phrases with placeholders reveal the values that the code passes in. A phrase without an entry
 * appears as its key, which is why some expected texts are keys such as "Deferred Email Canc
 * Alert".
 */
const phrases = {
  "Kiv Total Refund Within Dialog": "within %{0} %{1} %{2} %{3}",
  "Kiv Refund Time 0 Dialog": "always %{0} %{1}",
  "Kiv Refund Percent 0 Dialog": "nothing",
  "Delete Bundle Confirmation": "and %{0} others",
};

beforeEach(() => {
  // Months count from 0 in `Date`, so 5 is June.
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  // Forgets earlier calls, because the tests check exact call counts and read the first call of
  // `ajaxRest`.
  vi.clearAllMocks();
  settings = { dateFormat: "eu", timeFormat: 24 };
  extendPhrases(phrases);
});
afterEach(() => void vi.useRealTimers());

/**
 * The step that applies depends on the hours left. At noon on 15 June, 16 June at 18:00 is 30
 * hours away: too late for the step of 48, in time for the step of 24, so 50 percent is refunded.
 */
const refund_cancel_policy = [
  { cancellation_advance: "48", refund_percent: 100 },
  { cancellation_advance: "24", refund_percent: 50 },
  { cancellation_advance: "0", refund_percent: 0 },
];
/**
 * Half of 80.90 is 40.45, and the step of 24 hours ends on 15 June at 18:00. Moving the start to
 * 06:00 leaves 18 hours, so only the step with 0 percent remains.
 */
const basePaidReservation: ReservationFields = {
  start_date: "16/06/2026",
  startTime: "18:00",
  price_end: "80.90",
  payment_status: 5,
  onlineReservationPaymentRefund: 1,
  refund_cancel_policy,
};

const question = '<div class="qv-text-bold">Delete?</div>';

// Each case changes the few fields that matter. The refund text comes first and is left out when
// there is nothing to say, as for the unpaid appointment. A cancellation on request replaces the
// question by instructions. The bundle lists three appointments including this one, hence "2
// others".
it.each<[string, ReservationFields, string]>([
  [
    "the exact refund and its deadline",
    basePaidReservation,
    `within 50 €\u00a040.45 15/06/2026 18:00<br><br>${question}`,
  ],
  ["no refund after the deadline", { ...basePaidReservation, startTime: "06:00" }, `nothing<br><br>${question}`],
  ["no refund for an unpaid appointment", { ...basePaidReservation, payment_status: null }, question],
  [
    "a refund by the clinic if the patient has paid there, and how to ask the clinic to cancel",
    { ...basePaidReservation, payment_mode: 5, deferred_cancel_enabled: 2 },
    "KIV Patient Manual Refund Policy<br><br>Deferred Email Canc Alert",
  ],
  ["the other appointments of a bundle", { bundle_set_info: [{}, {}, {}] }, "and 2 others"],
  ["a request to the clinic", { deferred_cancel_enabled: 2 }, "Deferred Email Canc Alert"],
  [
    "a cancellation on the clinic's own page",
    { deferred_cancel_enabled: 2, deferred_cancel_url: "clinic.example" },
    "Deferred Url Canc Alert",
  ],
])("explains the consequences of a cancellation: %s", (_, reservation, text) => {
  // Without the third argument the list of the patient's appointments is empty, so no text about
  // other appointments can come from it.
  expect(getCancellationText(KIV, reservation)).toBe(text);
});

it("explains that the whole bundle is cancelled, and what happens to the money", () => {
  extendPhrases({ "Kiv Cancelled Too Paid": "%{0} too", "Kiv Cancelled Too Refund": "with %{0}" });
  const bundleFields = { bundle_setid: "S1", bundle_set_info: [{}, {}] };
  const paidReservation = { ...basePaidReservation, ...bundleFields, resid: "1", activityTitle: "X-ray" };
  // Has no refund of its own, so its text starts with the other appointments. It is also missing
  // from the first appointment's text, because only paid ones are described.
  const unpaidReservation = { ...paidReservation, resid: "2", payment_status: null };
  const reservationPaidAtClinic = { ...paidReservation, resid: "4", activityTitle: "Scan", payment_mode: 5 };
  // Is paid as well, but belongs to another bundle, so it must not turn up in either text.
  const reservationOfOtherBundle = { ...paidReservation, resid: "3", bundle_setid: "S2" };
  const allReservations = [paidReservation, unpaidReservation, reservationPaidAtClinic, reservationOfOtherBundle];
  // Each appointment leaves itself out by its `resid`: the first names only the scan, the second
  // names both the X-ray and the scan. "and 1 others" is counted from the two entries of
  // `bundle_set_info`, not from the list.
  expect(
    [paidReservation, unpaidReservation].map((reservation) =>
      getCancellationText(KIV, reservation, allReservations).split("<br><br>"),
    ),
  ).toEqual([
    ["within 50 €\u00a040.45 15/06/2026 18:00", "Scan too KIV Patient Manual Refund Policy", "and 1 others"],
    ["X-ray too with €\u00a040.45", "Scan too KIV Patient Manual Refund Policy", "and 1 others"],
  ]);
});

it("explains that the slot stays booked that was offered in place of the cancelled one", () => {
  extendPhrases({ "Wait Swap Offer Stays": "%{0} stays" });
  // The offer points to the appointment it was made for through `replaceable_resid`, so the text
  // is expected for appointment 7 and not for 9.
  const offeredReservation = {
    resid: "8",
    replaceable_resid: "7",
    is_pending: 0,
    start_date: "16/06/2026",
    startTime: "09:00",
  };
  const texts = [{ resid: "7" }, { resid: "9" }].map((reservation) =>
    getCancellationText(KIV, reservation, [offeredReservation]),
  );
  expect(texts.map((text) => /16 June, 09:00 stays/.test(text))).toEqual([true, false]);
});

it("shows the deadline in the clinic's time zone", () => {
  settings = { ...settings, timeZone: "America/New_York" };
  // The deadline is 24 hours before the start, so on the clinic's clock it shows the same time one
  // day earlier.
  expect(getCancellationText(KIV, { ...basePaidReservation, startTime: "17:00" })).toContain(
    "within 50 €\u00a040.45 15/06/2026 17:00",
  );
});

// Noon plus 24 hours is noon on 16 June: 11:00 is 23 hours away and refused, 13:00 is 25 hours
// away and accepted. The last case gives the notice as text and starts one minute from now.
it.each([
  [24, "16/06/2026", "11:00", false],
  [24, "16/06/2026", "13:00", true],
  ["0", "15/06/2026", "12:01", true],
])(
  "on 15/06/2026 at 12:00, with %s hours of notice, an appointment on %s at %s can be cancelled: %s",
  (advance, start_date, startTime, canCancel) => {
    settings = { ...settings, resCancelMinAdvance: advance };
    const openDialog = vi.fn();
    // Passes only the fields that this path needs; `as never` keeps the type check from asking for
    // the rest.
    cancelAppointmentAction.run?.({ KIV, reservation: { start_date, startTime }, openDialog } as never);
    // Comparing both counts proves that exactly one of dialog and alert appeared.
    expect([openDialog.mock.calls.length, alert.mock.calls.length]).toEqual(canCancel ? [1, 0] : [0, 1]);
  },
);

// An empty response counts as accepted, because the sending code turns it into an OK result.
it.each([
  ["is accepted", { result: "OK" }, "success"],
  ["is accepted with an empty response", {}, "success"],
  ["is refused", { result: "ERROR", msg: "No" }, "danger"],
  ["gets no response", { result: "ERROR", exception: "NO_ANSWER", msg: "Not reachable" }, "warning"],
])("shows the actual result of a cancellation request that %s", async (_, response, type) => {
  ajaxRest.mockResolvedValue(response);
  const { dispatch } = createReservationsStore(KIV);
  // This value with no `deferred_cancel_url` leads to the request, rather than to a direct
  // cancellation or the clinic's page.
  const reservation = { resid: "5", activityid: "3", deferred_cancel_enabled: 2 };
  await dispatch(cancelOrRequestCancellation(KIV, reservation, ""));
  expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
    searchPath: "activities/3/_apprequest",
    ajax: { options: { method: "POST" }, data: { request_type: "cancel_request", resid: "5" } },
  });
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type }));
});

it("offers the clinic's reasons, default reasons if it has none, and none after an error", async () => {
  const clinicReasons = [{ value: "1", label: "Ill" }];
  const responses = [{ result: "OK", return: clinicReasons }, { result: "OK", return: [] }, { result: "ERROR" }];
  // Queues one response for each call, so the three expectations below must stay in this order.
  for (const response of responses) ajaxRest.mockResolvedValueOnce(response);
  expect(await fetchCancellationReasons(KIV)).toEqual(clinicReasons);
  // The keys 0 to 10 give eleven default reasons, "Cancel 0" to "Cancel 10".
  expect((await fetchCancellationReasons(KIV)).map(({ value }) => value)).toEqual(
    [...Array(11).keys()].map((index) => `Cancel ${index}`),
  );
  expect(await fetchCancellationReasons(KIV)).toEqual([]);
});
