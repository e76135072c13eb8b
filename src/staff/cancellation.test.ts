/*
 * Checks what staff are told before they cancel, which percentage is refunded, and what they see
 * when the answer to a cancellation is lost. The cases share a fixed clock, one set of clinic
 * settings and one paid appointment, and each spreads its own few fields over that appointment.
 * Phrases without a wording come back as their keys, so many expectations are simply the names of
 * phrases.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { extendPhrases } from "../phrases/translator.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { cancelForPatient, refundedPercent, staffCancellationTexts } from "./cancellation.ts";

beforeEach(() => {
  // Months count from zero, so 5 is June: it is noon on 15 June 2026. The paid appointment, at
  // 18:00 on the 16th, is 30 hours away.
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  // These two get a wording with placeholders, so that the numbers passed to them show up in the
  // expected texts.
  extendPhrases({
    "Kiv Total Refund Within Dialog: staff": "%{0} % %{1}",
    "Delete Bundle Confirmation Operator": "with %{0}",
  });
});
afterEach(() => void vi.useRealTimers());

const settings = { dateFormat: "eu", timeFormat: 24, enablePayByLink: 1, onlineReservationPaymentRefund: 1 };
const config = { getInstanceConfig: (name: string) => settings[name as "timeFormat"], getCurrencySymbol: () => "€" };

/**
 * 30 hours ahead lies between the tiers of 48 and 24 hours, so 50 percent applies: half of 80.90
 * is 40.45. At 9:00 only 21 hours are left, and the last tier gives 0.
 */
const paid: ReservationFields = {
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
  ["nothing any more", { startTime: "9:00" }, "Kiv Refund Percent 0 Dialog: staff"],
  ["what was paid at the desk", { payment_mode: 2 }, "Kiv Admin Manual Refund Policy"],
  [
    "nothing after a payment by link",
    { is_refundable: false, payment_method: "conekta" },
    "Conekta Pay Link Refund Policy Cancellation Admin",
  ],
])("staff are told that the patient gets back %s", (_, more, text) => {
  // Index 1 is the text about the money, since the question comes first. Empty texts are filtered
  // out, so the index holds only where there is a refund text.
  expect(staffCancellationTexts(fakeKiv({ config }), { ...paid, ...more })[1]).toBe(text);
});

test.each<[string, ReservationFields, number]>([
  ["gives back by its tiers", {}, 50],
  ["has no tiers, and gives back all", { refund_cancel_policy: [] }, 100],
  ["has taken the money at the desk", { refund_cancel_policy: [], payment_mode: 2 }, 0],
  ["has taken none", { refund_cancel_policy: [], payment_status: 0 }, 0],
])("the doctor reads what is refunded where the clinic %s", (_, more, percent) => {
  // Without tiers, 100 needs both a payment that was taken and the clinic's refund setting; the
  // last two rows lack the former.
  expect(refundedPercent(fakeKiv({ config }), { ...paid, ...more })).toBe(percent);
});

test.each<[string, ReservationFields]>([
  ["where none was taken", { resid: "5" }],
  ["that is not paid yet", { ...paid, payment_status: 0 }],
  ["that this appointment does not give back", { ...paid, is_partially_refundable: undefined }],
])("staff are told what else is cancelled, and of no money %s", (_, fields) => {
  // Three entries count the appointment itself, so two others are cancelled with it.
  const bundle = { ...fields, bundle_set_info: [{}, {}, {}] };
  // Compares the whole list, so that an additional text about money would fail the test.
  expect(staffCancellationTexts(fakeKiv({ config }), bundle)).toEqual(["with 2"]);
});

test("staff read that a time is only offered before they take it away from the patient", () => {
  const offered = { resid: "5", is_pending: 0, replaceable_resid: "7" };
  expect(staffCancellationTexts(fakeKiv({ config }), offered)).toEqual(["<strong>Kiv Admin Cancel Offer</strong>"]);
});

// `shown` lists the `is_pending` of each call of `show`. An empty list means that it was not
// called at all; a call with an empty object would give [undefined].
test.each([
  ["stands", 0, [0], "warning"],
  ["is cancelled", 4, [4], "success"],
  ["cannot be asked for", undefined, [], "warning"],
])("after a lost answer the appointment %s, and staff see and hear it", async (_, is_pending, shown, type) => {
  const alert = vi.fn();
  const KIV = fakeKiv({
    config,
    isLoggedIn: () => true,
    getLoggedUserId: () => "201",
    isAdminLoggedIn: () => true,
    localStorage: windowStore(),
    clearResponseCacheItemsByJsonFn: () => true,
    // The cancellation itself gets no answer, so the outcome has to come from asking for the
    // appointment through `ajaxRest`.
    request: () => ({ set: () => ({ cancel: async () => ({ result: "ERROR", exception: NO_ANSWER }) }) }),
    ajaxRest: async () => (is_pending === undefined ? { result: "ERROR" } : { result: "OK", return: { is_pending } }),
  });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const show = vi.fn<(now: ReservationFields) => void>();
  // Not awaited, because time stands still until the next line moves it on.
  void cancelForPatient(KIV, paid, "", show);
  await vi.advanceTimersByTimeAsync(3000);
  expect(show.mock.calls.map(([now]) => now.is_pending)).toEqual(shown);
  expect(alert.mock.calls.map(([given]) => given.type)).toEqual([type]);
});
