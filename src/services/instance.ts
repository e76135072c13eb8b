import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";
import type { PageRoute } from "../core/navigation/page-route.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { findPaymentMethod } from "./payment-methods.ts";

/**
 * Whether a payment with this method continues on the provider's own page. With `leaveOutCartaSi`, returns false for
 * CartaSi, whose page only opens in a browser.
 */
export function isExternalPayment(KIV: Kiv, method: string, leaveOutCartaSi = false): boolean {
  assertApp(KIV);
  const opensProviderPage = findPaymentMethod(method)?.opensProviderPage;
  return opensProviderPage === "always" || (opensProviderPage === "only in a browser" && !leaveOutCartaSi);
}

export function isPortalInstancePrivacyEnabled({ KIV }: { KIV: Kiv }): boolean {
  assertApp(KIV);
  return KIV.config.isSettingOn("portal2privacy", true) && KIV.config.isSettingOn("isPortal");
}

/** Opens the page of the booking that was interrupted because the patient's profile was incomplete. */
export function completProfileFlowToAddReservation(KIV: Kiv, alert: AlertOptions | null = null): void {
  assertApp(KIV);
  KIV.localStorage.set("complete_profile_flow_proceed", true);
  const savedBooking = KIV.localStorage.get("complete_profile_flow_params_to_add_reservation") as
    | { page_route?: PageRoute }
    | undefined;
  const { page, route } = savedBooking?.page_route ?? {};
  KIV.changePage(page, route, { alert });
}
