import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Checks whether the user may open the patients page. Redirects to another page if not. */
export function patientsGuard(KIV: Kiv): boolean {
  if (KIV.isBaseResourceLoggedIn()) {
    KIV.changePage("agenda");
    return false;
  }
  // Visitors who have just booked without an account may see that appointment. All others must sign in first.
  if (!KIV.isLoggedIn() && empty(KIV.localStorage.get("last_reservation_added"))) {
    KIV.changePage("login", null, { anchor: { page: "patients", route: KIV.getCurrentRoute() } });
    return false;
  }
  return true;
}
