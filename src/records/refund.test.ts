import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { moneyOfCancelled, refundTier } from "./refund.ts";

const tiers = (...list: [hours: number, percent: number][]) => list.map(([hours, percent]) => ({ hours, percent }));
const usual = tiers([48, 100], [24, 50], [0, 0]);

it.each<[string, ReturnType<typeof tiers>, number, [hours: number, percent: number] | undefined]>([
  ["everything early enough", usual, 72, [48, 100]],
  ["the share of the reached tier", usual, 30, [24, 50]],
  ["nothing shortly before", usual, 10, [0, 0]],
  ["the same for tiers in the other order", [...usual].reverse(), 72, [48, 100]],
  ["the same later on for tiers in the other order", [...usual].reverse(), 30, [24, 50]],
  ["no less for a longer notice", tiers([48, 0], [24, 50]), 72, [24, 50]],
  ["everything at any time", tiers([0, 100]), 1, [0, 100]],
  ["everything at any time by the last of three tiers", tiers([48, 50], [24, 20], [0, 100]), 30, [0, 100]],
  ["everything by the last of two tiers", tiers([24, 50], [0, 100]), 10, [0, 100]],
  ["nothing that could be told without a reached tier", tiers([24, 50]), 3, undefined],
])("gives back %s", (_, policy, hoursLeft, expected) => {
  const tier = refundTier(policy, hoursLeft);
  expect(tier && [tier.hours, tier.percent]).toEqual(expected);
});

it.each<[string, object, string | undefined]>([
  ["has to come back where it would have, had it been there at the cancellation", { start_date: "20/06/2099" }, "held"],
  ["stays with the clinic by its terms", {}, "kept"],
  ["has to come back where there are no terms", { onlineReservationPaymentRefund: 0 }, "held"],
  ["is not spoken of before it is taken", { payment_status: 1 }, undefined],
  ["is not spoken of while the visit stands", { is_pending: 0 }, undefined],
  ["given to the desk is the desk's", { payment_mode: 5 }, undefined],
])("the money for a cancelled visit %s", (_, fields, money) => {
  const KIV = fakeKiv({
    isAdminLoggedIn: () => true,
    config: { getInstanceConfig: () => undefined, getCurrencySymbol: () => "€" },
  });
  const refund_cancel_policy = usual.map(({ hours, percent }) => ({
    cancellation_advance: hours,
    refund_percent: percent,
  }));
  const visit = { start_date: "15/06/2020", startTime: "09:00", is_pending: 4, payment_status: 2, price_end: 40 };
  const onlineReservationPaymentRefund = 1;
  expect(moneyOfCancelled(KIV, { ...visit, refund_cancel_policy, onlineReservationPaymentRefund, ...fields })).toBe(
    money,
  );
});
