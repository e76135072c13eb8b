import type { Kiv } from "../../core/kiv.ts";
import { getPendingChanges } from "../../core/page/pending-change-storage.ts";
import { endKioskSession, endKioskSessionAtStart } from "../end-kiosk-session.ts";
import { getKioskUserText } from "./kiosk-user-text.ts";
import { loadTimeouts } from "./stored-timeouts.ts";
import { scheduleAt } from "./timers.ts";
import { showModalWarning } from "./warning.ts";
import "./kiosk-presence-check.css";

/** After this time without a touch, the app asks whether the user is still there. */
const INACTIVITY_BEFORE_QUESTION_MS = 3 * 60_000;
const ANSWER_TIMEOUT_MS = 30_000;
/**
 * After this time without a touch, the app asks even during a payment, because entering a card takes less time. If the
 * app has restarted meanwhile, it ends the session without asking.
 */
const MAX_INACTIVITY_DURING_PAYMENT_MS = 10 * 60_000;

/** Whether a payment provider's iframe is open. The app cannot notice typing inside it. */
function isPaymentFrameOpen(KIV: Kiv): boolean {
  const isPaying = /^(payment|profile\/payment_method)\b/.test(KIV.getCurrentRoute() ?? "");
  return isPaying && !KIV.TM.isHidden("iframe");
}

/** Whether the session is about to expire, which shows a similar warning. */
const isSessionWarningDue = (KIV: Kiv): boolean =>
  (loadTimeouts(KIV).idle_timer ?? Number.POSITIVE_INFINITY) - Date.now() < 2 * ANSWER_TIMEOUT_MS;

/** Whether a loading mask is shown, or a change has been sent and its response has not arrived yet. */
const isRequestOrChangePending = (KIV: Kiv): boolean =>
  !KIV.TM.isHidden("#loading-region") || getPendingChanges(KIV).some(({ state }) => state === "sent");

/**
 * Asks whether the user is still there. Without an answer in time, calls `onLeave`. Returns a function that closes the
 * dialog.
 */
function showPresenceDialog(KIV: Kiv, onStay: () => void, onLeave: () => void): () => void {
  const end = Date.now() + ANSWER_TIMEOUT_MS;
  const onConfirm = () => {
    if (Date.now() < end) onStay();
  };
  const close = showModalWarning(KIV, { reason: "KIOSK_VISITOR", end, onConfirm, onLeave });
  const cancel = scheduleAt(end, onLeave);
  return () => {
    cancel();
    close();
  };
}

/**
 * Whether the previous kiosk session has reached its last page and another page is open now. The browser's back button
 * may have led to that patient's data.
 */
const hasKioskSessionEnded = (KIV: Kiv): boolean =>
  KIV.localStorage.has("isKioskSessionDone") && !KIV.getCurrentRoute()?.startsWith("availabilities/kiosk");

/**
 * Checks after a restart of the app, for example after a payment, whether the same person is still there. After 3
 * minutes without a touch, asks the user. Ends the session without asking if the app has no data of a user, after 10
 * minutes, or if the session had already reached its last page. Resolves with false if the session has ended.
 */
async function checkSameUserOrEndSession(KIV: Kiv, inactiveMs: number): Promise<boolean> {
  const hasEnded = hasKioskSessionEnded(KIV);
  if (inactiveMs < INACTIVITY_BEFORE_QUESTION_MS && !hasEnded) return true;
  // Also asks after an external sign-in that was not completed, because the search criteria of the user who started it
  // are still saved.
  const hasUserData = KIV.isLoggedIn() || KIV.localStorage.has("externalSignInStartedAt");
  let close = () => {};
  const answer = new Promise<boolean>((resolve) => {
    if (hasEnded || !hasUserData || inactiveMs >= MAX_INACTIVITY_DURING_PAYMENT_MS) return resolve(false);
    close = showPresenceDialog(
      KIV,
      () => resolve(true),
      () => resolve(false),
    );
  });
  const isSameUser = await answer;
  if (!isSameUser) await endKioskSessionAtStart(KIV);
  close();
  return isSameUser;
}

/** Shows the signed-in user's name above every page, so that the next person notices an old session. */
function showKioskUserName(KIV: Kiv): void {
  const line = document.createElement("p");
  line.className = "qv-kiosk-turn";
  document.getElementById("main-region")?.before(line);
  const updateLine = () => {
    line.textContent = getKioskUserText(KIV);
    line.hidden = !line.textContent;
  };
  KIV.vent.on("session:set", updateLine).on("session:reset", updateLine);
  KIV.on("subapp:start", updateLine);
  updateLine();
}

/**
 * Ends a kiosk session after a time without input, because the next person could act in the previous user's name. Asks
 * first, so that one tap is enough to continue.
 */
export async function startPresenceCheck(KIV: Kiv): Promise<void> {
  const { localStorage } = KIV;
  const previousTouchAt = localStorage.get("lastTouchedAt");
  const inactiveMs = Date.now() - (previousTouchAt ?? Date.now());
  const isSameUser = await checkSameUserOrEndSession(KIV, inactiveMs);
  showKioskUserName(KIV);
  let isDialogOpen = false;
  /** 0 while the kiosk is not in use. */
  let lastTouchedAt = 0;
  /** Whether the user has typed something or opened a page. A visitor who has only touched the screen is not asked. */
  let hasUsedApp = previousTouchAt !== undefined;
  let cancelCheck = () => {};

  const stopChecks = () => {
    cancelCheck();
    isDialogOpen = false;
  };
  const scheduleCheck = (time: number) => {
    stopChecks();
    cancelCheck = scheduleAt(Date.now() + time, checkPresence);
  };
  const restartTimer = () => {
    lastTouchedAt = Date.now();
    scheduleCheck(INACTIVITY_BEFORE_QUESTION_MS);
  };
  const checkPresence = () => {
    if (KIV.isMaintenanceMode) return;
    const canPostpone = Date.now() - lastTouchedAt < MAX_INACTIVITY_DURING_PAYMENT_MS;
    if (isSessionWarningDue(KIV) || (canPostpone && (isPaymentFrameOpen(KIV) || isRequestOrChangePending(KIV))))
      return scheduleCheck(ANSWER_TIMEOUT_MS);
    if (hasUsedApp || KIV.isLoggedIn()) showDialog();
    else void endKioskSession(KIV);
  };
  const showDialog = () => {
    stopChecks();
    isDialogOpen = true;
    cancelCheck = showPresenceDialog(KIV, restartTimer, () => void endKioskSession(KIV));
  };

  const handleInput = (event: Event) => {
    if (isDialogOpen) return;
    if (Date.now() - lastTouchedAt <= INACTIVITY_BEFORE_QUESTION_MS || !isPaymentFrameOpen(KIV)) return restartTimer();
    // Blocks the tap and asks whether the user is still there. The previous user may have left during a payment, and
    // the next person may have tapped.
    event.stopPropagation();
    event.preventDefault();
    showDialog();
  };

  for (const type of ["pointerdown", "keydown", "wheel", "input"]) window.addEventListener(type, handleInput, true);
  const markAppAsUsed = () => {
    hasUsedApp ||= lastTouchedAt > 0;
  };
  for (const type of ["input", "hashchange"]) window.addEventListener(type, markAppAsUsed, true);
  // Postpones the check, because one-time users get a similar warning now.
  KIV.on("one-visit:ending", () => scheduleCheck(3 * ANSWER_TIMEOUT_MS));
  const resetPresence = () => {
    stopChecks();
    lastTouchedAt = 0;
    hasUsedApp = false;
    localStorage.unset("lastTouchedAt");
  };
  KIV.vent.on("session:reset", resetPresence);
  KIV.vent.on("session:set", () => {
    if (lastTouchedAt === 0 && KIV.isLoggedIn()) restartTimer();
  });
  document.addEventListener("visibilitychange", () => {
    // Saves the later of both times. The browser's back button may have restored an old page, which only knows an
    // earlier touch.
    if (lastTouchedAt > 0)
      localStorage.set("lastTouchedAt", Math.max(lastTouchedAt, localStorage.get("lastTouchedAt") ?? 0));
  });
  if (!KIV.isLoggedIn() && !(isSameUser && previousTouchAt)) {
    // Checks even if the screen has not been touched since the app started, because a link with personal data may have
    // opened the app.
    resetPresence();
    return scheduleCheck(INACTIVITY_BEFORE_QUESTION_MS);
  }
  restartTimer();
  // Counts the time before the restart, too, because the app may have restarted without the user touching anything.
  if (inactiveMs < INACTIVITY_BEFORE_QUESTION_MS) {
    lastTouchedAt -= inactiveMs;
    scheduleCheck(Math.max(INACTIVITY_BEFORE_QUESTION_MS - inactiveMs, ANSWER_TIMEOUT_MS));
  }
}
