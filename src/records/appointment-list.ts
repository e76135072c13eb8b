import type { Kiv } from "../core/kiv.ts";

/** Whether the patient's menu contains a page that lists appointments. Clinics can hide all of these pages. */
export const hasAppointmentList = (KIV: Kiv): boolean =>
  ["myReservations", "cancelReservations"].some((menuPage) => KIV.TM.isMenuPageVisibileForUserRole(menuPage));
