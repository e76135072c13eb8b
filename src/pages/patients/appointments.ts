import { toInstanceClock } from "../../core/formats/date-helpers.ts";
import { formatAppointmentTime, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { mayStaffCancel } from "../../records/cancelling.ts";
import { visitWithOwnPayment } from "../../records/own-payment.ts";
import { deadlineOf, deadlineText } from "../../records/payment-deadline.ts";
import { moneyOfCancelled, moneyOfCancelledText } from "../../records/refund.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { isOnlinePaymentOpen } from "../../records/reservation-payment.ts";
import {
  getReservationStatusTag,
  isOnlyOffered,
  isPaymentOpen,
  isRemoteMeetingReservation,
  isReservationCancelled,
} from "../../records/reservation-status.ts";
import { isCancellationUnknown } from "../../records/visit-matter.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";

/**
 * Whoever books for themselves and is to pay online is led to the payment. Of one that was called off at the provider's,
 * or has been made this minute, the platform knows no more than that it is awaited. What the desk has booked nobody has
 * begun to pay.
 */
export const isPaymentAwaited = ({ payment_status, creator_profile }: ReservationFields): boolean =>
  isPaymentOpen({ payment_status }) && !realEmpty(payment_status) && !(wholeNumber(creator_profile) > 0);

/**
 * Says of what the patient can still pay online that it is not paid, and until when it has to be; and what becomes of the
 * money for a cancelled one.
 */
export function openPaymentText(KIV: Kiv, reservation: ReservationFields): string {
  if (isReservationCancelled(reservation)) return moneyOfCancelledText(KIV, reservation);
  const known = visitWithOwnPayment(KIV, reservation);
  if (!isOnlinePaymentOpen(KIV, known)) return "";
  const state = isPaymentAwaited(known) ? t("Kiv Online Payment Awaited") : t("Kiv Not Paid Online");
  const text = deadlineText(KIV, known);
  // A text with a deadline also says that the payment is open.
  return deadlineOf(KIV, known) ? text : [state, text].filter(Boolean).join(". ");
}

/** What a list says of the money beside the state; who opens the appointment reads the rest. */
function paymentBeside(KIV: Kiv, reservation: ReservationFields, state: string): string {
  if (state === "APPOINTMENT_STATUS_TAG_PAYMENT_PENDING") return deadlineText(KIV, reservation);
  return moneyOfCancelled(KIV, reservation) === "kept" ? "" : openPaymentText(KIV, reservation);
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
  /** Beside the state, where that does not say all about the payment. */
  payment?: string;
  isReschedulable: boolean;
  isCancellable: boolean;
  isBookable: boolean;
}

export interface SplitAppointments {
  future?: ReservationFields[];
  past?: ReservationFields[];
}

/** What a list shows of an appointment; worked out only for those that are drawn. */
export function appointmentItem(KIV: Kiv, reservation: ReservationFields, isPast: boolean): AppointmentItem {
  const isCancelled = isReservationCancelled(reservation);
  const mayMove = !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations"));
  const shows = (widget: string) => KIV.config.isSearchWidgetEnabled(widget);
  const { new_status } = getReservationStatusTag(KIV, visitWithOwnPayment(KIV, reservation));
  return {
    resid: reservation.resid ?? "",
    date: formatAppointmentTime(KIV, reservation.start_date ?? "", reservation.startTime),
    activity: reservation.activityTitle ?? "",
    typology: reservation.typologyTitle ?? "",
    resource: (shows("resources") && reservation.resourceName) || undefined,
    area: (shows("areas") && empty(reservation.isHiddenArea) && reservation.areaTitle) || undefined,
    insurance: (shows("insurances") && reservation.insuranceTitle) || undefined,
    tags: [new_status, ...(isRemoteMeetingReservation(reservation) ? ["APPOINTMENT_TAG_REMOTE"] : [])],
    payment: paymentBeside(KIV, reservation, new_status) || undefined,
    // Whoever moved an offer would leave the patient's own appointment where it was.
    isReschedulable:
      !isCancelled &&
      !isPast &&
      !isOnlyOffered(reservation) &&
      !isCancellationUnknown(reservation) &&
      !empty(reservation.is_reschedulable) &&
      mayMove,
    isCancellable: !isPast && mayStaffCancel(KIV, reservation),
    isBookable: (isCancelled || isPast) && KIV.TM.isMenuPageVisibileForUserRole("search"),
  };
}

/** What is past in the order of the answer, which begins with the latest; what is to come begins with the next one. */
export function splitPatientAppointments(KIV: Kiv, reservations: ReservationFields[]): Required<SplitAppointments> {
  const split: Required<SplitAppointments> = { future: [], past: [] };
  // On the clinic's clock, which is read once for a history of years.
  const now = toInstanceClock(KIV, new Date());
  for (const reservation of reservations) {
    const { start_date, startTime } = reservation;
    const isPast = humanDateToDateObj(KIV, start_date ?? "", startTime) < now;
    split[isPast ? "past" : "future"].push(reservation);
  }
  split.future.reverse();
  return split;
}
