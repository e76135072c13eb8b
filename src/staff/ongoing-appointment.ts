import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { getPatientCompleteName } from "../records/reservation-patient.ts";
import { t } from "../translations/translator.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";

/** The route of the doctor's page for an appointment. Also the key of unsaved texts on that page. */
export const getDoctorAppointmentRoute = (resid: Id | null | undefined): string =>
  `agenda/${encodePathSegment(resid)}/summary`;

/** Returns the appointment with this id if it is the latest that was booked. */
export function findJustBookedAppointment(KIV: Kiv, resid: Id): ReservationFields | undefined {
  const booked = KIV.localStorage.get("last_reservation_added");
  return booked && String(booked.resid) === String(resid) ? booked : undefined;
}

/**
 * Returns a link back to the ongoing appointment, for the page of an appointment that the doctor has just booked. The
 * patient may still be in the room. The link contains the patient's name, because the new appointment may be for
 * somebody else.
 */
export function getOngoingAppointmentLink(
  KIV: Kiv,
  isJustBooked: boolean,
): { label: string; open(): void } | undefined {
  const ongoingAppointment = isJustBooked && KIV.localStorage.get("ongoingAppointment");
  if (!ongoingAppointment) return undefined;
  const time = formatAppointmentDateTime(KIV, ongoingAppointment.start_date ?? "", ongoingAppointment.startTime);
  return {
    label: t("Kiv Back To Visit", [`${ongoingAppointment.patientName}, ${time}`]),
    open: () => KIV.changePage("agenda", getDoctorAppointmentRoute(ongoingAppointment.resid)),
  };
}

/**
 * Saves `reservation` as the ongoing appointment. Call this when staff book another appointment from the page of
 * `reservation`. Does nothing for the front desk, where the patient is on the phone and the next booking is for another
 * caller. If `reservation` itself was just booked during an ongoing appointment, the app keeps that ongoing appointment.
 */
export function saveOngoingAppointment(KIV: Kiv, reservation: ReservationFields): void {
  if (!KIV.isResourceLoggedIn()) return;
  const { resid, start_date, startTime } = reservation;
  const isFollowUp = Boolean(findJustBookedAppointment(KIV, resid ?? "") && KIV.localStorage.get("ongoingAppointment"));
  const patientName = getPatientCompleteName(reservation).trim();
  if (!isFollowUp) KIV.localStorage.set("ongoingAppointment", { resid, start_date, startTime, patientName });
}

/** Call this when the doctor opens the day's list or another appointment. */
export const deleteOngoingAppointment = (KIV: Kiv): void => void KIV.localStorage.unset("ongoingAppointment");
