import { shiftToInstanceTimeZone } from "../../core/formats/date-helpers.ts";
import { formatAppointmentDateTime, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { applyPendingPaymentToAppointment } from "../../records/apply-pending-payment.ts";
import { isCancellationResultUnknown } from "../../records/appointment-subject.ts";
import { canStaffCancel } from "../../records/cancellation-rules.ts";
import { getPaymentDeadline, getPaymentDeadlineSentence } from "../../records/payment-deadline.ts";
import { getUnrefundedPaymentState, getUnrefundedPaymentText } from "../../records/refund.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { canBePaidOnline } from "../../records/reservation-payment.ts";
import {
  getReservationStatusTag,
  isPaymentNotStarted,
  isRemoteMeetingReservation,
  isReservationCancelled,
  isUnacceptedOffer,
} from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";

/**
 * Checks whether the patient has booked online and the platform still expects the payment. The platform may not know
 * yet that the patient has cancelled the payment. Returns false for appointments that staff have booked, because no
 * payment was started for them.
 */
export const isOnlinePaymentPending = ({ payment_status, creator_profile }: ReservationFields): boolean =>
  isPaymentNotStarted({ payment_status }) && !realEmpty(payment_status) && !(toInteger(creator_profile) > 0);

/**
 * Returns a text for staff if the patient can still pay online: the deadline, or that the payment is missing. For a
 * cancelled appointment, the text says what happens to the money. Returns "" if there is nothing to say.
 */
export function getPaymentNotice(KIV: Kiv, reservation: ReservationFields): string {
  if (isReservationCancelled(reservation)) return getUnrefundedPaymentText(KIV, reservation);
  const reservationWithPayment = applyPendingPaymentToAppointment(KIV, reservation);
  if (!canBePaidOnline(KIV, reservationWithPayment)) return "";
  const state = isOnlinePaymentPending(reservationWithPayment)
    ? t("Kiv Online Payment Awaited")
    : t("Kiv Not Paid Online");
  const text = getPaymentDeadlineSentence(KIV, reservationWithPayment);
  // With a deadline, `text` already says that the payment is missing, so `state` is left out.
  return getPaymentDeadline(KIV, reservationWithPayment) ? text : [state, text].filter(Boolean).join(". ");
}

/**
 * Returns a shorter payment notice for lists, which leaves out what the status tag says already. The appointment's own
 * page has the full notice.
 */
function getListPaymentNotice(KIV: Kiv, reservation: ReservationFields, state: string): string {
  if (state === "APPOINTMENT_STATUS_TAG_PAYMENT_PENDING") return getPaymentDeadlineSentence(KIV, reservation);
  return getUnrefundedPaymentState(KIV, reservation) === "nonRefundable" ? "" : getPaymentNotice(KIV, reservation);
}

export interface AppointmentItem {
  resid: NonNullable<ReservationFields["resid"]>;
  date: string;
  activity: string;
  typology: string;
  resource?: string;
  area?: string;
  insurance?: string;
  tags: string[];
  /** Payment notice beside the status tag, if the tag does not say everything. */
  payment?: string;
  isReschedulable: boolean;
  isCancellable: boolean;
  isBookable: boolean;
}

export interface SplitAppointments {
  future?: ReservationFields[];
  past?: ReservationFields[];
}

/**
 * Creates the list item of an appointment. Call this only for appointments that are rendered, because a history can be
 * long.
 */
export function createAppointmentItem(KIV: Kiv, reservation: ReservationFields, isPast: boolean): AppointmentItem {
  const isCancelled = isReservationCancelled(reservation);
  const canStaffReschedule = !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations"));
  const isWidgetEnabled = (widget: string) => KIV.config.isSearchWidgetEnabled(widget);
  const { new_status: statusTag } = getReservationStatusTag(KIV, applyPendingPaymentToAppointment(KIV, reservation));
  return {
    resid: reservation.resid ?? "",
    date: formatAppointmentDateTime(KIV, reservation.start_date ?? "", reservation.startTime),
    activity: reservation.activityTitle ?? "",
    typology: reservation.typologyTitle ?? "",
    resource: (isWidgetEnabled("resources") && reservation.resourceName) || undefined,
    area: (isWidgetEnabled("areas") && empty(reservation.isHiddenArea) && reservation.areaTitle) || undefined,
    insurance: (isWidgetEnabled("insurances") && reservation.insuranceTitle) || undefined,
    tags: [statusTag, ...(isRemoteMeetingReservation(reservation) ? ["APPOINTMENT_TAG_REMOTE"] : [])],
    payment: getListPaymentNotice(KIV, reservation, statusTag) || undefined,
    // Staff cannot reschedule an offered earlier appointment before the patient accepts the offer. Otherwise the
    // patient would have two appointments, because the later one stays valid until then.
    isReschedulable:
      !isCancelled &&
      !isPast &&
      !isUnacceptedOffer(reservation) &&
      !isCancellationResultUnknown(reservation) &&
      !empty(reservation.is_reschedulable) &&
      canStaffReschedule,
    isCancellable: !isPast && canStaffCancel(KIV, reservation),
    isBookable: (isCancelled || isPast) && KIV.TM.isMenuPageVisibileForUserRole("search"),
  };
}

/** Splits appointments into past ones (latest first, as the platform sends them) and future ones (next one first). */
export function splitPatientAppointments(KIV: Kiv, reservations: ReservationFields[]): Required<SplitAppointments> {
  const split: Required<SplitAppointments> = { future: [], past: [] };
  // The clinic's local time. Calculated only once, because a patient's history can have hundreds of appointments.
  const clinicNow = shiftToInstanceTimeZone(KIV, new Date());
  for (const reservation of reservations) {
    const { start_date, startTime } = reservation;
    const isPast = humanDateToDateObj(KIV, start_date ?? "", startTime) < clinicNow;
    split[isPast ? "past" : "future"].push(reservation);
  }
  split.future.reverse();
  return split;
}
