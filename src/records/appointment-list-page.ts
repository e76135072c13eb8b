import type { Kiv } from "../core/kiv.ts";

/** Whether the user's menu contains a page that lists appointments. Clinics can hide all of these pages. */
export const hasAppointmentListPage = (KIV: Kiv): boolean =>
  ["myReservations", "cancelReservations"].some((menuPage) => KIV.TM.isMenuPageVisibileForUserRole(menuPage));
