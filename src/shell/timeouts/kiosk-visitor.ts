import type { Kiv } from "../../core/kiv.ts";
import { runAt } from "./clock.ts";
import { showDialog } from "./warning.ts";

/** Nobody reads or types for so long without a touch, in milliseconds. */
const PATIENCE = 3 * 60_000;
const TIME_TO_ANSWER = 30_000;

/**
 * No session ends for somebody who has not signed in, and the next person would find what was typed. Payments, whose frames
 * nobody can see into, and bookings need a session, which has limits of its own: they are never touched.
 */
export function watchVisitors(KIV: Kiv): void {
  let isAsking = false;
  let stop = () => {};

  const beginAnew = () => {
    KIV.resetSession();
    KIV.changePage("search", null, { force: true, replace: true });
  };
  const rest = () => {
    stop();
    isAsking = false;
  };
  const wait = () => {
    rest();
    stop = runAt(Date.now() + PATIENCE, ask);
  };
  const ask = () => {
    if (KIV.isLoggedIn() || KIV.isMaintenanceMode) return;
    isAsking = true;
    const end = Date.now() + TIME_TO_ANSWER;
    const close = showDialog(KIV, { type: "KIOSK_VISITOR", end, onConfirm: wait, onLeave: beginAnew });
    const cancel = runAt(end, beginAnew);
    stop = () => {
      cancel();
      close();
    };
  };

  for (const type of ["pointerdown", "keydown", "wheel"]) {
    window.addEventListener(type, () => isAsking || wait(), { capture: true, passive: true });
  }
  KIV.vent.on("session:reset", rest);
  // Drafts outlive a new start of the app, such as for another language.
  wait();
}
