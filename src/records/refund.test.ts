import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { extendPhrases } from "../phrases/translator.ts";
import { givenUpText, refundTier } from "./refund.ts";
import type { ReservationFields } from "./reservation-fields.ts";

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

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  extendPhrases({ "Wait Swap Given Up": "%{0}.", "Wait Swap Refund": "%{0} back" });
});
afterEach(() => void vi.useRealTimers());

const settings = { dateFormat: "eu", timeFormat: 24, enablePayByLink: 1 };
const KIV = fakeKiv({
  getLoggedUserId: () => "1",
  config: { getInstanceConfig: (name: string) => settings[name as "timeFormat"], getCurrencySymbol: () => "€" },
});

const paid: ReservationFields = {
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
const byLink = { is_refundable: false, payment_method: "conekta" };

it.each<[string, ReservationFields, string]>([
  ["paid online", {}, "€\u00a030 back"],
  ["paid online, too late for a refund", { start_date: "16/06/2026", startTime: "08:00" }, "Wait Swap Refund None"],
  ["paid at the clinic", { payment_mode: 5 }, "Wait Swap Refund Desk"],
  ["paid by a link", byLink, "Wait Swap Refund None"],
  ["not paid yet", { ...byLink, payment_status: 0 }, ""],
])("whoever gives up a visit that was %s is promised no other money than comes back", (_, fields, money) => {
  expect(givenUpText(KIV, { ...paid, ...fields }).replace(/^X-ray, .*?\.\s?/, "")).toBe(money);
});
