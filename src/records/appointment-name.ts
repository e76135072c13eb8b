import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { getServiceName } from "../utilities/service-name.ts";
import { getAppointmentSubject } from "./appointment-subject.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getPatientId, getPatientNameWithBirthday } from "./reservation-patient.ts";

const joinDetails = (...details: unknown[]): string => details.filter(Boolean).join(", ");

/** Example: "Leo Rinaldi, Follow-up visit". */
export function getAppointmentName(KIV: Kiv, reservation: ReservationFields): string {
  // The user's own appointments need no patient name.
  const isForOtherPatient = String(getPatientId(KIV, reservation)) !== String(KIV.getLoggedUserId());
  return joinDetails(isForOtherPatient && getPatientNameWithBirthday(KIV, reservation), getServiceName(reservation));
}

/** Example: "Leo Rinaldi, Follow-up visit, Mon 9 February, 09:00". */
export const getAppointmentNameWithTime = (KIV: Kiv, reservation: ReservationFields): string => {
  const { start_date, startTime } = reservation;
  return joinDetails(
    getAppointmentName(KIV, reservation),
    start_date && formatAppointmentDateTime(KIV, start_date, startTime),
  );
};

/** Returns how the change tracker identifies and names an appointment. */
export const getAppointmentSubjectFields = (KIV: Kiv, reservation: ReservationFields) => ({
  subject: getAppointmentSubject(reservation.resid),
  subjectName: getAppointmentNameWithTime(KIV, reservation),
  patientName: KIV.isAdminLoggedIn() ? getPatientNameWithBirthday(KIV, reservation) : undefined,
});
