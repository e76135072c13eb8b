/*
 * Works out what a patient gets back for cancelling, from the refund tiers in the entity's policy.
 * refundText turns the tiers into numbers, says nothing when the whole price comes back at any
 * time, and otherwise lets refundTier choose by the whole hours between now and the start. The
 * chosen tier gives both the percentage and the deadline in the text. hasRefundPolicy is a
 * separate test, which refundText does not make itself.
 */
import { constants } from "../../../core/constants.ts";
import { entriesOf } from "../../../core/envelope.ts";
import { toInstanceClock } from "../../../core/formats/date-helpers.ts";
import { dateObjToHumanDate, dateObjToHumanTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../records/reservation-fields.ts";
import { getReservationStartDate } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { PaymentEntity } from "../model.ts";

const HOUR = 3_600_000;

interface RefundTier {
  /** Hours before the start. */
  advance: number;
  percent: number;
}

/** What counts for someone who pays so many hours before the start; nothing when no tier does. */
export function refundTier(tiers: readonly RefundTier[], hours: number): RefundTier | undefined {
  let taken: RefundTier | undefined;
  for (const tier of tiers) {
    // With 30 hours left, a tier of 24 hours qualifies and one of 48 is passed over.
    if (tier.advance > hours) continue;
    const isBetter =
      !taken || (taken.advance === 0 && taken.percent === 0) || (taken.percent === 0 && tier.percent > 0);
    if (isBetter) taken = tier;
  }
  return taken;
}

/**
 * The third tier counts only in a list of exactly three; otherwise the first alone decides.
 */
const isAlwaysRefunded = (tiers: readonly RefundTier[]): boolean =>
  [tiers[0], tiers.length === 3 ? tiers[2] : undefined].some((tier) => tier?.advance === 0 && tier.percent === 100);

/** What the clinic pays back when the patient cancels, told before paying for an appointment. */
export function refundText(KIV: Kiv, entity: PaymentEntity, now = Date.now()): string | undefined {
  const tiers = entriesOf(entity.refund_cancel_policy_fromConfig).map((tier) => ({
    advance: wholeNumber(tier.cancellation_advance),
    percent: wholeNumber(tier.refund_percent),
  }));
  if (isAlwaysRefunded(tiers)) return undefined;
  const start = getReservationStartDate(KIV, entity).getTime();
  const tier = refundTier(tiers, Math.floor(Math.abs(start - now) / HOUR));
  if (!tier) return undefined;
  if (tier.percent === 0) return t("Kiv Refund Percent 0 Payment");
  // For a start on 14 May at 10:00, a tier of 24 hours gives 13 May at 10:00.
  const deadline = toInstanceClock(KIV, new Date(start - tier.advance * HOUR));
  const details = [tier.percent, dateObjToHumanDate(KIV, deadline), dateObjToHumanTime(KIV, deadline)];
  return t(tier.percent < 100 ? "Kiv Partial Refund Within" : "Kiv Total Refund Within", details);
}

export const hasRefundPolicy = (entity: PaymentEntity): boolean =>
  !empty(entity.onlineReservationPaymentRefund) &&
  !empty(entity.refund_cancel_policy_fromConfig) &&
  wholeNumber(entity.payment_required) === constants.PAYMENT_COMPULSORY;
