/*
 * Lets the patient confirm that they will attend, and words the button and its note to suit the
 * visit. `question` chooses the wording for a remote visit, a relative or the patient, and both
 * the label and the note draw on it. When it is too early to confirm, `opening` works out the
 * first possible moment and hands it to `question`. A press sends the confirmation straight away.
 */
import { formatHourMinute, getInstanceClockBefore } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { othersName } from "../../../records/reservation-patient.ts";
import {
  getReservationStartDate,
  isRemoteReservation,
  ReservationConfirmability,
} from "../../../records/reservation-status.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { confirmAppointment } from "../operations.ts";
import type { ReservationsState } from "../store.ts";
import type { AppointmentAction } from "./action.ts";

const { notConfirmable, confirmableOutOfTimeWindow, confirmable } = ReservationConfirmability;

/** Says from when on the patient can confirm; nothing where the clinic has not told. */
function opening(KIV: Kiv, reservation: ReservationFields, state: ReservationsState): string {
  const { resid, start_date, startTime } = reservation;
  // The settings are kept per database, so the name is derived from the appointment's id. Optional
  // chaining covers settings that are absent.
  const settings = state.additionalData.kiv_configurations?.[KIV.getDBNameById(resid ?? "")];
  const hours = wholeNumber(settings?.confirmable_time_frame);
  const start = getReservationStartDate(KIV, { start_date, startTime });
  // The sum serves only as a test: it is NaN as soon as either the hours or the start is, so one
  // check covers both.
  if (Number.isNaN(hours + start.getTime())) return "";
  const from = getInstanceClockBefore(KIV, start, hours);
  const moment = [formatWeekdayDateMonth(KIV, from), formatClockTime(KIV, formatHourMinute(from))];
  // Only `later` uses the moment; the other two wordings ignore it.
  return question(KIV, reservation, moment).later;
}

/** Nobody comes to a visit by telephone or video, and a relative is named. */
function question(KIV: Kiv, reservation: ReservationFields, from: string[] = []) {
  const name = othersName(KIV, reservation);
  // Tested before the name, so a remote visit of a relative gets the remote wording.
  if (isRemoteReservation(reservation)) {
    return {
      note: t("Kiv Confirm Time Note"),
      answer: t("Kiv Confirm Time"),
      later: t("Kiv Confirm Time Later", from),
    };
  }
  if (name) {
    // The day and time fill the first two placeholders and the name the third, so the phrase
    // depends on this order.
    return {
      note: t("Kiv Confirm Others Note", [name]),
      answer: t("Kiv Confirm Others", [name]),
      later: t("Kiv Confirm Others Later", [...from, name]),
    };
  }
  return {
    note: t("KIV Patient Confirmation Window Label"),
    answer: t("KIV Confirm Reservation"),
    later: t("KIV Patient Out Confirmation Window Label", from),
  };
}

export const confirm: AppointmentAction = {
  name: "confirm",
  place: "attendance",
  label: (KIV, reservation) => question(KIV, reservation).answer,
  icon: "CircleCheckLight",
  isShown: (KIV, { is_confirmable }) => is_confirmable !== notConfirmable && isBlockAllowed(KIV, "confirm_button"),
  note(KIV, reservation, state) {
    // Converted so that a number sent as text matches too.
    const confirmability = Number(reservation.is_confirmable);
    // The button is shown in this state too, and the note tells from when it can be used.
    if (confirmability === confirmableOutOfTimeWindow) return opening(KIV, reservation, state);
    return confirmability === confirmable ? question(KIV, reservation).note : "";
  },
  run: ({ KIV, reservation, dispatch }) => void dispatch(confirmAppointment(KIV, reservation)),
};
