import type { Kiv } from "../../core/kiv.ts";
import { openEntries } from "../../core/page/change-states.ts";
import { makeRoom } from "../next-on-kiosk.ts";
import { runAt } from "./clock.ts";
import { readTimeouts } from "./timeouts-record.ts";
import { showDialog } from "./warning.ts";

/** Nobody reads or types for so long without a touch, in milliseconds. */
const PATIENCE = 3 * 60_000;
const TIME_TO_ANSWER = 30_000;
/** No answer comes after so long, and nobody needs longer to enter a card, in milliseconds. */
const LONGEST_SPARED = 10 * 60_000;

/** Nobody can see into the frame of a payment provider, nor hears of what is typed there. */
function isProviderOpen(KIV: Kiv): boolean {
  const isPaying = /^(payment|profile\/payment_method)\b/.test(KIV.getCurrentRoute() ?? "");
  return isPaying && !KIV.TM.isHidden("iframe");
}

/** The session is about to end by itself, and asks the same. */
const asksItself = (KIV: Kiv): boolean =>
  (readTimeouts(KIV).idle_timer ?? Number.POSITIVE_INFINITY) - Date.now() < 2 * TIME_TO_ANSWER;

/** A change is on its way, or the page waits for its outcome. */
const isUnderWay = (KIV: Kiv): boolean =>
  !KIV.TM.isHidden("#loading-region") || openEntries(KIV).some(({ state }) => state === "sent");

/**
 * A kiosk is left without a word: the next person would find what was typed, and go on in the name of whoever is signed
 * in, whose session lasts longer. Whoever is still there goes on with one tap.
 */
export function watchVisitors(KIV: Kiv): void {
  let isAsking = false;
  let touchedAt = Date.now();
  let stop = () => {};

  const rest = () => {
    stop();
    isAsking = false;
  };
  const askIn = (time: number) => {
    rest();
    stop = runAt(Date.now() + time, ask);
  };
  const wait = () => {
    touchedAt = Date.now();
    askIn(PATIENCE);
  };
  const ask = () => {
    if (KIV.isMaintenanceMode) return;
    const maySpare = Date.now() - touchedAt < LONGEST_SPARED;
    if (asksItself(KIV) || (maySpare && (isProviderOpen(KIV) || isUnderWay(KIV)))) return askIn(TIME_TO_ANSWER);
    showQuestion();
  };
  const showQuestion = () => {
    rest();
    isAsking = true;
    const end = Date.now() + TIME_TO_ANSWER;
    // The question covers the page until the next person's turn has begun.
    const leave = () => void makeRoom(KIV);
    const stay = () => {
      if (Date.now() < end) wait();
    };
    const close = showDialog(KIV, { type: "KIOSK_VISITOR", end, onConfirm: stay, onLeave: leave });
    const cancel = runAt(end, leave);
    stop = () => {
      cancel();
      close();
    };
  };

  const touch = () => {
    if (isAsking) return;
    // It may be the next person who turns from the frame of the one before to the page.
    if (Date.now() - touchedAt > PATIENCE && isProviderOpen(KIV)) showQuestion();
    else wait();
  };

  for (const type of ["pointerdown", "keydown", "wheel"]) {
    window.addEventListener(type, touch, { capture: true, passive: true });
  }
  // Somebody without an account is asked the same just then, and has longer to answer.
  KIV.on("one-visit:ending", () => askIn(3 * TIME_TO_ANSWER));
  KIV.vent.on("session:reset", rest);
  // Drafts outlive a new start of the app, such as for another language.
  wait();
}
