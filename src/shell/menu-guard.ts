import type { Kiv } from "../core/kiv.ts";

/** A page's own guard: where the clinic's menu asks for it, people sign in first and come back to where they were. */
export function menuGuard(KIV: Kiv, page: string, menuKey: string): () => boolean {
  return () => {
    if (KIV.isLoggedIn() || !KIV.TM.isMenuPageLoginRequired(menuKey)) return true;
    KIV.changePage("login", null, { anchor: { page, route: KIV.getCurrentRoute() } });
    return false;
  };
}
