import type { Kiv } from "../../../core/kiv.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import { isCancellationResultUnknown } from "../../../records/appointment-subject.ts";
import { getPaymentDeadline, getPaymentDeadlineSentence } from "../../../records/payment-deadline.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  isOnlinePaymentBarred,
  isPayButtonVisible,
  isPaymentWaitingForClinicSystem,
} from "../../../records/reservation-payment.ts";
import {
  isFreeAfterDiscount,
  isPatientExpected,
  isPaymentCompulsory,
  isPaymentNotStarted,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";

/**
 * Explains how to pay, for patients who must pay in advance but cannot do so in the app. Returns an empty text for all
 * others.
 */
export function getPaymentInstructions(KIV: Kiv, reservation: ReservationFields): string {
  const isPaymentRequired =
    isPaymentCompulsory(reservation) &&
    isPaymentNotStarted(reservation) &&
    !isFreeAfterDiscount(reservation) &&
    isPatientExpected(reservation) &&
    !isReservationStartPast(KIV, reservation) &&
    !isCancellationResultUnknown(reservation);
  if (!isPaymentRequired || isPayButtonVisible(KIV, reservation)) return "";
  if (!isPageBlockVisible(KIV, "pay_button")) return t("Kiv Pay By Phone");
  if (isOnlinePaymentBarred(KIV)) return t("Kiv Pay Once Identified");
  return t(isPaymentWaitingForClinicSystem(reservation) ? "Kiv Booking Payment Later" : "Kiv Pay By Phone");
}

/**
 * Returns a text with the payment deadline. Returns an empty text if there is no deadline, or if the patient need not
 * pay in advance.
 */
export function getVisibleDeadlineText(KIV: Kiv, reservation: ReservationFields): string {
  const canPay = isPayButtonVisible(KIV, reservation);
  if (!canPay && !getPaymentInstructions(KIV, reservation)) return "";
  const deadline = getPaymentDeadline(KIV, reservation);
  return deadline && !canPay ? t("Kiv Unpaid Deadline", [deadline]) : getPaymentDeadlineSentence(KIV, reservation);
}
