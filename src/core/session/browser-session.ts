import Cookies from "js-cookie";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { SharedValues } from "../memory/remembered.ts";
import { StorageModel } from "../memory/storage.ts";
import { keysMatching } from "../memory/web-storage.ts";

export interface BrowserSessionMembers {
  /** Key of the permanent store. */
  generateApplicationPermanentId(): string;
  /** For an end of which the platform may not know: its cookie would open the session again at the next start. */
  resetSessionCookies(): void;
}

export const SESSION_COOKIE = "sessionid";
const SESSION_COOKIES = [SESSION_COOKIE, "sessionName", "sessionProfile", "sessionUserId", "PHPSESSID"];

/** What all windows share, whoever is signed in in this one. */
export const browserStore = (KIV: Kiv): StorageModel<SharedValues> =>
  KIV.linkSession?.browserStore ?? KIV.permanentLocalStorage;

/** The centres of a clinic share the cookie, and so the session, while each has a store of its own. */
export const storesOfCentres = (isWanted: (sessionid: string | undefined) => boolean): StorageModel<SharedValues>[] =>
  keysMatching("localStorage", /^KIV\.permanent\./)
    .map((id) => new StorageModel<SharedValues>({ id, type: "localStorage" }))
    .filter((store) => isWanted(store.get("sessionid")));

/** Those that know of this session. */
export const storesOfSession = (KIV: Kiv): StorageModel<SharedValues>[] => [
  KIV.permanentLocalStorage,
  ...storesOfCentres((sessionid) => sessionid === KIV.getSessionid()),
];

/**
 * A sign-in that is answered too late has left its cookie all the same. The next start must go on with whoever is signed
 * in now, or with nobody.
 */
export function keepOwnCookie(KIV: Kiv, sessionid = browsersSession(KIV)): void {
  if (isMobileApp()) return;
  if (sessionid) {
    Cookies.set(SESSION_COOKIE, sessionid, { path: "/", sameSite: "Lax", secure: location.protocol === "https:" });
  } else dropCookies();
}

const browsersSession = (KIV: Kiv) =>
  KIV.linkSession ? KIV.linkSession.browserStore.get("sessionid") : KIV.getSessionid();

function dropCookies(): void {
  for (const name of SESSION_COOKIES) Cookies.remove(name, { path: "/" });
}

export const browserSessionMembers = (KIV: Kiv): BrowserSessionMembers => ({
  generateApplicationPermanentId: () => `KIV.permanent.${KIV.getDbName()}`,
  resetSessionCookies() {
    if (KIV.config.isMobileApp()) KIV.bridge.cookies.clear().catch(KIV.log);
    // A link's session has none, and somebody may have signed in beside a window whose session was ending.
    else if (!KIV.linkSession && !KIV.permanentLocalStorage.has("sessionid")) dropCookies();
  },
});
