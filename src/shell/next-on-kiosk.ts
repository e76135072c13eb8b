import type { Kiv } from "../core/kiv.ts";
import { forgetDrafts } from "../core/session/drafts.ts";
import { forgetAllUnderWay } from "../services/payments-under-way.ts";

/** Longest wait for the platform's word on the end of the session. */
const PATIENCE = 5000;

/** Signs the patient out, whatever the platform says to it, and leaves the next person a fresh search. */
export async function makeRoom(KIV: Kiv): Promise<void> {
  if (KIV.isLoggedIn()) {
    const asked = KIV.ajaxRest({ fetch_fn: "logout", background: true }).catch(() => undefined);
    await Promise.race([asked, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
  }
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.resetResponseCache();
  forgetDrafts();
  forgetAllUnderWay(KIV);
  KIV.localStorage.attributes = {};
  KIV.changePage("search", null, { force: true });
  // Changing the page remembers the one before.
  KIV.localStorage.attributes = {};
}
