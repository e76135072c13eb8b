import { getInstanceHoursUntil, subtractHoursOnInstanceClock } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, dateObjToHumanTime } from "../core/formats/human-dates.ts";
import { formatPriceFromCents, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { type Flag, getNestedItems } from "../core/platform-data.ts";
import { findPaymentMethod } from "../services/payment-methods.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  getReservationStartDate,
  isOfflinePaymentMode,
  isPaymentReceived,
  isPaymentSubmittedOrReceived,
  isReservationCancelled,
} from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    enablePayByLink: Flag;
    /** The platform refunds online payments. */
    onlineReservationPaymentRefund: Flag;
  }
}

/** The percentage that the clinic refunds if the appointment is cancelled at least `hours` before the start. */
export interface RefundTier {
  hours: number;
  percent: number;
}

const FULL_PERCENT = 100;

const isAlwaysFullRefund = (tier?: RefundTier) => tier?.hours === 0 && tier.percent === FULL_PERCENT;

/**
 * Returns the refund tier for a cancellation this number of hours before the start. Of the tiers that are reached, this
 * is the one with the most hours. Tiers that refund nothing only apply if no other tier is reached. Returns undefined
 * if no tier is reached.
 */
export function findRefundTier(policy: readonly RefundTier[], hoursLeft: number): RefundTier | undefined {
  const [firstTier, , thirdTier] = policy;
  // Ignores the other tiers if the clinic refunds the full price at any time, because they may be outdated.
  if (isAlwaysFullRefund(firstTier) || (policy.length === 3 && isAlwaysFullRefund(thirdTier)))
    return { hours: 0, percent: FULL_PERCENT };
  const reachedTiers = policy.filter(({ hours }) => hours <= hoursLeft).sort((a, b) => b.hours - a.hours);
  return reachedTiers.find(({ percent }) => percent > 0) ?? reachedTiers[0];
}

export interface RefundTerms {
  percent: number;
  /** The refunded part of the price, as text. */
  amount: string;
  /** Until when this refund applies: date and time in the clinic's time zone. */
  until: [date: string, time: string];
  appliesUntilStart: boolean;
}

/**
 * Returns the refund if the appointment is cancelled now. Returns undefined if the clinic refunds no online payments,
 * or if no tier applies.
 */
export function getRefundByPolicy(
  KIV: Kiv,
  reservation: Omit<ReservationFields, "payment_status">,
  policy: ReservationFields["refund_cancel_policy"],
): RefundTerms | undefined {
  if (empty(reservation.onlineReservationPaymentRefund) || !policy) return undefined;
  const start = getReservationStartDate(KIV, reservation);
  const tiers = getNestedItems(policy).map(({ cancellation_advance, refund_percent }) => ({
    hours: toInteger(cancellation_advance),
    percent: toInteger(refund_percent),
  }));
  const tier = findRefundTier(tiers, Math.max(0, Math.floor(getInstanceHoursUntil(KIV, start))));
  if (!tier) return undefined;
  const { hours, percent } = tier;
  const deadline = subtractHoursOnInstanceClock(KIV, start, hours);
  return {
    percent,
    amount: formatPriceFromCents(KIV, Math.round((toCents(reservation.price_end) * percent) / 100)),
    until: [dateObjToHumanDate(KIV, deadline), dateObjToHumanTime(KIV, deadline)],
    appliesUntilStart: hours === 0,
  };
}

/** An online refund, a refund at the front desk ("atDesk"), or no refund at all ("never"). */
export type PossibleRefund = RefundTerms | "atDesk" | "never";

/**
 * Returns the refund if the appointment is cancelled now. Returns undefined if the clinic has not received a payment,
 * refunds no online payments, or has no tier for this time.
 */
export function getRefundIfCancelledNow(KIV: Kiv, reservation: ReservationFields): PossibleRefund | undefined {
  if (!isPaymentSubmittedOrReceived(reservation)) return undefined;
  if (isOfflinePaymentMode(reservation)) return "atDesk";
  if (reservation.is_refundable === false && isPayByLinkEnabled(KIV, reservation)) return "never";
  return isPaymentReceived(reservation)
    ? getRefundByPolicy(KIV, reservation, reservation.refund_cancel_policy)
    : undefined;
}

/**
 * Returns the text that tells the patient how much of the price is refunded after a cancellation. Returns undefined if
 * the full price is refunded, or if there is no refund to explain. Staff get no text about refunds by tiers.
 */
export function getRefundText(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const refund = getRefundIfCancelledNow(KIV, reservation);
  if (refund === "atDesk") return t("KIV Patient Manual Refund Policy");
  if (refund === "never") return t("Conekta Pay Link Refund Policy Cancellation");
  if (!refund || refund.percent === FULL_PERCENT || KIV.isAdminLoggedIn()) return undefined;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Dialog");
  const details = [refund.percent, refund.amount, ...refund.until];
  return refund.appliesUntilStart
    ? t("Kiv Refund Time 0 Dialog", details)
    : t("Kiv Total Refund Within Dialog", details);
}

/**
 * Returns the state of the payment for a cancelled appointment. "refundDue": the clinic still has to refund it.
 * "nonRefundable": the clinic's terms give no refund to patients who cancel. The app does not know when the appointment
 * was cancelled, nor by whom, so the texts for these states leave that open.
 */
export function getUnrefundedPaymentState(
  KIV: Kiv,
  reservation: ReservationFields,
): "refundDue" | "nonRefundable" | undefined {
  if (!isReservationCancelled(reservation) || !isPaymentReceived(reservation)) return undefined;
  const refund = getRefundIfCancelledNow(KIV, reservation);
  // Shows staff no state for payments at the front desk, because the platform does not know what the front desk has
  // refunded.
  if (refund === "atDesk" && KIV.isAdminLoggedIn()) return undefined;
  return refund === "never" || (typeof refund === "object" && refund.percent === 0) ? "nonRefundable" : "refundDue";
}

/** Returns the text about a payment that was not refunded after the cancellation, or an empty text if there is none. */
export function getUnrefundedPaymentText(KIV: Kiv, reservation: ReservationFields): string {
  const paymentState = getUnrefundedPaymentState(KIV, reservation);
  return paymentState
    ? t(paymentState === "refundDue" ? "Kiv Payment Of Cancelled Kept" : "Kiv Payment Of Cancelled By Terms")
    : "";
}

/** Whether the clinic offers payment links for this payment method. Payments by link may not be refundable. */
export const isPayByLinkEnabled = (KIV: Kiv, { payment_method }: Pick<ReservationFields, "payment_method">): boolean =>
  findPaymentMethod(payment_method)?.supportsPayByLink === true && KIV.config.isSettingOn("enablePayByLink");
