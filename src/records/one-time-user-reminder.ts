import type { Kiv } from "../core/kiv.ts";
import { createNextPageAlert } from "../core/page/commands.ts";
import { declareTranslationKeys } from "../translations/translator.ts";
import { getPaymentDeadline } from "./payment-deadline.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getReservationStatusKey, isPaymentCompulsory, isReservationToApprove } from "./reservation-status.ts";

const REMINDER_TEXT_KEYS = declareTranslationKeys({
  unpaid: "Kiv Visit End Unpaid",
  unpaidWithDeadline: "Kiv Visit End Unpaid Deadline",
  toApprove: "Kiv Visit End To Approve",
} as const);

/**
 * Saves a reminder of what a one-time user still has to do for an appointment, or deletes the reminder if nothing is
 * left to do. One-time users have no list of appointments, so the app shows the reminders when their session ends:
 * payments first, then appointments that the clinic has to confirm.
 */
export function updateOneTimeUserReminder(KIV: Kiv, reservation: ReservationFields): void {
  // Saves no reminder at a kiosk, because the next person might read it.
  if (!KIV.isOneTimeUser() || KIV.isKioskKiv()) return;
  const resid = String(reservation.resid);
  const otherAppointments = (KIV.localStorage.get("pendingOneTimeBookings") ?? []).filter(
    (appointment) => appointment.resid !== resid,
  );
  const isPaymentDue = isPaymentCompulsory(reservation) && getReservationStatusKey(reservation) === "PAYMENT_PENDING";
  const deadline = isPaymentDue ? getPaymentDeadline(KIV, reservation) : undefined;
  if (deadline)
    otherAppointments.unshift({
      resid,
      alert: createNextPageAlert(REMINDER_TEXT_KEYS.unpaidWithDeadline, [deadline]),
    });
  else if (isPaymentDue) otherAppointments.unshift({ resid, alert: createNextPageAlert(REMINDER_TEXT_KEYS.unpaid) });
  else if (isReservationToApprove(reservation))
    otherAppointments.push({ resid, alert: createNextPageAlert(REMINDER_TEXT_KEYS.toApprove) });
  KIV.localStorage.set("pendingOneTimeBookings", otherAppointments);
}
