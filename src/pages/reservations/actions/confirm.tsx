import { formatHourMinute, getInstanceClockBefore } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { watchPage } from "../../../core/page/left-page.ts";
import { UiConfirmDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import { toldWithNewTime } from "../../../records/moved-visit.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { othersName } from "../../../records/reservation-patient.ts";
import {
  getReservationStartDate,
  isRemoteReservation,
  isReservationCancelled,
  ReservationConfirmability,
} from "../../../records/reservation-status.ts";
import { currentAppointment } from "../../../shell/current-appointment.ts";
import { isSameStart } from "../../../utilities/clock.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { confirmAppointment } from "../operations.ts";
import { amendReservation, type ReservationsState, useReservationsDispatch } from "../store.ts";
import type { ActionDialogProps, AppointmentAction } from "./action.ts";

const { notConfirmable, confirmableOutOfTimeWindow, confirmable } = ReservationConfirmability;

/** Says from when on the patient can confirm; nothing where the clinic has not told. */
function opening(KIV: Kiv, reservation: ReservationFields, state: ReservationsState): string {
  const { resid, start_date, startTime } = reservation;
  const settings = state.additionalData.kiv_configurations?.[KIV.getDBNameById(resid ?? "")];
  const hours = wholeNumber(settings?.confirmable_time_frame);
  const start = getReservationStartDate(KIV, { start_date, startTime });
  if (Number.isNaN(hours + start.getTime())) return "";
  const from = getInstanceClockBefore(KIV, start, hours);
  const moment = [formatWeekdayDateMonth(KIV, from), formatClockTime(KIV, formatHourMinute(from))];
  return question(KIV, reservation, moment).later;
}

/** Nobody comes to a visit by telephone or video, and a relative is named. */
function question(KIV: Kiv, reservation: ReservationFields, from: string[] = []) {
  const name = othersName(KIV, reservation);
  if (isRemoteReservation(reservation)) {
    return {
      note: t("KIV Patient Confirmation Window Label: remote"),
      answer: t("KIV Confirm Reservation: remote"),
      later: t("KIV Patient Out Confirmation Window Label: remote", from),
    };
  }
  if (name) {
    return {
      note: t("KIV Patient Confirmation Window Label: others", [name]),
      answer: t("KIV Confirm Reservation: others", [name]),
      later: t("KIV Patient Out Confirmation Window Label: others", [...from, name]),
    };
  }
  return {
    note: t("KIV Patient Confirmation Window Label"),
    answer: t("KIV Confirm Reservation"),
    later: t("KIV Patient Out Confirmation Window Label", from),
  };
}

const movedText = (KIV: Kiv, reservation: ReservationFields): string =>
  toldWithNewTime(KIV, reservation, t("Kiv Admin Move Arrived"));

function MovedDialog({ reservation, open, onClose }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const confirmIt = () => {
    onClose();
    dispatch(confirmAppointment(KIV, reservation));
  };
  return (
    <UiConfirmDialog
      open={open}
      label={movedText(KIV, reservation)}
      cancelLabel={t("Kiv Offer Decide Later")}
      onCancel={onClose}
      confirmLabel={question(KIV, reservation).answer}
      onConfirm={confirmIt}
    />
  );
}

export const confirm: AppointmentAction = {
  name: "confirm",
  place: "attendance",
  label: (KIV, reservation) => question(KIV, reservation).answer,
  icon: "CircleCheckLight",
  isShown: (KIV, { is_confirmable }) => is_confirmable !== notConfirmable && isBlockAllowed(KIV, "confirm_button"),
  note(KIV, reservation, state) {
    const confirmability = Number(reservation.is_confirmable);
    if (confirmability === confirmableOutOfTimeWindow) return opening(KIV, reservation, state);
    return confirmability === confirmable ? question(KIV, reservation).note : "";
  },
  /** The clinic may have moved the visit since the page was read, and nobody confirms a time that they have not seen. */
  async run({ KIV, reservation: shown, dispatch, ask }) {
    const isLeft = watchPage();
    const now = await currentAppointment(KIV, shown.resid ?? "", true);
    if (!now || isLeft()) return;
    // Of a visit that was cancelled the platform says so.
    if (isSameStart(shown, now) || isReservationCancelled(now)) {
      void dispatch(confirmAppointment(KIV, shown));
      return;
    }
    dispatch(amendReservation({ resid: shown.resid ?? "", fields: now }));
    if (Number(now.is_confirmable) === confirmable) ask();
    else KIV.execute("KIV:alert", { type: "warning", msg: movedText(KIV, now) });
  },
  Dialog: MovedDialog,
};
