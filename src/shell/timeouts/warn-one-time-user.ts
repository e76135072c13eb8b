import type { Kiv } from "../../core/kiv.ts";
import { scheduleAt } from "./timers.ts";
import { showWarning } from "./warning.ts";

/** How long the warning stays visible after the user has continued typing. */
const CLOSE_AFTER_TYPING_DELAY_MS = 5000;

/**
 * Asks a one-time user whether they are still there. Typing counts as an answer, except at a kiosk, where the next
 * person may be typing.
 */
export function warnOneTimeUser(KIV: Kiv, end: number): void {
  const warningAbort = new AbortController();
  const { signal } = warningAbort;
  const extendSession = () => {
    KIV.startCountdownKillSession(true);
    // Extends the platform's session, too, which has its own limit.
    KIV.getLoggedUser().extendSession().catch(KIV.log);
  };
  const close = () => warningAbort.abort();
  const onConfirm = () => {
    extendSession();
    close();
  };
  const onLeave = KIV.isKioskKiv() ? () => void KIV.killOneTimeSession() : undefined;
  signal.addEventListener("abort", showWarning(KIV, { reason: "DIALOG_TYPE_IDLE", end, onConfirm, onLeave }));
  signal.addEventListener("abort", scheduleAt(end, close));
  KIV.vent.once("session:reset", close);
  const extendWhileTyping = () => {
    extendSession();
    scheduleAt(Date.now() + CLOSE_AFTER_TYPING_DELAY_MS, close);
  };
  if (!KIV.isKioskKiv()) window.addEventListener("input", extendWhileTyping, { capture: true, once: true, signal });
}
