import { entriesOf, type Flag } from "../core/envelope.ts";
import { toInstanceClock } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, dateObjToHumanTime } from "../core/formats/human-dates.ts";
import { showCents, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { paymentMethod } from "../services/payment-methods.ts";
import { empty } from "../utilities/emptiness.ts";
import { type ReservationFields, wholeNumber } from "./reservation-fields.ts";
import { getReservationStartDate, isPaymentTaken } from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    enablePayByLink: Flag;
  }
}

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

export interface Refund {
  percent: number;
  /** As it is written; the whole price for 100 percent. */
  amount: string;
  /** Until when it is so much, as the clinic's clock shows it. */
  until: [date: string, time: string];
  /** It holds until the appointment begins. */
  isLast: boolean;
}

/** How much of the price comes back when the appointment is cancelled now; nothing when no rule applies. */
export function refundNow(KIV: Kiv, reservation: ReservationFields): Refund | undefined {
  const { onlineReservationPaymentRefund, refund_cancel_policy, price_end } = reservation;
  if (!isPaymentTaken(reservation) || empty(onlineReservationPaymentRefund) || !refund_cancel_policy) return undefined;
  const start = getReservationStartDate(KIV, reservation).getTime();
  const policy = entriesOf(refund_cancel_policy).map(({ cancellation_advance, refund_percent }) => ({
    hours: wholeNumber(cancellation_advance),
    percent: wholeNumber(refund_percent),
  }));
  const { hours, percent } = reducingTier(policy, Math.floor(Math.abs(start - Date.now()) / HOUR)) ?? {
    hours: 0,
    percent: ALL,
  };
  const deadline = toInstanceClock(KIV, new Date(start - hours * HOUR));
  return {
    percent,
    amount: showCents(KIV, Math.round((toCents(price_end) * percent) / 100)),
    until: [dateObjToHumanDate(KIV, deadline), dateObjToHumanTime(KIV, deadline)],
    isLast: hours === 0,
  };
}

/** Tells the patient what a cancellation costs; nothing when all of the price comes back or no rule applies. */
export function refundText(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const refund = KIV.isAdminLoggedIn() ? undefined : refundNow(KIV, reservation);
  if (!refund || refund.percent === ALL) return undefined;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Dialog");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.isLast ? t("Kiv Refund Time 0 Dialog", details) : t("Kiv Total Refund Within Dialog", details);
}

/** Whether the patient must know that what was paid by a link does not come back. */
export const showNonRefundableInfo = (KIV: Kiv, { is_refundable, payment_method }: ReservationFields): boolean =>
  is_refundable === false &&
  paymentMethod(payment_method)?.isPaidByLink === true &&
  !empty(KIV.config.getInstanceConfig("enablePayByLink"));
