import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { flag, isRecord, text } from "../kernel/fields.ts";
import { DAY, HOUR, MINUTE } from "../kernel/time.ts";
import { type Appointment, payment, pending } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { offerToWaiting } from "./waiting-list.ts";

/** Seconds from the booking on; nothing where the clinic waits for its money. */
const timeToPay = ({ settings: { reservationPaymentPolicy: policy } }: Clinic): number | undefined => {
  const rule = isRecord(policy) ? policy.patientCancellationIfNotPaidWithin : undefined;
  if (!isRecord(rule) || !flag(rule.enabled)) return undefined;
  const advance = text(rule.advance);
  const unit = /\d\s*m/i.test(advance) ? MINUTE : /\d\s*[dg]/i.test(advance) ? DAY : HOUR;
  return Number.parseInt(advance, 10) * unit || undefined;
};

/** Whether the appointment goes when it is not paid in time. */
export const lapses = (clinic: Clinic, one: Appointment): boolean =>
  one.is_pending === pending.toApprove &&
  one.payment_status === payment.pending &&
  timeToPay(clinic) !== undefined &&
  catalogue(clinic).activities.some((each) => each.activityid === one.activityid && each.payment === 2);

/** Cancels what has to be paid in advance and was not, whoever looks. */
export const cancelUnpaid = (clinic: Clinic): void => {
  const within = timeToPay(clinic) ?? Number.POSITIVE_INFINITY;
  for (const one of appointments(clinic).values()) {
    if (one.created + within > clinic.unix() && one.start > clinic.wall()) continue;
    if (!lapses(clinic, one)) continue;
    one.is_pending = pending.cancelledByClinic;
    offerToWaiting(clinic, one);
  }
};
