import type { Kiv } from "../core/kiv.ts";

/** Longest wait for the platform's word on the end of the session. */
const PATIENCE = 5000;

/**
 * Signs the patient out after so many milliseconds, whatever the platform says to it, and leaves the next person a fresh
 * search. Whoever signs out by hand before that has made room already: the next person's turn has begun. Answers with how
 * to call it off.
 */
export function makeRoomIn(KIV: Kiv, delay: number): () => void {
  const sessionid = KIV.getSessionid();
  let isOver = false;
  const end = () => {
    isOver = true;
  };
  KIV.vent.once("session:reset", end);
  const isStillTheirs = () => !isOver && KIV.getSessionid() === sessionid;
  setTimeout(() => isStillTheirs() && void makeRoom(KIV, isStillTheirs), delay);
  return end;
}

async function makeRoom(KIV: Kiv, isStillTheirs: () => boolean): Promise<void> {
  if (KIV.isLoggedIn()) {
    const asked = KIV.ajaxRest({ fetch_fn: "logout", background: true }).catch(() => undefined);
    await Promise.race([asked, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
    if (!isStillTheirs()) return;
  }
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.resetResponseCache();
  KIV.changePage("search", null, { force: true });
}
