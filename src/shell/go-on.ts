import type { Kiv } from "../core/kiv.ts";

/** To where the person was going before the sign-in and its steps came between. */
export function goOn(KIV: Kiv, fallbackPage?: string): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  if (!fallbackPage && KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
  else KIV.goToAnchorPage(null, fallbackPage ?? KIV.getFirstActivePage().page);
}
