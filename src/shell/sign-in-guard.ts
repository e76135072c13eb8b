import type { Kiv } from "../core/kiv.ts";

/** Creates a page's check: if the clinic's menu requires a sign-in, it opens the sign-in page and returns false. */
export function createSignInGuard(KIV: Kiv, page: string, menuKey: string): () => boolean {
  return () => {
    if (KIV.isLoggedIn() || !KIV.TM.isMenuPageLoginRequired(menuKey)) return true;
    KIV.changePage("login", null, { anchor: { page, route: KIV.getCurrentRoute() } });
    return false;
  };
}
