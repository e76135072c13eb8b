import type { Kiv } from "../core/kiv.ts";

/** Opens the page that the user wanted before the sign-in, or the first page of the menu. */
export function continueAfterSignIn(KIV: Kiv, fallbackPage?: string): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  if (!fallbackPage && KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
  else KIV.goToAnchorPage(null, fallbackPage ?? KIV.getFirstActivePage().page);
}
