import type { Id } from "../../../core/envelope.ts";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { withBirthday } from "../../../records/user-fields.ts";
import { bookedLast } from "../../../staff/visit-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";

export const patientName = ({ fname, social_name, lname }: ReservationFields): string =>
  `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`} ${lname ?? ""}`.trim();

/** For windows, which cover the patient's page, and for messages, which may reach another one. */
export const patientInWindow = (reservation: ReservationFields): string =>
  withBirthday(patientName(reservation), reservation.birthday);

/** For what must not be said of another visit of the same patient. */
export const visitInWindow = (KIV: Kiv, reservation: ReservationFields): string =>
  `${patientInWindow(reservation)}, ${formatAppointmentTime(KIV, reservation.start_date ?? "", reservation.startTime)}`;

export const patientId = (KIV: Kiv, reservation: ReservationFields): Id | null => patientOf(KIV, reservation) ?? null;

/** Whether it is the signed-in doctor's, and not a colleague's. */
export const isOwnVisit = (KIV: Kiv, { resourceid }: ReservationFields): boolean =>
  String(resourceid) === String(KIV.getLoggedUserId());

/** A doctor may book with colleagues, whose appointments do not open for them. */
export function bookedWithColleague(KIV: Kiv, resid: Id): ReservationFields | undefined {
  const booked = bookedLast(KIV, resid);
  return booked && !isOwnVisit(KIV, booked) ? booked : undefined;
}
