import type { Kiv } from "../../core/kiv.ts";
import { hasReturnRoute } from "../../core/navigation/return-route.ts";
import { type AlertOptions, createNextPageAlert } from "../../core/page/commands.ts";
import { createPageLeftCheck } from "../../core/page/page-left-check.ts";
import { getOneTimeSessionEndAlert, redirectAfterOneTimeSession } from "../../core/session/one-time-user.ts";
import { isStoredSessionUnverified } from "../../core/session/pending-verification.ts";
import { expireSession, getDeviceUserid } from "../../core/session/switch-user.ts";
import type { SharedValues } from "../../core/storage/stored-values.ts";
import { parseStoredRecord } from "../../core/storage/web-storage.ts";
import { toOwnerId } from "../../core/storage/window-store.ts";

function signOutThisWindow(KIV: Kiv, alert: AlertOptions, isExpired = true): void {
  const isOneTimeUser = KIV.isOneTimeUser();
  const endAlert = getOneTimeSessionEndAlert(KIV);
  if (isExpired) expireSession(KIV);
  else KIV.resetSession({ keepsFreeTexts: true });
  KIV.resetSessionCookies();
  if (isOneTimeUser) redirectAfterOneTimeSession(KIV, isExpired ? endAlert : alert);
  else KIV.changePage("login", null, { alert });
}

/**
 * Restarts the app after another user has signed in in another window, because this window still has the previous
 * user's data.
 */
function restartForNewUser(KIV: Kiv, { sessionid, userid }: Partial<SharedValues>): void {
  KIV.setSession(sessionid, { userid });
  KIV.localStorage.set("alert", createNextPageAlert("Somebody Else In Other Window"));
  window.history.replaceState(null, "", "#");
  KIV.refreshKIV();
}

const isSameSessionOrUser = (KIV: Kiv, sharedValues?: Record<string, unknown>) =>
  sharedValues?.sessionid &&
  (sharedValues.sessionid === KIV.getSessionid() || String(sharedValues.userid) === String(KIV.getLoggedUserId()));

/** Restarts the app with the user who has signed in in another window, if this window was waiting for a sign-in. */
function restartAfterOtherWindowSignIn(KIV: Kiv): void {
  const { localStorage, permanentLocalStorage: store } = KIV;
  const isExpiredOwner = localStorage.expiredOwner === toOwnerId(store.get("userid"));
  const canRestart = isExpiredOwner || KIV.getCurrentPage() === "login";
  if (!canRestart || !store.has("sessionid") || isStoredSessionUnverified(store.attributes)) return;
  // Opens the first page if there is no page to return to after the sign-in.
  if (!isExpiredOwner && !hasReturnRoute(KIV)) window.history.replaceState(null, "", "#");
  KIV.refreshKIV();
}

/** Updates this window after another window has ended or replaced the session. */
function applyOtherWindowSession(KIV: Kiv): void {
  // Restarts if the other window has renewed the session of the same user. This window may notice the new session late,
  // for example after the device was asleep, and must not sign the user out.
  const store = KIV.permanentLocalStorage.attributes;
  if (isSameSessionOrUser(KIV, store)) KIV.refreshKIV();
  else if (store.sessionid && !isStoredSessionUnverified(store)) restartForNewUser(KIV, store);
  // Keeps all values of the user if the other window's session is expired or unverified, because the same user may
  // return. After a sign-out, patients keep only unsent texts, such as messages. Staff keep everything, because the
  // other window has only asked about its own forms.
  else if (store.sessionid || store.isSessionExpired)
    signOutThisWindow(KIV, createNextPageAlert("Kiv Absolute Timeout Expired"));
  else signOutThisWindow(KIV, createNextPageAlert("Signed Out In Other Window"), KIV.isAdminLoggedIn());
}

export function createSessionEndHandler(KIV: Kiv) {
  let endingSessionid: string | undefined;
  let canSwitchUser = () => true;
  const handleTyping = () => {
    canSwitchUser = createPageLeftCheck();
  };
  document.addEventListener("beforeinput", handleTyping, true);

  return {
    /**
     * Signs the user out, even without a connection, because the data must not stay on the screen. If another window
     * has already ended or replaced the session, follows that window instead.
     */
    expire(alert: AlertOptions): void {
      const sessionid = KIV.getSessionid();
      if (!sessionid || endingSessionid === sessionid) return;
      if (KIV.permanentLocalStorage.get("sessionid") !== sessionid) {
        applyOtherWindowSession(KIV);
        return;
      }
      endingSessionid = sessionid;
      if (KIV.isOneTimeUser()) KIV.killOneTimeSession(false, getOneTimeSessionEndAlert(KIV));
      else KIV.LM.doLogout(false, alert, true);
    },

    /** Checks after a change of the shared storage whether another window has ended or replaced the session. */
    syncWithOtherWindow({ oldValue, newValue }: StorageEvent): void {
      const sessionid = KIV.getSessionid();
      if (!sessionid) {
        if (isStoredSessionUnverified(KIV.permanentLocalStorage.attributes)) return;
        KIV.localStorage.deleteExpiredSectionOfOthers(getDeviceUserid(KIV));
        // Also signs in this window, unless somebody has typed on the page. The text may belong to another person.
        if (canSwitchUser()) restartAfterOtherWindowSignIn(KIV);
        return;
      }
      if (endingSessionid === sessionid) return;
      const [previousValues, currentValues] = [parseStoredRecord(oldValue), parseStoredRecord(newValue)];
      if (isSameSessionOrUser(KIV, previousValues) && !isSameSessionOrUser(KIV, currentValues))
        applyOtherWindowSession(KIV);
      // Restarts if the user has accepted the clinic's invitation in another window. Otherwise this window would still
      // ask the user to accept the invitation.
      else if (previousValues?.invitation && !currentValues?.invitation) KIV.refreshKIV();
    },
  };
}
