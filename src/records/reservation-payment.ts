import { constants } from "../core/constants.ts";
import { canShowPrice, formatPrice, isZeroOrMissingPrice, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { findPaymentMethod } from "../services/payment-methods.ts";
import { t } from "../translations/translator.ts";
import { toInteger } from "../utilities/numbers.ts";
import { isPageBlockVisible } from "./appointment-page-blocks.ts";
import { isCancellationResultUnknown } from "./appointment-subject.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { finalPrice, getOnlinePrice, type PriceRow } from "./reservation-price.ts";
import {
  isPaymentCompulsory,
  isPaymentNotStarted,
  isReservationApprovedByLegacy,
  isReservationCancelled,
  isReservationStartPast,
  isUnacceptedOffer,
} from "./reservation-status.ts";

const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, FIELD_VISIBLE, FIELD_COMPULSORY } = constants;

/** Whether the payment has to wait until the appointment is in the clinic's own system. */
export const isPaymentWaitingForClinicSystem = (reservation: ReservationFields): boolean =>
  toInteger(reservation.payment_with_sincro) === 1 && !isReservationApprovedByLegacy(reservation);

function isReadyForPayment(reservation: ReservationFields): boolean {
  const state = toInteger(reservation.is_pending);
  const paymentRequired = toInteger(reservation.payment_required);
  if ((state === RES_APPROVED || state === RES_USER_CONFIRMED) && paymentRequired >= FIELD_VISIBLE) return true;
  if (paymentRequired !== FIELD_COMPULSORY || isReservationCancelled(reservation)) return false;
  if (toInteger(reservation.payment_with_sincro) === 1) return !isPaymentWaitingForClinicSystem(reservation);
  return state === RES_TO_APPROVE;
}

/** Whether the appointment can be paid online, regardless of the user's permissions. */
export function canBePaidOnline(KIV: Kiv, reservation: ReservationFields): boolean {
  return (
    // A compulsory payment is possible even if prices are hidden, because the clinic cancels the appointment without
    // the payment.
    (canShowPrice(KIV, reservation) || isPaymentCompulsory(reservation)) &&
    toInteger(reservation.insurance_payment_disabled) !== 1 &&
    !isReservationStartPast(KIV, reservation) &&
    !isZeroOrMissingPrice(getOnlinePrice(reservation)) &&
    findPaymentMethod(reservation.payment_method) !== undefined &&
    isReadyForPayment(reservation) &&
    isPaymentNotStarted(reservation) &&
    !isCancellationResultUnknown(reservation) &&
    !isUnacceptedOffer(reservation)
  );
}

/**
 * Whether the user may not pay online. Some clinics only accept online payments from users whose identity was checked.
 */
export const isOnlinePaymentBarred = (KIV: Kiv): boolean =>
  !KIV.getLoggedUser().isUserCertified() && !KIV.config.isExternalUserAllowed(KIV, "payments", "online");

/** Whether the patient can pay the appointment in the app now. */
export const isPayButtonVisible = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPageBlockVisible(KIV, "pay_button") && !isOnlinePaymentBarred(KIV) && canBePaidOnline(KIV, reservation);

/** Returns the online price if the appointment can be paid online for less than at the clinic, otherwise undefined. */
export function getLowerOnlinePrice(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const price = getOnlinePrice(reservation);
  // Staff see the online price even if they cannot pay online, because they tell it to the patient.
  const canPay = (KIV.isAdminLoggedIn() ? canBePaidOnline : isPayButtonVisible)(KIV, reservation);
  return canPay && toCents(price) < toCents(finalPrice(reservation)) ? formatPrice(KIV, price) : undefined;
}

export function getOnlinePriceRows(KIV: Kiv, reservation: ReservationFields): PriceRow[] {
  const price = getLowerOnlinePrice(KIV, reservation);
  return price === undefined ? [] : [{ label: t("Kiv Price Online"), values: [price] }];
}
