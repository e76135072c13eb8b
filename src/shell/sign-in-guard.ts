import type { Kiv } from "../core/kiv.ts";

/**
 * Returns a function that checks whether the user may see the page. If the clinic's menu requires a sign-in, the
 * function opens the sign-in page and returns false.
 */
export function createSignInGuard(KIV: Kiv, page: string, menuKey: string): () => boolean {
  return () => {
    if (KIV.isLoggedIn() || !KIV.TM.isMenuPageLoginRequired(menuKey)) return true;
    KIV.changePage("login", null, { anchor: { page, route: KIV.getCurrentRoute() } });
    return false;
  };
}
