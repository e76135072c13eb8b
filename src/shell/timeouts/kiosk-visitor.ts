import type { Kiv } from "../../core/kiv.ts";
import { openEntries } from "../../core/page/change-states.ts";
import { makeRoom, startAfresh } from "../next-on-kiosk.ts";
import { runAt } from "./clock.ts";
import { readTimeouts } from "./timeouts-record.ts";
import { showDialog } from "./warning.ts";
import { whoIsHere } from "./who-is-here.ts";
import "./kiosk-turn.css";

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

/** Covers the page, also until the next person's turn has begun. Answers how to take the question away. */
function ask(KIV: Kiv, stay: () => void, leave: () => void): () => void {
  const end = Date.now() + TIME_TO_ANSWER;
  const onConfirm = () => {
    if (Date.now() < end) stay();
  };
  const close = showDialog(KIV, { type: "KIOSK_VISITOR", end, onConfirm, onLeave: leave });
  const cancel = runAt(end, leave);
  return () => {
    cancel();
    close();
  };
}

/** From its last page the browser's way back may lead to a payment provider's, and from there to what was this person's. */
const isTurnOver = (KIV: Kiv): boolean =>
  KIV.localStorage.has("isTurnDone") && !KIV.getCurrentRoute()?.startsWith("availabilities/kiosk");

/**
 * The app starts anew when somebody comes back from a payment provider or a sign-on, and by itself. After so long it may be
 * the next person, who sees nothing of the one before until they have answered. Answers whether it is still the same one.
 */
async function receive(KIV: Kiv, away: number): Promise<boolean> {
  const isOver = isTurnOver(KIV);
  if (away < PATIENCE && !isOver) return true;
  // Whoever has left for a sign-on, and has given it up, finds what they have chosen.
  const isKnown = KIV.isLoggedIn() || KIV.localStorage.has("signsOnSince");
  let close = () => {};
  const isAnswered = new Promise<boolean>((resolve) => {
    if (isOver || !isKnown || away >= LONGEST_SPARED) return resolve(false);
    close = ask(
      KIV,
      () => resolve(true),
      () => resolve(false),
    );
  });
  const isSame = await isAnswered;
  if (!isSame) await startAfresh(KIV);
  close();
  return isSame;
}

/** Whoever comes soon may be the next person as well, and takes a page without a name for a fresh one. */
function sayWhoseTurn(KIV: Kiv): void {
  const line = document.createElement("p");
  line.className = "qv-kiosk-turn";
  document.getElementById("main-region")?.before(line);
  const tell = () => {
    line.textContent = whoIsHere(KIV);
    line.hidden = !line.textContent;
  };
  KIV.vent.on("session:set", tell).on("session:reset", tell);
  KIV.on("subapp:start", tell);
  tell();
}

/**
 * A kiosk is left without a word: the next person would find what was typed, and go on in the name of whoever is signed
 * in, whose session lasts longer. Whoever is still there goes on with one tap.
 */
export async function watchVisitors(KIV: Kiv): Promise<void> {
  const { localStorage } = KIV;
  const seenAt = localStorage.get("touchedAt");
  const away = Date.now() - (seenAt ?? Date.now());
  const isSame = await receive(KIV, away);
  sayWhoseTurn(KIV);
  let isAsking = false;
  /** 0 as long as there is nobody to ask. */
  let touchedAt = 0;
  /** They have typed something, or opened something. Nobody asks who has only touched the screen. */
  let hasBegun = seenAt !== undefined;
  let stop = () => {};

  const rest = () => {
    stop();
    isAsking = false;
  };
  const askIn = (time: number) => {
    rest();
    stop = runAt(Date.now() + time, look);
  };
  const wait = () => {
    touchedAt = Date.now();
    askIn(PATIENCE);
  };
  const look = () => {
    if (KIV.isMaintenanceMode) return;
    const maySpare = Date.now() - touchedAt < LONGEST_SPARED;
    if (asksItself(KIV) || (maySpare && (isProviderOpen(KIV) || isUnderWay(KIV)))) return askIn(TIME_TO_ANSWER);
    if (hasBegun || KIV.isLoggedIn()) showQuestion();
    else void makeRoom(KIV);
  };
  const showQuestion = () => {
    rest();
    isAsking = true;
    stop = ask(KIV, wait, () => void makeRoom(KIV));
  };

  const touch = (event: Event) => {
    if (isAsking) return;
    if (Date.now() - touchedAt <= PATIENCE || !isProviderOpen(KIV)) return wait();
    // It may be the next person who turns from the frame of the one before to the page, and does nothing there in that name.
    event.stopPropagation();
    event.preventDefault();
    showQuestion();
  };

  for (const type of ["pointerdown", "keydown", "wheel", "input"]) window.addEventListener(type, touch, true);
  const begin = () => {
    hasBegun ||= touchedAt > 0;
  };
  for (const type of ["input", "hashchange"]) window.addEventListener(type, begin, true);
  // Somebody without an account is asked the same just then, and has longer to answer.
  KIV.on("one-visit:ending", () => askIn(3 * TIME_TO_ANSWER));
  const forget = () => {
    rest();
    touchedAt = 0;
    hasBegun = false;
    localStorage.unset("touchedAt");
  };
  KIV.vent.on("session:reset", forget);
  KIV.vent.on("session:set", () => {
    if (touchedAt === 0 && KIV.isLoggedIn()) wait();
  });
  window.addEventListener("pagehide", () => {
    // Going back may pass by a page of earlier.
    if (touchedAt > 0) localStorage.set("touchedAt", Math.max(touchedAt, localStorage.get("touchedAt") ?? 0));
  });
  if (!KIV.isLoggedIn() && !(isSame && seenAt)) {
    // Nobody may have come yet: after a sign-out the app starts anew in the device's own language. The address that has
    // opened it may be somebody's all the same.
    forget();
    return askIn(PATIENCE);
  }
  wait();
  // It may have started anew by itself, and whoever has just come back has not touched anything yet.
  if (away < PATIENCE) {
    touchedAt -= away;
    askIn(Math.max(PATIENCE - away, TIME_TO_ANSWER));
  }
}
