import { entriesOf, type Flag } from "../core/envelope.ts";
import { getInstanceClockBefore, getInstanceHoursUntil } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, dateObjToHumanTime } from "../core/formats/human-dates.ts";
import { showCents, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { paymentMethod } from "../services/payment-methods.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  getReservationStartDate,
  isOfflinePaymentMode,
  isPaymentMade,
  isPaymentTaken,
  isReservationCancelled,
} from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    enablePayByLink: Flag;
    /** The platform gives back what was paid online. */
    onlineReservationPaymentRefund: Flag;
  }
}

/** What share of the price comes back when the appointment is cancelled at least so many hours before. */
export interface RefundTier {
  hours: number;
  percent: number;
}

const ALL = 100;

const isFullRefund = (tier?: RefundTier) => tier?.hours === 0 && tier.percent === ALL;

/**
 * The tier that counts so many hours before the start: the first one reached, from the longest notice down. Nothing
 * when the clinic has no rule for so short a notice.
 */
export function refundTier(policy: readonly RefundTier[], hoursLeft: number): RefundTier | undefined {
  const [first, , third] = policy;
  // Who gives everything back at any time may have left the other tiers as they were.
  if (isFullRefund(first) || (policy.length === 3 && isFullRefund(third))) return { hours: 0, percent: ALL };
  const reached = policy.filter(({ hours }) => hours <= hoursLeft).sort((a, b) => b.hours - a.hours);
  return reached.find(({ percent }) => percent > 0) ?? reached[0];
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

/** How much of the price a policy gives back when the appointment is cancelled now; nothing when no rule applies. */
export function refundBy(
  KIV: Kiv,
  reservation: Omit<ReservationFields, "payment_status">,
  policy: ReservationFields["refund_cancel_policy"],
): Refund | undefined {
  if (empty(reservation.onlineReservationPaymentRefund) || !policy) return undefined;
  const start = getReservationStartDate(KIV, reservation);
  const tiers = entriesOf(policy).map(({ cancellation_advance, refund_percent }) => ({
    hours: wholeNumber(cancellation_advance),
    percent: wholeNumber(refund_percent),
  }));
  const tier = refundTier(tiers, Math.max(0, Math.floor(getInstanceHoursUntil(KIV, start))));
  if (!tier) return undefined;
  const { hours, percent } = tier;
  const deadline = getInstanceClockBefore(KIV, start, hours);
  return {
    percent,
    amount: showCents(KIV, Math.round((toCents(reservation.price_end) * percent) / 100)),
    until: [dateObjToHumanDate(KIV, deadline), dateObjToHumanTime(KIV, deadline)],
    isLast: hours === 0,
  };
}

/** The clinic's terms say how much comes back, the front desk returns what was paid there, or nothing ever does. */
export type MoneyBack = Refund | "atDesk" | "never";

/** What becomes of the money when the appointment is cancelled now; nothing when none was paid or no rule applies. */
export function refundNow(KIV: Kiv, reservation: ReservationFields): MoneyBack | undefined {
  if (!isPaymentMade(reservation)) return undefined;
  if (isOfflinePaymentMode(reservation)) return "atDesk";
  if (reservation.is_refundable === false && isPaidByLink(KIV, reservation)) return "never";
  return isPaymentTaken(reservation) ? refundBy(KIV, reservation, reservation.refund_cancel_policy) : undefined;
}

/** Tells the patient what a cancellation costs; nothing when all of the price comes back or no rule applies. */
export function refundText(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const refund = refundNow(KIV, reservation);
  if (refund === "atDesk") return t("KIV Patient Manual Refund Policy");
  if (refund === "never") return t("Conekta Pay Link Refund Policy Cancellation");
  if (!refund || refund.percent === ALL || KIV.isAdminLoggedIn()) return undefined;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Dialog");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.isLast ? t("Kiv Refund Time 0 Dialog", details) : t("Kiv Total Refund Within Dialog", details);
}

/**
 * Of a cancelled appointment whose payment the clinic still has: "held" where it has to come back, "kept" where the terms
 * give nothing back to a patient who cancels. Nobody can tell when it was cancelled, nor whether the clinic itself did, so
 * that the words leave both open.
 */
export function moneyOfCancelled(KIV: Kiv, reservation: ReservationFields): "held" | "kept" | undefined {
  if (!isReservationCancelled(reservation) || !isPaymentTaken(reservation)) return undefined;
  const refund = refundNow(KIV, reservation);
  // The platform never learns what the desk has given back.
  if (refund === "atDesk" && KIV.isAdminLoggedIn()) return undefined;
  return refund === "never" || (typeof refund === "object" && refund.percent === 0) ? "kept" : "held";
}

/** The same in words; empty where there is no such money. */
export function moneyOfCancelledText(KIV: Kiv, reservation: ReservationFields): string {
  const money = moneyOfCancelled(KIV, reservation);
  return money ? t(money === "held" ? "Kiv Payment Of Cancelled Kept" : "Kiv Payment Of Cancelled By Terms") : "";
}

/** What is paid by a link can be a payment that the clinic does not give back. */
export const isPaidByLink = (KIV: Kiv, { payment_method }: Pick<ReservationFields, "payment_method">): boolean =>
  paymentMethod(payment_method)?.isPaidByLink === true && KIV.config.isSettingOn("enablePayByLink");
