import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { isFlagOn, isRecord, toText } from "../kernel/fields.ts";
import { DAY_SECONDS, HOUR_SECONDS, MINUTE_SECONDS } from "../kernel/time.ts";
import { type Appointment, appointmentStatus, paymentStatus } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { offerSlotToWaitingList } from "./waiting-list.ts";

/** Returns the seconds after the booking within which patients must pay, or undefined if the clinic has no limit. */
const getPaymentTimeLimitSeconds = ({ settings: { reservationPaymentPolicy: policy } }: Clinic): number | undefined => {
  const rule = isRecord(policy) ? policy.patientCancellationIfNotPaidWithin : undefined;
  if (!isRecord(rule) || !isFlagOn(rule.enabled)) return undefined;
  const timeLimitText = toText(rule.advance);
  const unitSeconds = /\d\s*m/i.test(timeLimitText)
    ? MINUTE_SECONDS
    : /\d\s*[dg]/i.test(timeLimitText)
      ? DAY_SECONDS
      : HOUR_SECONDS;
  return Number.parseInt(timeLimitText, 10) * unitSeconds || undefined;
};

/** Returns whether the appointment is cancelled when the patient does not pay in time. */
export const isCancelledIfUnpaid = (clinic: Clinic, appointment: Appointment): boolean =>
  appointment.is_pending === appointmentStatus.toApprove &&
  appointment.payment_status === paymentStatus.pending &&
  getPaymentTimeLimitSeconds(clinic) !== undefined &&
  catalogue(clinic).activities.some(
    (activity) => activity.activityid === appointment.activityid && activity.payment === 2,
  );

/**
 * Cancels appointments that were not paid within the time limit or before they begin. Called before every request,
 * because the platform has no timer for this.
 */
export const cancelUnpaidAppointments = (clinic: Clinic): void => {
  const timeLimit = getPaymentTimeLimitSeconds(clinic) ?? Number.POSITIVE_INFINITY;
  for (const appointment of appointments(clinic).values()) {
    if (appointment.created + timeLimit > clinic.unixSeconds() && appointment.start > clinic.wallSeconds()) continue;
    if (!isCancelledIfUnpaid(clinic, appointment)) continue;
    appointment.is_pending = appointmentStatus.cancelledByClinic;
    offerSlotToWaitingList(clinic, appointment);
  }
};
