import { getTimestamp } from "../../utilities/clock.ts";
import { empty } from "../../utilities/emptiness.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, createNextPageAlert } from "../page/commands.ts";
import { isInsurerPortal } from "./insurer-portal.ts";
import { getPaidAndSignedOutAlert } from "./payment-return.ts";

declare module "../kiv.ts" {
  interface KivEventMap {
    /** The session of a one-time user will end soon; `end` is in Unix seconds. */
    "one-visit:ending": [end: number];
  }
}

export interface OneTimeUserMembers {
  /** The timer that ends a one-time user's session. */
  OneTimeUserCountdownKillSession: ReturnType<typeof setTimeout> | null;
  /** Starts the timer. `shouldRestart` begins the full time again, because the user is still active. */
  startCountdownKillSession(shouldRestart?: boolean): void;
  killOneTimeSession(expired?: boolean, alert?: AlertOptions | null): void;
}

const SESSION_START_STORAGE_KEY = "OneTimeUserCountdownKillSession";
const WARNING_BEFORE_END_S = 60;

const getUnixTime = () => Math.floor(getTimestamp());

/**
 * Returns the alert for a one-time user whose session ends. If they have booked, the alert names the next step, so that
 * they do not book again. Call this before the session is deleted.
 */
export const getOneTimeSessionEndAlert = (KIV: Kiv): AlertOptions =>
  KIV.localStorage.get("pendingOneTimeBookings")?.[0]?.alert ??
  createNextPageAlert("KIV OTU Countdown Session Expired");

export function redirectAfterOneTimeSession(
  KIV: Kiv,
  alert: AlertOptions | null,
  paymentAlert = getPaidAndSignedOutAlert(KIV),
): void {
  const isPortal = isInsurerPortal(KIV);
  // Opens the sign-in at an insurer's portal, and at most kiosks, where the next visitor may have an account.
  const shouldOpenSignIn = isPortal || (KIV.isKioskKiv() && empty(KIV.querystring.otufirst));
  // Returns to the payment page, which asks the user to sign in again.
  if (paymentAlert) KIV.changePage(KIV.getPageFromRoute(), KIV.getCurrentRoute(), { alert: paymentAlert, force: true });
  else if (!empty(KIV.querystring.otupost) && !isPortal) KIV.changePage("search");
  else if (shouldOpenSignIn) KIV.changePage("login", null, { alert });
  else KIV.changePage("profile", "profile/ot_registration", { alert });
}

export function createOneTimeUserMembers(KIV: Kiv): OneTimeUserMembers {
  return {
    OneTimeUserCountdownKillSession: null,
    startCountdownKillSession(shouldRestart = false) {
      if (!KIV.isOneTimeUser() || (KIV.OneTimeUserCountdownKillSession !== null && !shouldRestart)) return;
      clearTimeout(KIV.OneTimeUserCountdownKillSession ?? undefined);
      const saveSessionStart = () => {
        const start = getUnixTime();
        KIV.permanentLocalStorage.set(SESSION_START_STORAGE_KEY, start);
        return start;
      };
      if (shouldRestart) saveSessionStart();
      const checkRemainingTime = (announcedEnd?: number) => {
        // Reads the start time again, because the user may have extended the session in another window.
        const start = KIV.permanentLocalStorage.get(SESSION_START_STORAGE_KEY) ?? saveSessionStart();
        const end = start + constants.OTU_SESSION_DURATION;
        const remainingSeconds = end - getUnixTime();
        if (remainingSeconds <= 0) return void KIV.killOneTimeSession(true);
        const isNearEnd = remainingSeconds <= WARNING_BEFORE_END_S;
        const delayMs = 1000 * (isNearEnd ? remainingSeconds : remainingSeconds - WARNING_BEFORE_END_S);
        KIV.OneTimeUserCountdownKillSession = setTimeout(checkRemainingTime, delayMs, isNearEnd ? end : undefined);
        if (isNearEnd && announcedEnd !== end) KIV.trigger("one-visit:ending", end);
      };
      // Waits until the session has been switched, because its start time is stored with it.
      KIV.OneTimeUserCountdownKillSession = setTimeout(checkRemainingTime);
    },
    async killOneTimeSession(expired = false, alert: AlertOptions | null = null) {
      const endAlert = expired ? { ...getOneTimeSessionEndAlert(KIV), type: "warning" as const } : alert;
      // Looks for a payment before the sign-out, because the appointment's page removes the payment's result from the
      // URL.
      const paymentAlert = getPaidAndSignedOutAlert(KIV, true);
      // An alert means that a time limit has ended the session.
      const isSignedOut = await KIV.LM.doLogout(true, null, Boolean(endAlert));
      redirectAfterOneTimeSession(KIV, endAlert, isSignedOut ? paymentAlert : undefined);
    },
  };
}
