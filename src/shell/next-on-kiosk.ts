import type { Kiv } from "../core/kiv.ts";
import { keepOwnCookie } from "../core/session/browser-session.ts";
import { pageGlobals } from "../core/start/globals.ts";
import { takeProviderEnd } from "../services/late-payment.ts";

/** Longest wait for the platform's word on the end of the session. */
const PATIENCE = 5000;

/** Whether nobody else has come since, be it after a sign-out by hand; `end` lets whoever is here stay. */
function watchTurn(KIV: Kiv) {
  const sessionid = KIV.getSessionid();
  let isOver = false;
  const end = () => {
    isOver = true;
  };
  KIV.vent.once("session:reset", end);
  return { end, isStillTheirs: () => !isOver && KIV.getSessionid() === sessionid };
}

const signOut = (KIV: Kiv) => KIV.ajaxRest({ fetch_fn: "logout", background: true }).catch(() => undefined);

function endTurn(KIV: Kiv): void {
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.resetResponseCache();
}

function beginTurn(KIV: Kiv, page = "search", route?: string): void {
  endTurn(KIV);
  KIV.changePage(page, route, { force: true });
}

const signOutInTime = (KIV: Kiv) =>
  Promise.race([signOut(KIV), new Promise((resolve) => setTimeout(resolve, PATIENCE))]);

/** Signs the patient out, whatever the platform says to it, and leaves the next person a fresh search. */
export async function makeRoom(KIV: Kiv, { isStillTheirs } = watchTurn(KIV)): Promise<void> {
  if (KIV.isLoggedIn()) {
    await signOutInTime(KIV);
    if (!isStillTheirs()) return;
  }
  beginTurn(KIV);
}

/** The same before there is a page. */
export async function startAfresh(KIV: Kiv): Promise<void> {
  if (KIV.isLoggedIn()) await signOutInTime(KIV);
  takeProviderEnd(KIV);
  endTurn(KIV);
  // A sign-on may have opened the page to which it leads back.
  pageGlobals().page = "search";
  window.history.replaceState({ whose: KIV.localStorage.whose }, "", "#search");
}

/**
 * For the last page of a turn: makes room after so many milliseconds. Whoever goes on from there begins the next turn at
 * that tap, and keeps what they begin. Answers with how to call it off.
 */
export function makeRoomIn(KIV: Kiv, delay: number): () => void {
  const turn = watchTurn(KIV);
  KIV.localStorage.set("isTurnDone", true);
  const end = () => {
    if (turn.isStillTheirs()) void makeRoom(KIV, turn);
  };
  setTimeout(end, delay);
  KIV.once("page:opening", () => {
    if (!turn.isStillTheirs()) return;
    const { page, route } = KIV.openedPage ?? {};
    // The answer takes a cookie away, which may be that of whoever has signed in meanwhile.
    void signOut(KIV).then(() => keepOwnCookie(KIV));
    beginTurn(KIV, page, route);
  });
  // The browser's own way back leads to what was this patient's.
  KIV.once("route:action", () => setTimeout(end));
  return () => {
    turn.end();
    KIV.localStorage.unset("isTurnDone");
  };
}
