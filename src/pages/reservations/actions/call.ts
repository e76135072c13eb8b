import { isDateToday } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isNothingLeft,
  isRemoteMeetingReservation,
  isReservationApproved,
  isReservationToApprove,
  isReservationUserConfirmed,
} from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./action.ts";

/** Opened from the video consultation, the app stands beside the call already. */
const isOffered = (KIV: Kiv) =>
  !KIV.config.isKIVLauncherFromVideoConsultation(KIV) && isBlockAllowed(KIV, "start_video_button");

const isAgreed = (reservation: ReservationFields) =>
  isReservationApproved(reservation) || isReservationUserConfirmed(reservation);

export const call: AppointmentAction = {
  name: "call",
  place: "call",
  label: () => t("KIV Call"),
  icon: "VideoLight",
  isShown: (KIV, reservation) =>
    isOffered(KIV) &&
    isRemoteMeetingReservation(reservation) &&
    (isAgreed(reservation) || isReservationToApprove(reservation)) &&
    isDateToday(KIV, getReservationStartDate(KIV, reservation)),
  isDisabled: (reservation) => !isAgreed(reservation) || empty(reservation.meeting_join_url),
  note: (_KIV, reservation) =>
    isReservationToApprove(reservation) && !isNothingLeft(reservation) ? t("Kiv Pay Online To Start Meeting") : "",
  run({ KIV, reservation }) {
    const address = reservation.meeting_join_url ?? "";
    if (isMobileApp()) KIV.bridge.openInSystem(address);
    else window.open(address, "_blank", "noopener");
  },
};
