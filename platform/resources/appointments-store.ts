import { demoAppointments } from "../demo/appointments.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Appointment, firstReserved, localId } from "./appointment.ts";

export const appointments: (clinic: Clinic) => Map<string, Appointment> = perClinic(
  (clinic) => new Map(demoAppointments(clinic).map((one) => [one.resid, one])),
);

export const numbered = (clinic: Clinic, id: string): Appointment | undefined =>
  [...appointments(clinic).values()].find(({ resid }) => localId(resid) === id);

export const nextReserved = (clinic: Clinic): string => {
  const known = [...appointments(clinic).values()].map(({ reserved_legacyid }) => Number(reserved_legacyid));
  return String(Math.max(Number(firstReserved) - 1, ...known) + 1);
};
