import Cookies from "js-cookie";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import { findMatchingKeys } from "../storage/web-storage.ts";

export interface BrowserSessionMembers {
  /** Returns the storage key of the values that all windows share. */
  generateApplicationPermanentId(): string;
  /**
   * Deletes the session cookies on this device. Call this when the platform may not know that the session has ended,
   * otherwise the cookie would open it again at the next start.
   */
  resetSessionCookies(): void;
}

export const SESSION_COOKIE_NAME = "sessionid";
const SESSION_COOKIE_NAMES = [SESSION_COOKIE_NAME, "sessionName", "sessionProfile", "sessionUserId", "PHPSESSID"];

/** Returns the store that all windows share, even if this window has its own session from a link. */
export const getSharedStore = (KIV: Kiv): StorageModel<SharedValues> =>
  KIV.linkSession?.browserStore ?? KIV.permanentLocalStorage;

/**
 * Finds the stores of the clinics and centres on this device whose session id matches. The centres of a clinic share
 * the cookie and the session, but each centre has its own store.
 */
export const findCentreStores = (
  hasMatchingSession: (sessionid: string | undefined) => boolean,
): StorageModel<SharedValues>[] =>
  findMatchingKeys("localStorage", /^KIV\.permanent\./)
    .map((id) => new StorageModel<SharedValues>({ id, type: "localStorage" }))
    .filter((store) => hasMatchingSession(store.get("sessionid")));

/** Returns all stores that contain the current session. */
export const getSessionStores = (KIV: Kiv): StorageModel<SharedValues>[] => [
  KIV.permanentLocalStorage,
  ...findCentreStores((sessionid) => sessionid === KIV.getSessionid()),
];

/**
 * Sets the cookie with which the platform recognises the session at the next start, or deletes it if there is no
 * session. Also call this after a sign-in whose response came too late, because that response may have replaced the
 * cookie.
 */
export function restoreSessionCookie(KIV: Kiv, sessionid = getSharedSessionid(KIV)): void {
  if (isMobileApp()) return;
  if (sessionid) {
    Cookies.set(SESSION_COOKIE_NAME, sessionid, { path: "/", sameSite: "Lax", secure: location.protocol === "https:" });
  } else deleteSessionCookies();
}

const getSharedSessionid = (KIV: Kiv) =>
  KIV.linkSession ? KIV.linkSession.browserStore.get("sessionid") : KIV.getSessionid();

function deleteSessionCookies(): void {
  for (const name of SESSION_COOKIE_NAMES) Cookies.remove(name, { path: "/" });
}

export const createBrowserSessionMembers = (KIV: Kiv): BrowserSessionMembers => ({
  generateApplicationPermanentId: () => `KIV.permanent.${KIV.getDbName()}`,
  resetSessionCookies() {
    if (KIV.config.isMobileApp()) KIV.bridge.cookies.clear().catch(KIV.log);
    // Deletes no cookies in a window with a link's session, because the cookies belong to the browser's session. Also
    // keeps the cookies if another window has signed in meanwhile and needs them.
    else if (!KIV.linkSession && !KIV.permanentLocalStorage.has("sessionid")) deleteSessionCookies();
  },
});
