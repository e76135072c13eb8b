import type { Kiv } from "../../core/kiv.ts";
import { canOpenAgenda } from "../../core/session/staff-rights.ts";

/** Returns whether the user may open the clinic's agenda. Redirects to another page if not. */
export function agendaGuard(KIV: Kiv): boolean {
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "agenda", route: KIV.getCurrentRoute() } });
    return false;
  }
  if (canOpenAgenda(KIV)) return true;
  // Opens the patients' page for the same appointment instead, or their list if the route contains no appointment.
  const [, resid] = /^agenda\/([^/]+)\/summary/.exec(KIV.getCurrentRoute() ?? "") ?? [];
  KIV.changePage("reservations", resid && `reservations/print/${resid}`);
  return false;
}
