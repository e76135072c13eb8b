import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Whether the person may work with patients; leads to another page if not. */
export function patientsGuard(KIV: Kiv): boolean {
  if (KIV.isBaseResourceLoggedIn()) {
    KIV.changePage("agenda");
    return false;
  }
  // Whoever has just booked without an account sees that appointment.
  if (!KIV.isLoggedIn() && empty(KIV.localStorage.get("last_reservation_added"))) {
    KIV.changePage("login", null, { anchor: { page: "patients", route: KIV.getCurrentRoute() } });
    return false;
  }
  return true;
}
