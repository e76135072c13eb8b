import type { Kiv } from "../../core/kiv.ts";
import { getClinicSignInRoute } from "../../core/session/insurer-portal.ts";
import { canOpenAgenda } from "../../core/session/staff-rights.ts";
import { hasAppointmentListPage } from "../../records/appointment-list-page.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Returns whether the user may open the page. Redirects to another page if not. */
export function reservationsGuard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const isSingleAppointment = /\/print\//.test(route);
  // Visitors may open an appointment that they have just booked.
  if (!KIV.isLoggedIn() && empty(KIV.localStorage.get("last_reservation_added"))) {
    // In an insurer's portal, a link to an appointment opens the sign-in page for users who have a password or a code
    // from the clinic.
    const signInRoute = isSingleAppointment ? getClinicSignInRoute(KIV) : null;
    KIV.changePage("login", signInRoute, { anchor: { page: "reservations", route: KIV.getCurrentRoute() } });
    return false;
  }
  if (KIV.isAdminLoggedIn()) {
    const [, userid] = /\/userid\/([^/]+)/.exec(route) ?? [];
    const [, resid] = /\/print\/([^/]+)/.exec(route) ?? [];
    // Redirects doctors, and operators without the patients page, to the same appointment in the agenda.
    if (!KIV.TM.isMenuPageVisibileForUserRole("patients") && canOpenAgenda(KIV)) {
      KIV.changePage("agenda", resid && `agenda/${resid}/summary`);
      return false;
    }
    // Redirects staff who follow a patient's link to the staff's page for the same patient and appointment.
    const routeParts = ["patients", userid && `user/${userid}`, resid && `print/${resid}`];
    KIV.changePage("patients", routeParts.filter(Boolean).join("/"));
    return false;
  }
  // Redirects only from the list. A single appointment can be opened even if the clinic hides the list.
  if (!isSingleAppointment && !hasAppointmentListPage(KIV)) {
    KIV.changePage("dossier");
    return false;
  }
  if (isMobileApp(true)) KIV.checkOpenAppRateDialog();
  return true;
}
