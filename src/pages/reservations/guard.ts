import type { Kiv } from "../../core/kiv.ts";
import { hasAppointmentList } from "../../records/reservation-helpers.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Whether the person may see the page; leads to another one if not. */
export function reservationsGuard(KIV: Kiv): boolean {
  // Whoever has just booked without an account sees that appointment.
  if (!KIV.isLoggedIn() && empty(KIV.localStorage.get("last_reservation_added"))) {
    KIV.changePage("login", null, { anchor: { page: "reservations", route: KIV.getCurrentRoute() } });
    return false;
  }
  if (KIV.isAdminLoggedIn()) {
    KIV.changePage("patients");
    return false;
  }
  // A single appointment opens also where the clinic hides the list: right after booking it, or from a message.
  const isSingle = /\/print\//.test(KIV.getCurrentRoute() ?? "");
  if (!isSingle && !hasAppointmentList(KIV)) {
    KIV.changePage("dossier");
    return false;
  }
  if (isMobileApp(true)) KIV.checkOpenAppRateDialog();
  return true;
}
