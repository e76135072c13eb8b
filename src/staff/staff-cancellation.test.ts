/*
 * Checks what staff read before they cancel an appointment, how many percent is refunded, and what
 * they see when the response to a cancellation is lost. The cases start from one paid appointment,
 * override a few of its fields and run against a fixed clock, so the time left before the visit
 * decides the refund tier. Phrases that are not registered here come back as their keys, which is
 * why many expected texts are keys.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { extendPhrases } from "../translations/translator.ts";
import { cancelAppointmentForPatient, getRefundPercent, getStaffCancellationTexts } from "./staff-cancellation.ts";

beforeEach(() => {
  // Months count from 0, so this is 15 June, noon. The appointment on 16 June at 18:00 is 30 hours
  // away and falls in the 24-hour tier, 50 percent. At 9:00 it is only 21 hours away, which leaves
  // the tier of 0 percent.
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  // These two phrases have placeholders, so the expected texts prove the values passed in: percent
  // and amount for the refund, the number of other appointments for the bundle.
  extendPhrases({
    "Kiv Total Refund Within Dialog: staff": "%{0} % %{1}",
    "Delete Bundle Confirmation Operator": "with %{0}",
  });
});
afterEach(() => void vi.useRealTimers());

const settings = { dateFormat: "eu", timeFormat: 24, enablePayByLink: 1, onlineReservationPaymentRefund: 1 };
const config = { getInstanceConfig: (name: string) => settings[name as "timeFormat"], getCurrencySymbol: () => "€" };

const paidAppointment: ReservationFields = {
  resid: "5",
  start_date: "16/06/2026",
  startTime: "18:00",
  price_end: "80.90",
  payment_status: "2",
  onlineReservationPaymentRefund: 1,
  is_partially_refundable: "1",
  refund_cancel_policy: [
    { cancellation_advance: 48, refund_percent: 100 },
    { cancellation_advance: 24, refund_percent: 50 },
    { cancellation_advance: 0, refund_percent: 0 },
  ],
};

test.each<[string, ReservationFields, string]>([
  ["half of the price", {}, "50 % €\u00a040.45"],
  [
    "nothing for a cancellation shortly before the appointment",
    { startTime: "9:00" },
    "Kiv Refund Percent 0 Dialog: staff",
  ],
  ["a payment that was made at the front desk", { payment_mode: 2 }, "Kiv Admin Manual Refund Policy"],
  [
    "nothing after a payment by link",
    { is_refundable: false, payment_method: "conekta" },
    "Conekta Pay Link Refund Policy Cancellation Admin",
  ],
])("staff are told that the patient gets back %s", (_, otherFields, text) => {
  // Index 1 is the refund text, because the question comes first and empty texts are filtered out.
  // Half of 80.90 gives 40.45.
  expect(getStaffCancellationTexts(fakeKiv({ config }), { ...paidAppointment, ...otherFields })[1]).toBe(text);
});

// With an empty `refund_cancel_policy`, 100 percent needs a received payment that was not made at
// the desk.
test.each<[number, string, ReservationFields]>([
  [50, "has refund tiers", {}],
  [100, "has no refund tiers and refunds the full price", { refund_cancel_policy: [] }],
  [0, "has received the payment at the desk", { refund_cancel_policy: [], payment_mode: 2 }],
  [0, "has received no payment", { refund_cancel_policy: [], payment_status: 0 }],
])("the refund is %i percent if the clinic %s", (percent, _, otherFields) => {
  expect(getRefundPercent(fakeKiv({ config }), { ...paidAppointment, ...otherFields })).toBe(percent);
});

test.each<[string, ReservationFields]>([
  ["without a payment", { resid: "5" }],
  ["before the payment has arrived", { ...paidAppointment, payment_status: 0 }],
  ["if the clinic has no refund tiers for the appointment", { ...paidAppointment, is_partially_refundable: undefined }],
])("staff see which other appointments are cancelled, but no refund %s", (_, fields) => {
  // The three entries include this appointment itself, so 3 - 1 = 2 others are announced. The list
  // of one text also proves that no refund text was added.
  const bundle = { ...fields, bundle_set_info: [{}, {}, {}] };
  expect(getStaffCancellationTexts(fakeKiv({ config }), bundle)).toEqual(["with 2"]);
});

test("staff see that an appointment is only an offer before they cancel it", () => {
  const replacementAppointment = { resid: "5", is_pending: 0, replaceable_resid: "7" };
  expect(getStaffCancellationTexts(fakeKiv({ config }), replacementAppointment)).toEqual([
    "<strong>Kiv Admin Cancel Offer</strong>",
  ]);
});

test.each([
  ["is not cancelled", 0, [0], "warning"],
  ["is cancelled", 4, [4], "success"],
  ["has an unknown state", undefined, [], "warning"],
])("after a lost response, staff see that the appointment %s", async (_, is_pending, shownStatuses, type) => {
  const alert = vi.fn();
  const KIV = fakeKiv({
    config,
    isLoggedIn: () => true,
    getLoggedUserId: () => "201",
    isAdminLoggedIn: () => true,
    localStorage: createTestWindowStore(),
    clearResponseCacheItemsByJsonFn: () => true,
    // The cancellation gets no response, so its outcome has to come from the record that
    // `ajaxRest` returns. If that fails too, `showAppointment` is not called.
    request: () => ({ set: () => ({ cancel: async () => ({ result: "ERROR", exception: NO_RESPONSE_EXCEPTION }) }) }),
    ajaxRest: async () =>
      is_pending === undefined ? { result: "ERROR" } : { result: "OK", return: [{ resid: "5", is_pending }] },
  });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const showAppointment = vi.fn<(currentRecord: ReservationFields) => void>();
  // Not awaited, since a delay inside it can end only once the next line advances the fake clock.
  void cancelAppointmentForPatient(KIV, paidAppointment, "", showAppointment);
  await vi.advanceTimersByTimeAsync(3000);
  expect(showAppointment.mock.calls.map(([currentRecord]) => currentRecord.is_pending)).toEqual(shownStatuses);
  expect(alert.mock.calls.map(([alertOptions]) => alertOptions.type)).toEqual([type]);
});
