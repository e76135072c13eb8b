import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { findRefundTier, getUnrefundedPaymentState } from "./refund.ts";

const createTiers = (...list: [hours: number, percent: number][]) =>
  list.map(([hours, percent]) => ({ hours, percent }));
const usualTiers = createTiers([48, 100], [24, 50], [0, 0]);

it.each<[string, ReturnType<typeof createTiers>, number, [hours: number, percent: number] | undefined]>([
  ["everything early enough", usualTiers, 72, [48, 100]],
  ["the share of the reached tier", usualTiers, 30, [24, 50]],
  ["nothing shortly before", usualTiers, 10, [0, 0]],
  ["the same for tiers in the other order", [...usualTiers].reverse(), 72, [48, 100]],
  ["the same later on for tiers in the other order", [...usualTiers].reverse(), 30, [24, 50]],
  ["no less for a longer notice", createTiers([48, 0], [24, 50]), 72, [24, 50]],
  ["everything at any time", createTiers([0, 100]), 1, [0, 100]],
  ["everything at any time by the last of three tiers", createTiers([48, 50], [24, 20], [0, 100]), 30, [0, 100]],
  ["everything by the last of two tiers", createTiers([24, 50], [0, 100]), 10, [0, 100]],
  ["nothing that could be told without a reached tier", createTiers([24, 50]), 3, undefined],
])("refunds %s", (_, policy, hoursLeft, expected) => {
  const tier = findRefundTier(policy, hoursLeft);
  expect(tier && [tier.hours, tier.percent]).toEqual(expected);
});

it.each<[string, object, string | undefined]>([
  ["has to come back where it would have, had it been there at the cancellation", { start_date: "20/06/2099" }, "held"],
  ["stays with the clinic by its terms", {}, "kept"],
  ["has to come back where there are no terms", { onlineReservationPaymentRefund: 0 }, "held"],
  ["is not spoken of before it is taken", { payment_status: 1 }, undefined],
  ["is not spoken of while the visit stands", { is_pending: 0 }, undefined],
  ["given to the desk is the desk's", { payment_mode: 5 }, undefined],
])("the payment for a cancelled appointment %s", (_, fields, expectedState) => {
  const KIV = fakeKiv({
    isAdminLoggedIn: () => true,
    config: { getInstanceConfig: () => undefined, getCurrencySymbol: () => "€" },
  });
  const refund_cancel_policy = usualTiers.map(({ hours, percent }) => ({
    cancellation_advance: hours,
    refund_percent: percent,
  }));
  const cancelledAppointment = {
    start_date: "15/06/2020",
    startTime: "09:00",
    is_pending: 4,
    payment_status: 2,
    price_end: 40,
  };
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
