import type { Kiv } from "../core/kiv.ts";
import { restoreSessionCookie } from "../core/session/browser-session.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { savePaymentResultFromUrl } from "../services/payment-result.ts";

const SIGN_OUT_TIMEOUT_MS = 5000;

/** `isActive` returns whether the same person is still using the kiosk. `end` makes `isActive` return false. */
function createKioskSessionCheck(KIV: Kiv) {
  const sessionid = KIV.getSessionid();
  let hasEnded = false;
  const end = () => {
    hasEnded = true;
  };
  KIV.vent.once("session:reset", end);
  return { end, isActive: () => !hasEnded && KIV.getSessionid() === sessionid };
}

const sendSignOutRequest = (KIV: Kiv) => KIV.ajaxRest({ fetch_fn: "logout", background: true }).catch(() => undefined);

function clearKioskSession(KIV: Kiv): void {
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.resetResponseCache();
}

function startNextKioskSession(KIV: Kiv, page = "search", route?: string): void {
  clearKioskSession(KIV);
  KIV.changePage(page, route, { force: true });
}

const signOutWithTimeout = (KIV: Kiv) =>
  Promise.race([sendSignOutRequest(KIV), new Promise((resolve) => setTimeout(resolve, SIGN_OUT_TIMEOUT_MS))]);

/** Signs the patient out, even if the platform does not respond, and opens an empty search for the next person. */
export async function endKioskSession(KIV: Kiv, { isActive } = createKioskSessionCheck(KIV)): Promise<void> {
  if (KIV.isLoggedIn()) {
    await signOutWithTimeout(KIV);
    if (!isActive()) return;
  }
  startNextKioskSession(KIV);
}

/** Ends the previous kiosk session while the app is starting, and lets the app start with an empty search. */
export async function endKioskSessionAtStart(KIV: Kiv): Promise<void> {
  if (KIV.isLoggedIn()) await signOutWithTimeout(KIV);
  savePaymentResultFromUrl(KIV);
  clearKioskSession(KIV);
  // Resets the URL, because an external sign-in may have opened the previous person's page.
  getPageGlobals().page = "search";
  window.history.replaceState({ whose: KIV.localStorage.ownerKey }, "", "#search");
}

/**
 * Ends the kiosk session after a delay (ms). Call this on its last page. If somebody opens another page during the
 * delay, a new session begins with that page. Returns a function that cancels the end.
 */
export function scheduleKioskSessionEnd(KIV: Kiv, delay: number): () => void {
  const kioskSession = createKioskSessionCheck(KIV);
  KIV.localStorage.set("isKioskSessionDone", true);
  const endIfActive = () => {
    if (kioskSession.isActive()) void endKioskSession(KIV, kioskSession);
  };
  setTimeout(endIfActive, delay);
  KIV.once("page:opening", () => {
    if (!kioskSession.isActive()) return;
    const { page, route } = KIV.openedPage ?? {};
    // Restores the session cookie of a new user, because the sign-out's response deletes it.
    void sendSignOutRequest(KIV).then(() => restoreSessionCookie(KIV));
    startNextKioskSession(KIV, page, route);
  });
  // Also ends the session if somebody uses the browser's back button, which leads to the patient's pages.
  KIV.once("route:action", () => setTimeout(endIfActive));
  return () => {
    kioskSession.end();
    KIV.localStorage.unset("isKioskSessionDone");
  };
}
