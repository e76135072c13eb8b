import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { getServiceName } from "../utilities/service-name.ts";
import { getAppointmentSubjectKey } from "./appointment-subject.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getPatientId, getPatientNameWithBirthdayForStaff } from "./reservation-patient.ts";

const joinDetails = (...details: unknown[]): string => details.filter(Boolean).join(", ");

/** Example: "Leo Rinaldi, Follow-up visit". */
export function getAppointmentName(KIV: Kiv, reservation: ReservationFields): string {
  // Leaves out the patient's name if the appointment is for the user.
  const isForOtherPatient = String(getPatientId(KIV, reservation)) !== String(KIV.getLoggedUserId());
  return joinDetails(
    isForOtherPatient && getPatientNameWithBirthdayForStaff(KIV, reservation),
    getServiceName(reservation),
  );
}

/** Example: "Leo Rinaldi, Follow-up visit, Mon 9 February, 09:00". */
export const getAppointmentNameWithTime = (KIV: Kiv, reservation: ReservationFields): string => {
  const { start_date, startTime } = reservation;
  return joinDetails(
    getAppointmentName(KIV, reservation),
    start_date && formatAppointmentDateTime(KIV, start_date, startTime),
  );
};

/** Returns the fields with which the change tracker identifies an appointment and names it in messages. */
export const getAppointmentChangeTrackerFields = (KIV: Kiv, reservation: ReservationFields) => ({
  subject: getAppointmentSubjectKey(reservation.resid),
  subjectName: getAppointmentNameWithTime(KIV, reservation),
  patientName: KIV.isAdminLoggedIn() ? getPatientNameWithBirthdayForStaff(KIV, reservation) : undefined,
});
