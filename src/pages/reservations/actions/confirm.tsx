/*
 * Lets the patient confirm attendance, but only for a time that they have seen. A press fetches
 * the appointment again and compares its start with the one on the page. If it is unchanged, the
 * confirmation is sent at once; if it has moved, the store is updated and the patient decides
 * about the new time in a dialog, or only reads a warning when that time cannot be confirmed now.
 * One function supplies the wording for the button, the note and the dialog.
 */
import { formatHourMinute, subtractHoursOnInstanceClock } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { createPageLeftCheck } from "../../../core/page/page-left-check.ts";
import { UiConfirmDialog, useKiv } from "../../../kit/index.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import { addNewTimeToMsg } from "../../../records/rescheduled-appointment.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getOtherPatientFirstName } from "../../../records/reservation-patient.ts";
import {
  getReservationStartDate,
  isRemoteReservation,
  isReservationCancelled,
  ReservationConfirmability,
} from "../../../records/reservation-status.ts";
import { refetchAppointment } from "../../../shell/refetch-appointment.ts";
import { t } from "../../../translations/translator.ts";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { type ReservationsState, updateReservationFields, useReservationsDispatch } from "../store.ts";
import { confirmAppointment } from "../thunks.ts";
import type { ActionDialogProps, AppointmentAction } from "./appointment-action.ts";

const { notConfirmable, confirmableOutOfTimeWindow, confirmable } = ReservationConfirmability;

/**
 * Returns a text with the time from which the patient can confirm. Returns an empty text if the clinic has not set one.
 */
function getConfirmableFromText(KIV: Kiv, reservation: ReservationFields, state: ReservationsState): string {
  const { resid, start_date, startTime } = reservation;
  // The settings are kept per database, whose name is derived from the appointment's id. Optional
  // chaining covers settings that are absent.
  const settings = state.additionalData.kiv_configurations?.[KIV.getDBNameById(resid ?? "")];
  const hours = toInteger(settings?.confirmable_time_frame);
  const start = getReservationStartDate(KIV, { start_date, startTime });
  // NaN in either value makes the sum NaN, so one check covers missing hours and an unreadable
  // start. The sum itself has no meaning.
  if (Number.isNaN(hours + start.getTime())) return "";
  const confirmableFrom = subtractHoursOnInstanceClock(KIV, start, hours);
  // Date first, then time: the phrases receive these as their first two values, and the name, if
  // there is one, follows as the third.
  const dateAndTime = [
    formatWeekdayDateMonth(KIV, confirmableFrom),
    formatClockTime(KIV, formatHourMinute(confirmableFrom)),
  ];
  return getConfirmationTexts(KIV, reservation, dateAndTime).notYetText;
}

/**
 * Returns the texts for the confirmation. Phone and video appointments have their own texts. The texts for an
 * appointment at the clinic contain the patient's first name if the appointment is for a family member.
 */
function getConfirmationTexts(KIV: Kiv, reservation: ReservationFields, from: string[] = []) {
  const name = getOtherPatientFirstName(KIV, reservation);
  // Comes before the check of the name, so a family member's phone or video appointment gets the
  // remote texts, without a name.
  if (isRemoteReservation(reservation)) {
    return {
      note: t("KIV Patient Confirmation Window Label: remote"),
      answer: t("KIV Confirm Reservation: remote"),
      notYetText: t("KIV Patient Out Confirmation Window Label: remote", from),
    };
  }
  if (name) {
    return {
      note: t("KIV Patient Confirmation Window Label: others", [name]),
      answer: t("KIV Confirm Reservation: others", [name]),
      notYetText: t("KIV Patient Out Confirmation Window Label: others", [...from, name]),
    };
  }
  return {
    note: t("KIV Patient Confirmation Window Label"),
    answer: t("KIV Confirm Reservation"),
    notYetText: t("KIV Patient Out Confirmation Window Label", from),
  };
}

/**
 * Shared by the dialog and the warning. It needs the appointment with the new time, since the
 * message is completed from the fields passed in.
 */
const getRescheduledText = (KIV: Kiv, reservation: ReservationFields): string =>
  addNewTimeToMsg(KIV, reservation, t("Kiv Admin Move Arrived"));

/**
 * Opened only after the start has changed. Declining just closes it and sends nothing, so the
 * appointment stays unconfirmed.
 */
function ConfirmNewTimeDialog({ reservation, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const confirmNewTime = () => {
    // Closes before sending, so the dialog does not stay open while the request runs and its
    // button cannot be pressed a second time.
    onClose();
    dispatch(confirmAppointment(KIV, reservation));
  };
  return (
    <UiConfirmDialog
      open={open}
      label={getRescheduledText(KIV, reservation)}
      cancelLabel={t("Kiv Offer Decide Later")}
      onCancel={onClose}
      confirmLabel={getConfirmationTexts(KIV, reservation).answer}
      onConfirm={confirmNewTime}
    />
  );
}

export const confirmAttendanceAction: AppointmentAction = {
  name: "confirm",
  place: "attendance",
  label: (KIV, reservation) => getConfirmationTexts(KIV, reservation).answer,
  icon: "CircleCheckLight",
  // The button also appears while it is too early to confirm; the note then gives the reason.
  isShown: (KIV, { is_confirmable }) => is_confirmable !== notConfirmable && isPageBlockVisible(KIV, "confirm_button"),
  note(KIV, reservation, state) {
    // Converted so that a number sent as text matches too. A state other than the two below gets
    // no note.
    const confirmability = Number(reservation.is_confirmable);
    if (confirmability === confirmableOutOfTimeWindow) return getConfirmableFromText(KIV, reservation, state);
    return confirmability === confirmable ? getConfirmationTexts(KIV, reservation).note : "";
  },
  /**
   * Fetches the appointment first, because the clinic may have rescheduled it. The patient then has to confirm the new
   * time.
   */
  async run({ KIV, reservation: shownReservation, dispatch, openDialog }) {
    // Must be created before the request is awaited, so that it can tell whether the patient left
    // the page in the meantime.
    const isPageLeft = createPageLeftCheck();
    const currentReservation = await refetchAppointment(KIV, shownReservation.resid ?? "", true);
    // Without a current appointment there is nothing to compare, and after the page is left a
    // dialog or alert would appear out of place. No confirmation is sent in either case.
    if (!currentReservation || isPageLeft()) return;
    // Sends the confirmation even if the appointment is cancelled, because the platform's response explains the
    // cancellation.
    if (isSameStartTime(shownReservation, currentReservation) || isReservationCancelled(currentReservation)) {
      // Example: shown at 10:00 and still at 10:00, the appointment is confirmed without a further
      // question. Moved to 11:00, it passes this point only if it is cancelled.
      void dispatch(confirmAppointment(KIV, shownReservation));
      return;
    }
    // Runs before the dialog or the warning, so that the page behind them has the new time as
    // well.
    dispatch(updateReservationFields({ resid: shownReservation.resid ?? "", fields: currentReservation }));
    // Judges the fetched fields, because the new time may fall outside the period for confirming
    // even if the old one did not. In that case the patient is only told about the move.
    if (Number(currentReservation.is_confirmable) === confirmable) openDialog();
    else KIV.execute("KIV:alert", { type: "warning", msg: getRescheduledText(KIV, currentReservation) });
  },
  Dialog: ConfirmNewTimeDialog,
};
