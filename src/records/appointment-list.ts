import type { Kiv } from "../core/kiv.ts";

/** Whether the patient's menu contains a list of appointments. Clinics can hide all of them. */
export const hasAppointmentList = (KIV: Kiv): boolean =>
  ["myReservations", "cancelReservations"].some((menuPage) => KIV.TM.isMenuPageVisibileForUserRole(menuPage));
