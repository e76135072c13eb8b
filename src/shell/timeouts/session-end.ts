import type { Kiv } from "../../core/kiv.ts";
import type { SharedValues } from "../../core/memory/remembered.ts";
import { readRecord } from "../../core/memory/web-storage.ts";
import { ownerName } from "../../core/memory/window-store.ts";
import { isOnTheWay } from "../../core/navigation/way-back.ts";
import { type AlertOptions, infoForNext } from "../../core/page/commands.ts";
import { watchPage } from "../../core/page/left-page.ts";
import { endSession, personOfDevice } from "../../core/session/hand-over.ts";
import { endOfOneVisit, leaveOneTimePages } from "../../core/session/one-visit.ts";
import { isSessionUnproven } from "../../core/session/owed-proof.ts";

function leave(KIV: Kiv, alert: AlertOptions, isAwaited = true): void {
  const isForOneVisit = KIV.isOneTimeUser();
  const end = endOfOneVisit(KIV);
  if (isAwaited) endSession(KIV);
  else KIV.resetSession({ keepsWords: true });
  KIV.resetSessionCookies();
  if (isForOneVisit) leaveOneTimePages(KIV, isAwaited ? end : alert);
  else KIV.changePage("login", null, { alert });
}

/** Somebody else has signed in beside this window: all that it shows and knows is of the person before. */
function giveWay(KIV: Kiv, { sessionid, userid }: Partial<SharedValues>): void {
  KIV.setSession(sessionid, { userid });
  KIV.localStorage.set("alert", infoForNext("Somebody Else In Other Window"));
  window.history.replaceState(null, "", "#");
  KIV.refreshKIV();
}

const isOwn = (KIV: Kiv, store?: Record<string, unknown>) =>
  store?.sessionid &&
  (store.sessionid === KIV.getSessionid() || String(store.userid) === String(KIV.getLoggedUserId()));

/** Goes on with somebody who has signed in beside a window that waits for just that. */
function welcome(KIV: Kiv): void {
  const { localStorage, permanentLocalStorage: store } = KIV;
  const isBack = localStorage.awaits === ownerName(store.get("userid"));
  const isAwaited = isBack || KIV.getCurrentPage() === "login";
  if (!isAwaited || !store.has("sessionid") || isSessionUnproven(store.attributes)) return;
  // Where nothing waits behind the sign-in, it leads to their first page.
  if (!isBack && !isOnTheWay(KIV)) window.history.replaceState(null, "", "#");
  KIV.refreshKIV();
}

/** Another window has ended this one's session, or replaced it. */
function follow(KIV: Kiv): void {
  // A window that slept may hear of it when somebody has signed in anew; ending that session would be wrong.
  const store = KIV.permanentLocalStorage.attributes;
  if (isOwn(KIV, store)) KIV.refreshKIV();
  else if (store.sessionid && !isSessionUnproven(store)) giveWay(KIV, store);
  // What was being done here waits also as long as the other one may still turn out to be nobody.
  else if (store.sessionid || store.isAwaited) leave(KIV, infoForNext("Kiv Absolute Timeout Expired"));
  else leave(KIV, infoForNext("Signed Out In Other Window"), false);
}

export function sessionEnd(KIV: Kiv) {
  let ending: string | undefined;
  let mayGoOn = () => true;
  const noteTyping = () => {
    mayGoOn = watchPage();
  };
  document.addEventListener("beforeinput", noteTyping, true);

  return {
    /** Signs the person out. Without a connection, too: their data must not stay on the screen. */
    expire(alert: AlertOptions): void {
      const sessionid = KIV.getSessionid();
      if (!sessionid || ending === sessionid) return;
      if (KIV.permanentLocalStorage.get("sessionid") !== sessionid) {
        follow(KIV);
        return;
      }
      ending = sessionid;
      if (KIV.isOneTimeUser()) KIV.killOneTimeSession(false, endOfOneVisit(KIV));
      else KIV.LM.doLogout(false, alert, true);
    },

    /** Another window has written to the store that all of them share: did it end or replace the session? */
    followOtherWindow({ oldValue, newValue }: StorageEvent): void {
      const sessionid = KIV.getSessionid();
      if (!sessionid) {
        if (isSessionUnproven(KIV.permanentLocalStorage.attributes)) return;
        KIV.localStorage.forgetOthers(personOfDevice(KIV));
        // Whoever has signed in anew beside it, as from a link in a mail, need not do so here. Who is typing may be another.
        if (mayGoOn()) welcome(KIV);
        return;
      }
      if (ending === sessionid) return;
      const [before, now] = [readRecord(oldValue), readRecord(newValue)];
      if (isOwn(KIV, before) && !isOwn(KIV, now)) follow(KIV);
      // Accepted there: this window still knows them as somebody without a password.
      else if (before?.invitation && !now?.invitation) KIV.refreshKIV();
    },
  };
}
