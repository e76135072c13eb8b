import type { Kiv } from "../core/kiv.ts";

/**
 * Opens the page that the user wanted before the sign-in. If there is none, opens `fallbackPage` or the first page of
 * the menu. Without `fallbackPage`, staff return only to pages for their work, such as a booking, and otherwise start
 * on the agenda or the patient search.
 */
export function continueAfterSignIn(KIV: Kiv, fallbackPage?: string): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  if (!fallbackPage && KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
  else KIV.goToAnchorPage(null, fallbackPage ?? KIV.getFirstActivePage().page);
}
