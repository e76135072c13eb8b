import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getPatientCompleteName, patientOf } from "./reservation-helpers.ts";

/** What a person knows an appointment by: "Leo Rinaldi, Follow-up visit, Mon 9 February, 09:00". */
export function aboutVisit(KIV: Kiv, reservation: ReservationFields): string {
  const { activity_web_title, activityTitle, start_date, startTime } = reservation;
  // One's own appointments need no name.
  const isOthers = String(patientOf(KIV, reservation)) !== String(KIV.getLoggedUserId());
  const details = [
    isOthers && getPatientCompleteName(reservation).trim(),
    activity_web_title || activityTitle,
    start_date && formatAppointmentTime(KIV, start_date, startTime),
  ];
  return details.filter(Boolean).join(", ");
}
