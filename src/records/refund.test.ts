/*
 * Checks the refund rules in two steps. The first table passes tiers and hours straight to
 * `findRefundTier`, so it needs no clock or clinic. The second goes through
 * `getUnrefundedPaymentState`, which works out the hours from the start date and turns the tier
 * into a state. Both use the same tiers.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { findRefundTier, getUnrefundedPaymentState } from "./refund.ts";

const createTiers = (...list: [hours: number, percent: number][]) =>
  list.map(([hours, percent]) => ({ hours, percent }));
const usualTiers = createTiers([48, 100], [24, 50], [0, 0]);

// At 72 hours, the tiers [48, 0] and [24, 50] are both reached. The one with 48 hours refunds
// nothing, so the expected tier is [24, 50]. Rows that reverse `usualTiers` copy it first, because
// `reverse` works in place and the second table needs the original order.
it.each<[string, ReturnType<typeof createTiers>, number, [hours: number, percent: number] | undefined]>([
  ["the full price if the cancellation is early enough", usualTiers, 72, [48, 100]],
  ["the percentage of the tier that is reached", usualTiers, 30, [24, 50]],
  ["nothing shortly before the appointment", usualTiers, 10, [0, 0]],
  [
    "the full price if the cancellation is early enough and the tiers are in ascending order",
    [...usualTiers].reverse(),
    72,
    [48, 100],
  ],
  ["the percentage of the reached tier if the tiers are in ascending order", [...usualTiers].reverse(), 30, [24, 50]],
  ["no less for an earlier cancellation than for a later one", createTiers([48, 0], [24, 50]), 72, [24, 50]],
  ["the full price at any time with a single tier", createTiers([0, 100]), 1, [0, 100]],
  [
    "the full price at any time if the last of three tiers refunds it",
    createTiers([48, 50], [24, 20], [0, 100]),
    30,
    [0, 100],
  ],
  [
    "the full price shortly before the appointment if the last of two tiers refunds it",
    createTiers([24, 50], [0, 100]),
    10,
    [0, 100],
  ],
  ["unknown if no tier is reached", createTiers([24, 50]), 3, undefined],
])("the refund is %s", (_, policy, hoursLeft, expected) => {
  const tier = findRefundTier(policy, hoursLeft);
  // Keeps undefined as it is, so that the row without a reached tier can expect it.
  expect(tier && [tier.hours, tier.percent]).toEqual(expected);
});

it.each<[string, object, string | undefined]>([
  ["must be refunded if the refund tiers give a refund", { start_date: "20/06/2099" }, "refundDue"],
  ["is kept by the clinic if the refund tiers give no refund", {}, "nonRefundable"],
  ["must be refunded if the clinic has no refund tiers", { onlineReservationPaymentRefund: 0 }, "refundDue"],
  ["has no state before the clinic has received it", { payment_status: 1 }, undefined],
  ["has no state while the appointment is not cancelled", { is_pending: 0 }, undefined],
  ["has no state for staff if it was paid at the front desk", { payment_mode: 5 }, undefined],
])("the unrefunded payment for an appointment %s", (_, fields, expectedState) => {
  const KIV = fakeKiv({
    isAdminLoggedIn: () => true,
    config: { getInstanceConfig: () => undefined, getCurrencySymbol: () => "€" },
  });
  const refund_cancel_policy = usualTiers.map(({ hours, percent }) => ({
    cancellation_advance: hours,
    refund_percent: percent,
  }));
  // The start is in the past, so the negative hours are raised to 0. Only the tier [0, 0] is
  // reached, which gives "nonRefundable" unless a row changes the fields.
  const cancelledAppointment = {
    start_date: "15/06/2020",
    startTime: "09:00",
    is_pending: 4,
    payment_status: 2,
    price_end: 40,
  };
  // A row that sets this to 0 gets no refund terms at all, which counts as "refundDue".
  const onlineReservationPaymentRefund = 1;
  expect(
    getUnrefundedPaymentState(KIV, {
      ...cancelledAppointment,
      refund_cancel_policy,
      onlineReservationPaymentRefund,
      ...fields,
    }),
  ).toBe(expectedState);
});
