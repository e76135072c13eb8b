import { getTimestamp } from "../../utilities/clock.ts";
import { empty } from "../../utilities/emptiness.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, infoForNext } from "../page/commands.ts";
import { isInsurersPortal } from "./insurer-portal.ts";
import { wordOfPayment } from "./paid-visit.ts";

declare module "../kiv.ts" {
  interface AppEvents {
    /** The time of somebody without an account is nearly over; `end` in seconds. */
    "one-visit:ending": [end: number];
  }
}

export interface OneVisitMembers {
  /** The pending timer of a one-time user's session. */
  OneTimeUserCountdownKillSession: ReturnType<typeof setTimeout> | null;
  /** `isAnew`: they are still at it, and the time begins again. */
  startCountdownKillSession(isAnew?: boolean): void;
  killOneTimeSession(expired?: boolean, alert?: AlertOptions | null): void;
}

const SESSION_START = "OneTimeUserCountdownKillSession";
/** Seconds before its end at which somebody without an account hears of it. */
const WARNING = 60;

const seconds = () => Math.floor(getTimestamp());

/**
 * For somebody without an account whose session ends: whoever has booked must not book again, and reads what is still to
 * be done. To be asked while the session is there.
 */
export const endOfOneVisit = (KIV: Kiv): AlertOptions =>
  KIV.localStorage.get("openVisits")?.[0]?.told ?? infoForNext("KIV OTU Countdown Session Expired");

/** Where somebody who came for one visit stands once their session has ended. */
export function leaveOneTimePages(KIV: Kiv, alert: AlertOptions | null): void {
  const paid = wordOfPayment(KIV);
  const isPortal = isInsurersPortal(KIV);
  // The next one at a kiosk may have an account.
  const isForAll = isPortal || (KIV.isKioskKiv() && empty(KIV.querystring.otufirst));
  // That page asks them to sign in, as the clinic's code does.
  if (paid) KIV.changePage(KIV.getPageFromRoute(), KIV.getCurrentRoute(), { alert: paid, force: true });
  else if (!empty(KIV.querystring.otupost) && !isPortal) KIV.changePage("search");
  else if (isForAll) KIV.changePage("login", null, { alert });
  else KIV.changePage("profile", "profile/ot_registration", { alert });
}

export function oneVisitMembers(KIV: Kiv): OneVisitMembers {
  return {
    OneTimeUserCountdownKillSession: null,
    startCountdownKillSession(isAnew = false) {
      if (!KIV.isOneTimeUser() || (KIV.OneTimeUserCountdownKillSession !== null && !isAnew)) return;
      clearTimeout(KIV.OneTimeUserCountdownKillSession ?? undefined);
      const begin = () => {
        const start = seconds();
        KIV.permanentLocalStorage.set(SESSION_START, start);
        return start;
      };
      if (isAnew) begin();
      const look = (toldOf?: number) => {
        // The person may be at it in another window.
        const start = KIV.permanentLocalStorage.get(SESSION_START) ?? begin();
        const end = start + constants.OTU_SESSION_DURATION;
        const left = end - seconds();
        if (left <= 0) return void KIV.killOneTimeSession(true);
        const isNear = left <= WARNING;
        const wait = 1000 * (isNear ? left : left - WARNING);
        KIV.OneTimeUserCountdownKillSession = setTimeout(look, wait, isNear ? end : undefined);
        if (isNear && toldOf !== end) KIV.trigger("one-visit:ending", end);
      };
      // Not before the session has changed hands: its time stands beside it.
      KIV.OneTimeUserCountdownKillSession = setTimeout(look);
    },
    async killOneTimeSession(expired = false, alert: AlertOptions | null = null) {
      const told = expired ? { ...endOfOneVisit(KIV), type: "warning" as const } : alert;
      // A message says that a limit has ended the session.
      await KIV.LM.doLogout(true, null, Boolean(told));
      leaveOneTimePages(KIV, told);
    },
  };
}
