import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Returns whether the user may open the clinic's agenda. Redirects to another page if not. */
export function agendaGuard(KIV: Kiv): boolean {
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "agenda", route: KIV.getCurrentRoute() } });
    return false;
  }
  if (!empty(KIV.getLoggedUserDataField("is_allowed_to_access_my_reservations_page"))) return true;
  // Opens the patients' page for the same appointment instead, or their list if the route contains no appointment.
  const [, resid] = /^agenda\/([^/]+)\/summary/.exec(KIV.getCurrentRoute() ?? "") ?? [];
  KIV.changePage("reservations", resid && `reservations/print/${resid}`);
  return false;
}
