import { constants } from "../core/constants.ts";
import { isFree, mayShowPrice, showPrice, toCents } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { paymentMethod } from "../services/payment-methods.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import { isBlockAllowed } from "./embedded-blocks.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { finalPrice, onlinePrice, type PriceRow } from "./reservation-price.ts";
import {
  isOnlyOffered,
  isPaymentCompulsory,
  isPaymentOpen,
  isReservationApprovedByLegacy,
  isReservationCancelled,
  isReservationStartPast,
} from "./reservation-status.ts";
import { isCancellationUnknown } from "./visit-matter.ts";

const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, FIELD_VISIBLE, FIELD_COMPULSORY } = constants;

/** Some clinics take a payment only once their own system has the appointment. */
export const isClinicAwaited = (reservation: ReservationFields): boolean =>
  wholeNumber(reservation.payment_with_sincro) === 1 && !isReservationApprovedByLegacy(reservation);

function isPaymentDue(reservation: ReservationFields): boolean {
  const state = wholeNumber(reservation.is_pending);
  const required = wholeNumber(reservation.payment_required);
  if ((state === RES_APPROVED || state === RES_USER_CONFIRMED) && required >= FIELD_VISIBLE) return true;
  if (required !== FIELD_COMPULSORY || isReservationCancelled(reservation)) return false;
  if (wholeNumber(reservation.payment_with_sincro) === 1) return !isClinicAwaited(reservation);
  return state === RES_TO_APPROVE;
}

/** Whether the appointment is open to be paid online, whoever looks at it. */
export function isOnlinePaymentOpen(KIV: Kiv, reservation: ReservationFields): boolean {
  return (
    // Where prices are hidden, what must be paid in advance would be lost without it.
    (mayShowPrice(KIV, reservation) || isPaymentCompulsory(reservation)) &&
    wholeNumber(reservation.insurance_payment_disabled) !== 1 &&
    !isReservationStartPast(KIV, reservation) &&
    !isFree(onlinePrice(reservation)) &&
    paymentMethod(reservation.payment_method) !== undefined &&
    isPaymentDue(reservation) &&
    isPaymentOpen(reservation) &&
    !isCancellationUnknown(reservation) &&
    !isOnlyOffered(reservation)
  );
}

/** Some clinics take money online only from people whose identity they have checked. */
export const isOnlinePaymentBarred = (KIV: Kiv): boolean =>
  !KIV.getLoggedUser().isUserCertified() && !KIV.config.isExternalUserAllowed(KIV, "payments", "online");

/** Whether the patient can pay the appointment in the app now. */
export const isPayButtonVisible = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isBlockAllowed(KIV, "pay_button") && !isOnlinePaymentBarred(KIV) && isOnlinePaymentOpen(KIV, reservation);

/** What the payment page asks for, where that is less than at the clinic. */
export function lowerOnlinePrice(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const price = onlinePrice(reservation);
  // Staff tell the patient.
  const isOpen = (KIV.isAdminLoggedIn() ? isOnlinePaymentOpen : isPayButtonVisible)(KIV, reservation);
  return isOpen && toCents(price) < toCents(finalPrice(reservation)) ? showPrice(KIV, price) : undefined;
}

export function onlinePriceRows(KIV: Kiv, reservation: ReservationFields): PriceRow[] {
  const price = lowerOnlinePrice(KIV, reservation);
  return price === undefined ? [] : [{ label: t("Kiv Price Online"), values: [price] }];
}
