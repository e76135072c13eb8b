/*
 * Checks the text that explains what accepting an earlier appointment means, sentence by sentence.
 * Short phrases replace the real translations, and the clock is fixed because the refund depends
 * on the time left until the later appointment. The tables vary either the later or the offered
 * appointment while the other stays the same, so a changed text points to one sentence.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { extendPhrases } from "../translations/translator.ts";
import { getEarlierAppointmentTermsText } from "./earlier-appointment-terms.ts";
import type { ReservationFields } from "./reservation-fields.ts";

beforeEach(() => {
  // Months count from 0, so this is noon on 15 June 2026.
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  // "Wait Swap Refund None" and "Wait Swap Refund Desk" get no phrase here, so the expected texts
  // contain their keys.
  extendPhrases({ "Wait Swap Given Up": "%{0}.", "Wait Swap Refund": "%{0} back", "Wait Swap Price": "costs %{0}" });
  extendPhrases({ "Wait Swap Price Online": "costs %{0}, online %{1}", "Wait Swap Place": "at %{0}" });
});
afterEach(() => void vi.useRealTimers());

const settings = { dateFormat: "eu", timeFormat: 24, enablePayByLink: 1, price: 1 };
const KIV = fakeKiv({
  getLoggedUserId: () => "1",
  getLoggedUser: () => ({ isUserCertified: () => true }),
  isFromKEZ111: () => false,
  isAdminLoggedIn: () => false,
  config: {
    // The cast only satisfies the type checker. At run time, any name is looked up, and an unknown
    // one gives undefined.
    getInstanceConfig: (name: string) => settings[name as "timeFormat"],
    getCurrencySymbol: () => "€",
  },
});

/**
 * Starts 54 hours after the fixed time, so the 24-hour rule applies: 50% of 60 is 30. Moved to
 * 08:00 on 16 June, it is only 20 hours away, and the 0% rule applies.
 */
const paidAppointment: ReservationFields = {
  memberid: "1",
  activityTitle: "X-ray",
  start_date: "17/06/2026",
  startTime: "18:00",
  price_end: "60",
  payment_status: "2",
  onlineReservationPaymentRefund: 1,
  refund_cancel_policy: [
    { cancellation_advance: 24, refund_percent: 50 },
    { cancellation_advance: 0, refund_percent: 0 },
  ],
};
const payByLinkFields = { is_refundable: false, payment_method: "conekta" };

const cheaperOnline = {
  start_date: "16/06/2026",
  startTime: "18:00",
  is_pending: 0,
  payment_required: 1,
  payment_method: "paypal",
  discount: 1,
};

/**
 * Removes the sentence about the appointment that is given up, up to its first full stop, so that
 * the tables need no formatted date. This works only if no location sentence comes before it.
 */
const getTerms = (offered: ReservationFields, later?: ReservationFields) =>
  getEarlierAppointmentTermsText(KIV, offered, later).replace(/^X-ray, .*?\.\s?/, "");

it.each<[string, ReservationFields, string]>([
  ["contains the refund for a later appointment that was paid online", {}, "€\u00a030 back"],
  [
    "explains that it is too late for a refund",
    { start_date: "16/06/2026", startTime: "08:00" },
    "Wait Swap Refund None",
  ],
  ["explains that the front desk refunds payments at the clinic", { payment_mode: 5 }, "Wait Swap Refund Desk"],
  ["explains that payments by link are not refunded", payByLinkFields, "Wait Swap Refund None"],
  ["mentions no refund for a later appointment that is unpaid", { ...payByLinkFields, payment_status: 0 }, ""],
])("the text about an offered earlier appointment %s", (_, fields, refundText) => {
  // The empty offer has neither location nor price, so only the refund sentence can remain.
  expect(getTerms({}, { ...paidAppointment, ...fields })).toBe(refundText);
});

// The later appointment stays refundable in each row, so "€ 30 back" is constant and only the
// price part differs. The row with `replaceable_resid` shows that an offer not yet accepted still
// gets its online price.
it.each<[string, ReservationFields, string]>([
  [
    "contains the price of an earlier appointment that has to be paid",
    { activityPrice: "60" },
    "€\u00a030 back costs €\u00a060",
  ],
  [
    "contains both prices if the earlier appointment costs less online",
    { ...cheaperOnline, activityPrice: "120", online_activityPrice: "108", replaceable_resid: "7" },
    "€\u00a030 back costs €\u00a0120, online €\u00a0108",
  ],
  [
    "mentions no price if the earlier appointment is already paid",
    { activityPrice: "60", payment_status: 2 },
    "€\u00a030 back",
  ],
  ["mentions no price if the earlier appointment costs nothing", { activityPrice: "0" }, "€\u00a030 back"],
  [
    "mentions no price if the insurance hides it",
    { activityPrice: "60", insurance_isHiddenPrice: 1 },
    "€\u00a030 back",
  ],
])("the text about an offered earlier appointment %s", (_, offered, expectedText) => {
  expect(getTerms(offered, paidAppointment)).toBe(expectedText);
});

// Without a later appointment, the sentences about giving it up and its refund drop out. These
// offers have no price either, which leaves the location alone.
it.each<[string, string, ReservationFields]>([
  ["contains the location and its city", "at Borgo, Padova", { areaTitle: "Borgo", city: "Padova" }],
  [
    "contains the city once if the location's name includes it",
    "at Clinic Padova",
    { areaTitle: "Clinic Padova", city: "Padova" },
  ],
  ["contains no location if the appointment is remote", "", { areaTitle: "Borgo", isHiddenArea: 2 }],
])("the text about an offered earlier appointment %s", (_, expectedText, offered) =>
  expect(getEarlierAppointmentTermsText(KIV, offered)).toBe(expectedText),
);
