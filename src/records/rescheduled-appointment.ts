import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { isSameStartTime } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isReservationCancelled } from "./reservation-status.ts";

export type AppointmentSlot = Pick<ReservationFields, "start_date" | "startTime" | "resourceid">;

export const isAppointmentAtSlot = (reservation: ReservationFields, slot: AppointmentSlot): boolean =>
  isSameStartTime(reservation, slot) &&
  (empty(slot.resourceid) || String(reservation.resourceid) === String(slot.resourceid));

const formatSlotTime = (KIV: Kiv, { start_date, startTime }: AppointmentSlot) =>
  formatAppointmentDateTime(KIV, start_date ?? "", startTime);

/** Adds the new time to a message. Use this if the page does not show the appointment itself. */
export const addNewTimeToMsg = (KIV: Kiv, newSlot: AppointmentSlot, msg = t("Kiv Move Arrived")): string =>
  `${msg} ${t("Kiv Move New Time", [formatSlotTime(KIV, newSlot)])}`;

/** Explains why an appointment is not at the slot to which it should have been moved. */
export function getNotRescheduledText(KIV: Kiv, reservation: ReservationFields, previousSlot: AppointmentSlot): string {
  if (isReservationCancelled(reservation)) return t("Kiv Move Cancelled");
  return isAppointmentAtSlot(reservation, previousSlot)
    ? t("Kiv Change Not Made")
    : t("Kiv Move Elsewhere", [formatSlotTime(KIV, reservation)]);
}
