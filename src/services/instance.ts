import { requireApp } from "../core/app-argument.ts";
import type { Kiv } from "../core/kiv.ts";
import type { PageRoute } from "../core/navigation/page-route.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { paymentMethod } from "./payment-methods.ts";

/** Methods that leave the app for the provider's own page. `leaveOutCartaSi` asks for the others only. */
export function isExternalPayment(KIV: Kiv, method: string, leaveOutCartaSi = false): boolean {
  requireApp(KIV);
  const leaves = paymentMethod(method)?.leaves;
  return leaves === "app" || (leaves === "page" && !leaveOutCartaSi);
}

export function isPortalInstancePrivacyEnabled({ KIV }: { KIV: Kiv }): boolean {
  requireApp(KIV);
  return KIV.config.isSettingOn("portal2privacy", true) && KIV.config.isSettingOn("isPortal");
}

/** Returns to the booking that was interrupted because the patient's profile lacked data. */
export function completProfileFlowToAddReservation(KIV: Kiv, alert: AlertOptions | null = null): void {
  requireApp(KIV);
  KIV.localStorage.set("complete_profile_flow_proceed", true);
  const kept = KIV.localStorage.get("complete_profile_flow_params_to_add_reservation") as
    | { page_route?: PageRoute }
    | undefined;
  const { page, route } = kept?.page_route ?? {};
  KIV.changePage(page, route, { alert });
}
