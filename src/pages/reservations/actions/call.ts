/*
 * Provides the button that joins a video visit, and a note on what the visit still waits for.
 * `isVideoVisit` holds the shared conditions: on the day itself the button is shown, and
 * `isCallLater` covers the days before. A visit that still awaits approval already shows the
 * button, but it stays disabled until the visit is agreed and has a join link.
 */
import { isDateToday } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import { openMeeting } from "../../../records/meeting.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  getReservationStartDate,
  isNothingLeft,
  isPaymentCompulsory,
  isPaymentOpen,
  isRemoteMeetingReservation,
  isReservationApproved,
  isReservationStartPast,
  isReservationToApprove,
  isReservationUserConfirmed,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./action.ts";

/** Opened from the video consultation, the app stands beside the call already. */
const isOffered = (KIV: Kiv) =>
  !KIV.config.isKIVLauncherFromVideoConsultation(KIV) && isBlockAllowed(KIV, "start_video_button");

const isAgreed = (reservation: ReservationFields) =>
  isReservationApproved(reservation) || isReservationUserConfirmed(reservation);

const isVideoVisit = (KIV: Kiv, reservation: ReservationFields) =>
  isOffered(KIV) &&
  isRemoteMeetingReservation(reservation) &&
  (isAgreed(reservation) || isReservationToApprove(reservation)) &&
  empty(reservation.checked_out);

const isToday = (KIV: Kiv, reservation: ReservationFields) =>
  isDateToday(KIV, getReservationStartDate(KIV, reservation));

/** A video visit that one will join here on another day. */
export const isCallLater = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isVideoVisit(KIV, reservation) && !isToday(KIV, reservation) && !isReservationStartPast(KIV, reservation);

/** What the visit still waits for. */
function openNote(KIV: Kiv, reservation: ReservationFields): string {
  if (!isReservationToApprove(reservation)) return "";
  if (isPayButtonVisible(KIV, reservation)) return t("Kiv Pay Online To Start Meeting");
  // A compulsory payment counts as unpaid only if it is open and something is left to pay.
  // Otherwise the note says that the visit awaits confirmation, even after its start.
  const isUnpaid = isPaymentCompulsory(reservation) && isPaymentOpen(reservation) && !isNothingLeft(reservation);
  const isTooLate = isUnpaid && isReservationStartPast(KIV, reservation);
  return t(isTooLate ? "Kiv Video Too Late To Pay" : "Kiv Video Once Confirmed");
}

export const call: AppointmentAction = {
  name: "call",
  place: "call",
  label: () => t("KIV Call: video visit"),
  icon: "VideoLight",
  // Does not check whether the start is past, so a patient who is late can still join that day,
  // until `checked_out` is set.
  isShown: (KIV, reservation) => isVideoVisit(KIV, reservation) && isToday(KIV, reservation),
  isDisabled: (reservation) => !isAgreed(reservation) || empty(reservation.meeting_join_url),
  note: openNote,
  // Returns a promise, so the button shows a spinner until `openMeeting` settles.
  async run({ KIV, reservation }) {
    await openMeeting(KIV, reservation, "meeting_join_url");
  },
};
