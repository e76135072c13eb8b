import { formatHourMinute, getInstanceClockBefore } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getReservationStartDate, ReservationConfirmability } from "../../../records/reservation-status.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { confirmAppointment } from "../operations.ts";
import type { ReservationsState } from "../store.ts";
import type { AppointmentAction } from "./action.ts";

const { notConfirmable, confirmableOutOfTimeWindow, confirmable } = ReservationConfirmability;

/** Says from when on the patient can confirm; nothing where the clinic has not told. */
function opening(KIV: Kiv, { resid, start_date, startTime }: ReservationFields, state: ReservationsState): string {
  const settings = state.additionalData.kiv_configurations?.[KIV.getDBNameById(resid ?? "")];
  const hours = wholeNumber(settings?.confirmable_time_frame);
  const start = getReservationStartDate(KIV, { start_date, startTime });
  if (Number.isNaN(hours + start.getTime())) return "";
  const from = getInstanceClockBefore(KIV, start, hours);
  return t("KIV Patient Out Confirmation Window Label", [
    formatWeekdayDateMonth(KIV, from),
    formatClockTime(KIV, formatHourMinute(from)),
  ]);
}

export const confirm: AppointmentAction = {
  name: "confirm",
  place: "attendance",
  label: () => t("KIV Confirm Reservation"),
  icon: "CircleCheckLight",
  isShown: (KIV, { is_confirmable }) => is_confirmable !== notConfirmable && isBlockAllowed(KIV, "confirm_button"),
  note(KIV, reservation, state) {
    const confirmability = Number(reservation.is_confirmable);
    if (confirmability === confirmableOutOfTimeWindow) return opening(KIV, reservation, state);
    return confirmability === confirmable ? t("KIV Patient Confirmation Window Label") : "";
  },
  run: ({ KIV, reservation, dispatch }) => void dispatch(confirmAppointment(KIV, reservation)),
};
