import Cookies from "js-cookie";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { readItem } from "../memory/web-storage.ts";
import { SESSION_COOKIE } from "./browser-session.ts";

/** A cookie that is good for the page around the frame only. */
const FOR_THIS_PAGE = { path: "/", secure: true, sameSite: "None", partitioned: true } as const;

/** The phone app keeps the session by itself. */
export const isWithoutCookies = (KIV: Kiv): boolean => !isMobileApp() && !KIV.config.areCookiesEnabled();

/** That of a link, wherever the browser gives the window a store. */
const isKeptByWindow = ({ linkSession, permanentLocalStorage: { id } }: Kiv): boolean =>
  linkSession !== undefined && readItem("sessionStorage", id) !== null;

/**
 * In a frame on another site browsers refuse the platform's cookie, and often every store, but most take one that is
 * good for that site only. It keeps the session until the next start; without an id it ends.
 */
export function keepFrameSession(KIV: Kiv, sessionid?: string | null): void {
  if (!isWithoutCookies(KIV) || isKeptByWindow(KIV)) return;
  if (sessionid) Cookies.set(SESSION_COOKIE, sessionid, FOR_THIS_PAGE);
  else Cookies.remove(SESSION_COOKIE, FOR_THIS_PAGE);
}

export const keptFrameSession = (KIV: Kiv): string | undefined =>
  isWithoutCookies(KIV) ? Cookies.get(SESSION_COOKIE) : undefined;
