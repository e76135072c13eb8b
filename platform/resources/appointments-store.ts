/*
 * Keeps each clinic's appointments in a map by their full `resid`, filled from the demo
 * appointments, and finds or numbers them by other ids.
 */
import { createDemoAppointments } from "../demo/appointments.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Appointment, FIRST_RESERVED_LEGACY_ID, getLocalId } from "./appointment.ts";

export const appointments: (clinic: Clinic) => Map<string, Appointment> = defineClinicState(
  (clinic) => new Map(createDemoAppointments(clinic).map((appointment) => [appointment.resid, appointment])),
);

export const findAppointmentByLocalId = (clinic: Clinic, id: string): Appointment | undefined =>
  [...appointments(clinic).values()].find(({ resid }) => getLocalId(resid) === id);

export const getNextReservedLegacyId = (clinic: Clinic): string => {
  // Appointments without such an id count as 0. The lower bound of 7002 makes 7003 the first
  // result; if 7005 is the highest, 7006 follows.
  const reservedIds = [...appointments(clinic).values()].map(({ reserved_legacyid }) => Number(reserved_legacyid));
  return String(Math.max(Number(FIRST_RESERVED_LEGACY_ID) - 1, ...reservedIds) + 1);
};
