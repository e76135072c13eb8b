import type { Kiv } from "../core/kiv.ts";
import { forgetDrafts } from "../core/session/drafts.ts";
import { forgetAllUnderWay } from "../services/payments-under-way.ts";

/** Longest wait for the platform's word on the end of the session. */
const PATIENCE = 5000;
/** Whoever has not touched the kiosk for so long has left. */
const GONE = 5 * 60_000;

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

/** A result, or a form with somebody's data, must not stay open for the next person, with or without a session. */
export function watchForLeaving(KIV: Kiv): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const begin = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      KIV.execute("KIV:dialog:destroy");
      KIV.execute("KIV:clearAlert");
      void makeRoom(KIV);
    }, GONE);
  };
  // Whoever types into a payment provider's frame takes the focus out of this window.
  const signs = ["pointerdown", "keydown", "input", "wheel", "touchmove", "blur", "hashchange"];
  for (const sign of signs) window.addEventListener(sign, begin, { capture: true, passive: true });
  begin();
}
