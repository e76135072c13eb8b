import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { forgetVisit } from "../../core/session/login.ts";
import { readRecord } from "../../core/session/web-storage.ts";
import { t } from "../../phrases/translator.ts";

/** Longest wait for the platform's word on a session whose time is over anyway. */
const PATIENCE = 10_000;

function leave(KIV: Kiv, alert: AlertOptions): void {
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.changePage("login", null, { alert });
  forgetVisit(KIV);
}

const sessionIn = (storeText: string | null) => readRecord(storeText)?.sessionid;

export function sessionEnd(KIV: Kiv) {
  let ending: string | undefined;

  return {
    /** Signs the person out. Without a connection, too: their data must not stay on the screen. */
    expire(msg: string): void {
      const alert: AlertOptions = { type: "info", msg };
      const sessionid = KIV.getSessionid();
      if (!sessionid || ending === sessionid) return;
      ending = sessionid;
      if (KIV.isOneTimeUser()) KIV.killOneTimeSession(false, alert);
      else KIV.LM.doLogout(false, alert, true);
      setTimeout(() => {
        if (KIV.getSessionid() === sessionid) leave(KIV, alert);
        ending = undefined;
      }, PATIENCE);
    },

    /** Another window has written to the store that all of them share: did it end the session? */
    followOtherWindow({ oldValue, newValue }: StorageEvent): void {
      const sessionid = KIV.getSessionid();
      if (!sessionid || ending === sessionid || sessionIn(oldValue) !== sessionid || sessionIn(newValue)) return;
      // A window that slept may hear of it when somebody has signed in anew; ending that session would be wrong.
      if (KIV.permanentLocalStorage.has("sessionid")) location.reload();
      else leave(KIV, { type: "info", msg: t("Signed Out In Other Window") });
    },
  };
}
