import type { Kiv } from "../core/kiv.ts";

/**
 * Opens the page that the user wanted before the sign-in. Without such a page, opens `fallbackPage` or the first page
 * of the menu. Without `fallbackPage`, staff return only to some pages, for example to a booking, and otherwise start
 * on their own first page.
 */
export function continueAfterSignIn(KIV: Kiv, fallbackPage?: string): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  if (!fallbackPage && KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
  else KIV.goToAnchorPage(null, fallbackPage ?? KIV.getFirstActivePage().page);
}
