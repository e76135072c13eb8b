import type { Kiv } from "../core/kiv.ts";

/** The clinic's menu can hide every list of a patient's own appointments. */
export const hasAppointmentList = (KIV: Kiv): boolean =>
  ["myReservations", "cancelReservations"].some((entry) => KIV.TM.isMenuPageVisibileForUserRole(entry));
