import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { serviceName } from "../utilities/service-name.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { identifiedPatient, patientOf } from "./reservation-patient.ts";
import { visitMatter } from "./visit-matter.ts";

const listed = (...details: unknown[]): string => details.filter(Boolean).join(", ");

/** "Leo Rinaldi, Follow-up visit" */
export function visitName(KIV: Kiv, reservation: ReservationFields): string {
  // One's own appointments need no name.
  const isOthers = String(patientOf(KIV, reservation)) !== String(KIV.getLoggedUserId());
  return listed(isOthers && identifiedPatient(KIV, reservation), serviceName(reservation));
}

/** What a person knows an appointment by: "Leo Rinaldi, Follow-up visit, Mon 9 February, 09:00". */
export const aboutVisit = (KIV: Kiv, reservation: ReservationFields): string => {
  const { start_date, startTime } = reservation;
  return listed(visitName(KIV, reservation), start_date && formatAppointmentTime(KIV, start_date, startTime));
};

/** How the ledger of changes names an appointment. */
export const visitInLedger = (KIV: Kiv, reservation: ReservationFields) => ({
  matter: visitMatter(reservation.resid),
  about: aboutVisit(KIV, reservation),
  whom: KIV.isAdminLoggedIn() ? identifiedPatient(KIV, reservation) : undefined,
});
