import type { Kiv } from "../../core/kiv.ts";
import { reloadPage } from "../../core/navigation/leave-page.ts";
import { endOfRequest } from "../../core/navigation/page-address.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { forgetOwnDrafts } from "../../core/session/drafts.ts";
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

/** Somebody else has signed in beside this window: all that it shows and knows is of the person before. */
function giveWay(KIV: Kiv, sessionid: unknown): void {
  // The page goes first: it keeps what was chosen on it.
  KIV.startSubApp();
  KIV.mainRegion.reset();
  KIV.vent.trigger("session:reset");
  KIV.localStorage.destroy();
  const store = KIV.localStorage.moveTo(`${KIV.generateApplicationId(true)}.${sessionid}`);
  store.set("alert", { type: "info", msg: t("Somebody Else In Other Window") } satisfies AlertOptions);
  forgetOwnDrafts();
  endOfRequest(KIV);
  window.history.replaceState(window.history.state, "", "#");
  reloadPage();
}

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

    /** Another window has written to the store that all of them share: did it end or replace the session? */
    followOtherWindow({ oldValue, newValue }: StorageEvent): void {
      const [sessionid, userid] = [KIV.getSessionid(), KIV.getLoggedUserId()];
      const isOwn = (store?: Record<string, unknown>) =>
        store?.sessionid && (store.sessionid === sessionid || String(store.userid) === String(userid));
      if (!sessionid || ending === sessionid || !isOwn(readRecord(oldValue)) || isOwn(readRecord(newValue))) return;
      // A window that slept may hear of it when somebody has signed in anew; ending that session would be wrong.
      const store = KIV.permanentLocalStorage.attributes;
      if (!store.sessionid) leave(KIV, { type: "info", msg: t("Signed Out In Other Window") });
      else if (isOwn(store)) reloadPage();
      else giveWay(KIV, store.sessionid);
    },
  };
}
