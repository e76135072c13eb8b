import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import { deadlineOf, deadlineText } from "../../../records/payment-deadline.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isClinicAwaited, isOnlinePaymentBarred, isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  isNothingLeft,
  isPatientExpected,
  isPaymentCompulsory,
  isPaymentOpen,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { isCancellationUnknown } from "../../../records/visit-matter.ts";

/** What a patient can do who has to pay in advance and finds no way to pay in the app; empty for anybody else. */
export function wayToPayInstead(KIV: Kiv, reservation: ReservationFields): string {
  const isDue =
    isPaymentCompulsory(reservation) &&
    isPaymentOpen(reservation) &&
    !isNothingLeft(reservation) &&
    isPatientExpected(reservation) &&
    !isReservationStartPast(KIV, reservation) &&
    !isCancellationUnknown(reservation);
  if (!isDue || isPayButtonVisible(KIV, reservation)) return "";
  if (!isBlockAllowed(KIV, "pay_button")) return t("Kiv Pay By Phone");
  if (isOnlinePaymentBarred(KIV)) return t("Kiv Pay Once Identified");
  return t(isClinicAwaited(reservation) ? "Kiv Booking Payment Later" : "Kiv Pay By Phone");
}

/** Until when the appointment has to be paid. Only who can pay here is told to. */
export function dueText(KIV: Kiv, reservation: ReservationFields): string {
  const canPay = isPayButtonVisible(KIV, reservation);
  if (!canPay && !wayToPayInstead(KIV, reservation)) return "";
  const deadline = deadlineOf(KIV, reservation);
  return deadline && !canPay ? t("Kiv Unpaid Deadline", [deadline]) : deadlineText(KIV, reservation);
}
