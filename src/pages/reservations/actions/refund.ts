import { toInstanceClock } from "../../../core/formats/date-helpers.ts";
import { dateObjToHumanDate, dateObjToHumanTime } from "../../../core/formats/human-dates.ts";
import { showCents, toCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { type ReservationFields, wholeNumber } from "../../../records/reservation-fields.ts";
import { getReservationStartDate } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** What share of the price comes back when the appointment is cancelled at least so many hours before. */
export interface RefundTier {
  hours: number;
  percent: number;
}

const HOUR = 3_600_000;
const ALL = 100;

const isFullRefund = (tier?: RefundTier) => tier?.hours === 0 && tier.percent === ALL;

/** The tier that cuts the refund now; nothing when everything comes back. */
export function reducingTier(policy: readonly RefundTier[], hoursLeft: number): RefundTier | undefined {
  if (isFullRefund(policy[0]) || (policy.length === 3 && isFullRefund(policy[2]))) return undefined;
  // Clinics write their tiers in either order.
  const reached = policy.filter(({ hours }) => hours <= hoursLeft).sort((a, b) => b.hours - a.hours);
  const full = reached.findIndex(({ percent }) => percent === ALL);
  const reducing = full < 0 ? reached : reached.slice(0, full);
  return reducing.find(({ percent }) => percent > 0) ?? reducing[0];
}

/** How much of the price the patient gets back now, and until when; nothing when all of it or no rule applies. */
export function refundText(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const { onlineReservationPaymentRefund, refund_cancel_policy, price_end } = reservation;
  if (empty(onlineReservationPaymentRefund) || !refund_cancel_policy || KIV.isAdminLoggedIn()) return undefined;
  const start = getReservationStartDate(KIV, reservation).getTime();
  const tier = reducingTier(
    refund_cancel_policy.map(({ cancellation_advance, refund_percent }) => ({
      hours: wholeNumber(cancellation_advance),
      percent: wholeNumber(refund_percent),
    })),
    Math.floor(Math.abs(start - Date.now()) / HOUR),
  );
  if (!tier) return undefined;
  if (tier.percent === 0) return t("Kiv Refund Percent 0 Dialog");
  const amount = Math.round((toCents(price_end) * tier.percent) / 100);
  const deadline = toInstanceClock(KIV, new Date(start - tier.hours * HOUR));
  const details = [
    tier.percent,
    showCents(KIV, amount),
    dateObjToHumanDate(KIV, deadline),
    dateObjToHumanTime(KIV, deadline),
  ];
  return tier.hours === 0 ? t("Kiv Refund Time 0 Dialog", details) : t("Kiv Total Refund Within Dialog", details);
}
