import Cookies from "js-cookie";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { readItem } from "../storage/web-storage.ts";
import { SESSION_COOKIE_NAME } from "./browser-session.ts";

/** Partitioned cookies are only valid inside the current parent page. */
const PARTITIONED_COOKIE_OPTIONS = { path: "/", secure: true, sameSite: "None", partitioned: true } as const;

/** Whether the browser blocks the session cookie. False in the phone app, which stores the session without a cookie. */
export const areCookiesBlocked = (KIV: Kiv): boolean => !isMobileApp() && !KIV.config.areCookiesEnabled();

/** Whether this window's storage contains the session of a link. */
const hasStoredLinkSession = ({ linkSession, permanentLocalStorage: { id } }: Kiv): boolean =>
  linkSession !== undefined && readItem("sessionStorage", id) !== null;

/**
 * Saves the session of a frame in a partitioned cookie, so that the next start finds it. Deletes the cookie if there is
 * no id. Browsers block the normal cookie in a frame on another site, and often all storage.
 */
export function saveFrameSession(KIV: Kiv, sessionid?: string | null): void {
  if (!areCookiesBlocked(KIV) || hasStoredLinkSession(KIV)) return;
  if (sessionid) Cookies.set(SESSION_COOKIE_NAME, sessionid, PARTITIONED_COOKIE_OPTIONS);
  else Cookies.remove(SESSION_COOKIE_NAME, PARTITIONED_COOKIE_OPTIONS);
}

export const loadFrameSession = (KIV: Kiv): string | undefined =>
  areCookiesBlocked(KIV) ? Cookies.get(SESSION_COOKIE_NAME) : undefined;
