import type { Kiv } from "../../core/kiv.ts";
import { runAt } from "./clock.ts";
import { showWarning } from "./warning.ts";

/** Milliseconds that the question stays beside the field in which somebody goes on typing. */
const READING = 5000;

/**
 * Asks somebody without an account whether they are still there. Whoever is typing need not answer, save at a kiosk, where
 * it may be the next person.
 */
export function warnVisitor(KIV: Kiv, end: number): void {
  const isOver = new AbortController();
  const { signal } = isOver;
  const stay = () => {
    KIV.startCountdownKillSession(true);
    // The platform counts by itself, and may be about to end the session too.
    KIV.getLoggedUser().extendSession().catch(KIV.log);
  };
  const close = () => isOver.abort();
  const onConfirm = () => {
    stay();
    close();
  };
  const onLeave = KIV.isKioskKiv() ? () => void KIV.killOneTimeSession() : undefined;
  signal.addEventListener("abort", showWarning(KIV, { type: "DIALOG_TYPE_IDLE", end, onConfirm, onLeave }));
  signal.addEventListener("abort", runAt(end, close));
  KIV.vent.once("session:reset", close);
  const goOn = () => {
    stay();
    runAt(Date.now() + READING, close);
  };
  if (!KIV.isKioskKiv()) window.addEventListener("input", goOn, { capture: true, once: true, signal });
}
