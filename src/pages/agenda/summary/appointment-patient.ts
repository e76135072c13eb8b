import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { addBirthdayToName } from "../../../records/user-fields.ts";
import { findJustBookedAppointment } from "../../../staff/ongoing-appointment.ts";
import { empty } from "../../../utilities/emptiness.ts";

export const patientName = ({ fname, social_name, lname }: ReservationFields): string =>
  `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`} ${lname ?? ""}`.trim();

/**
 * Returns the patient's name and birthday, for dialogs that cover the page and for alerts that may appear on another
 * page.
 */
export const getPatientNameAndBirthday = (reservation: ReservationFields): string =>
  addBirthdayToName(patientName(reservation), reservation.birthday);

/**
 * Returns the patient's name and birthday with the appointment's time, because a patient may have several appointments.
 */
export const getPatientAndAppointmentTime = (KIV: Kiv, reservation: ReservationFields): string =>
  `${getPatientNameAndBirthday(reservation)}, ${formatAppointmentDateTime(KIV, reservation.start_date ?? "", reservation.startTime)}`;

export const getPatientIdOrNull = (KIV: Kiv, reservation: ReservationFields): Id | null =>
  getPatientId(KIV, reservation) ?? null;

/** Returns whether the appointment is with the signed-in doctor. */
export const isOwnAppointment = (KIV: Kiv, { resourceid }: ReservationFields): boolean =>
  String(resourceid) === String(KIV.getLoggedUserId());

/**
 * Returns the appointment if the doctor has just booked it with a colleague, otherwise undefined. The page then
 * explains why the doctor cannot open it.
 */
export function findNewBookingWithColleague(KIV: Kiv, resid: Id): ReservationFields | undefined {
  const lastBooking = findJustBookedAppointment(KIV, resid);
  return lastBooking && !isOwnAppointment(KIV, lastBooking) ? lastBooking : undefined;
}
