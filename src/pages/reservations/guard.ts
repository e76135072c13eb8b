import type { Kiv } from "../../core/kiv.ts";
import { ownSignIn } from "../../core/session/insurer-portal.ts";
import { hasAppointmentList } from "../../records/appointment-list.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Whether the person may see the page; leads to another one if not. */
export function reservationsGuard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const isSingle = /\/print\//.test(route);
  // Whoever has just booked without an account sees that appointment.
  if (!KIV.isLoggedIn() && empty(KIV.localStorage.get("last_reservation_added"))) {
    // A message to whoever has booked without an account leads to that visit, and names a code.
    const signIn = isSingle ? ownSignIn(KIV) : null;
    KIV.changePage("login", signIn, { anchor: { page: "reservations", route: KIV.getCurrentRoute() } });
    return false;
  }
  if (KIV.isAdminLoggedIn()) {
    // An address out of a patient's message names the person and the appointment: staff see the same on their own page.
    const [, userid] = /\/userid\/([^/]+)/.exec(route) ?? [];
    const [, resid] = /\/print\/([^/]+)/.exec(route) ?? [];
    const parts = ["patients", userid && `user/${userid}`, resid && `print/${resid}`];
    KIV.changePage("patients", parts.filter(Boolean).join("/"));
    return false;
  }
  // A single appointment opens also where the clinic hides the list: right after booking it, or from a message.
  if (!isSingle && !hasAppointmentList(KIV)) {
    KIV.changePage("dossier");
    return false;
  }
  if (isMobileApp(true)) KIV.checkOpenAppRateDialog();
  return true;
}
