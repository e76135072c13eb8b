import { isDateToday } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  getReservationStartDate,
  isFreeAfterDiscount,
  isPaymentCompulsory,
  isPaymentNotStarted,
  isRemoteMeetingReservation,
  isReservationApproved,
  isReservationStartPast,
  isReservationToApprove,
  isReservationUserConfirmed,
} from "../../../records/reservation-status.ts";
import { openVideoMeeting } from "../../../records/video-meeting.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./appointment-action.ts";

/**
 * Returns false if the app was opened from the video consultation, because the patient is already in the call. Also
 * returns false if the clinic hides the button from patients who come from its own booking page.
 */
const isVideoButtonAllowed = (KIV: Kiv) =>
  !KIV.config.isKIVLauncherFromVideoConsultation(KIV) && isPageBlockVisible(KIV, "start_video_button");

const isConfirmed = (reservation: ReservationFields) =>
  isReservationApproved(reservation) || isReservationUserConfirmed(reservation);

const canShowVideoCall = (KIV: Kiv, reservation: ReservationFields) =>
  isVideoButtonAllowed(KIV) &&
  isRemoteMeetingReservation(reservation) &&
  (isConfirmed(reservation) || isReservationToApprove(reservation)) &&
  empty(reservation.checked_out);

const isReservationToday = (KIV: Kiv, reservation: ReservationFields) =>
  isDateToday(KIV, getReservationStartDate(KIV, reservation));

export const isCallOnLaterDay = (KIV: Kiv, reservation: ReservationFields): boolean =>
  canShowVideoCall(KIV, reservation) &&
  !isReservationToday(KIV, reservation) &&
  !isReservationStartPast(KIV, reservation);

/**
 * Returns the reason why the patient cannot join yet: the payment or the clinic's confirmation is missing. Returns an
 * empty text if the appointment is confirmed.
 */
function getCannotJoinReason(KIV: Kiv, reservation: ReservationFields): string {
  if (!isReservationToApprove(reservation)) return "";
  if (isPayButtonVisible(KIV, reservation)) return t("Kiv Pay Online To Start Meeting");
  const isPaymentMissing =
    isPaymentCompulsory(reservation) && isPaymentNotStarted(reservation) && !isFreeAfterDiscount(reservation);
  const isTooLate = isPaymentMissing && isReservationStartPast(KIV, reservation);
  return t(isTooLate ? "Kiv Video Too Late To Pay" : "Kiv Video Once Confirmed");
}

export const videoCallAction: AppointmentAction = {
  name: "call",
  place: "call",
  label: () => t("KIV Call: video visit"),
  icon: "VideoLight",
  isShown: (KIV, reservation) => canShowVideoCall(KIV, reservation) && isReservationToday(KIV, reservation),
  isDisabled: (reservation) => !isConfirmed(reservation) || empty(reservation.meeting_join_url),
  note: getCannotJoinReason,
  async run({ KIV, reservation }) {
    await openVideoMeeting(KIV, reservation, "meeting_join_url");
  },
};
