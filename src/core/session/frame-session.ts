import Cookies from "js-cookie";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { readItem } from "./web-storage.ts";

const NAME = "sessionid";
const SESSION_COOKIES = [NAME, "sessionName", "sessionProfile", "sessionUserId", "PHPSESSID"];
/** A cookie that is good for the page around the frame only. */
const FOR_THIS_PAGE = { path: "/", secure: true, sameSite: "None", partitioned: true } as const;

/** The phone app keeps the session by itself. */
export const isWithoutCookies = (KIV: Kiv): boolean => !isMobileApp() && !KIV.config.areCookiesEnabled();

/** That of a link, wherever the browser gives the window a store. */
const isKeptByWindow = ({ browserStore, permanentLocalStorage: { id } }: Kiv): boolean =>
  browserStore !== undefined && readItem("sessionStorage", id) !== null;

/**
 * In a frame on another site browsers refuse the platform's cookie, and often every store, but most take one that is
 * good for that site only. It keeps the session until the next start; without an id it ends.
 */
export function keepFrameSession(KIV: Kiv, sessionid?: string | null): void {
  if (!isWithoutCookies(KIV) || isKeptByWindow(KIV)) return;
  if (sessionid) Cookies.set(NAME, sessionid, FOR_THIS_PAGE);
  else Cookies.remove(NAME, FOR_THIS_PAGE);
}

export const keptFrameSession = (KIV: Kiv): string | undefined =>
  isWithoutCookies(KIV) ? Cookies.get(NAME) : undefined;

/**
 * A sign-in that is answered too late has left its cookie all the same. The next start must go on with whoever is signed
 * in now, or with nobody.
 */
export function keepOwnCookie(KIV: Kiv, sessionid = browsersSession(KIV)): void {
  if (isMobileApp()) return;
  if (sessionid) Cookies.set(NAME, sessionid, { path: "/", sameSite: "Lax", secure: location.protocol === "https:" });
  else dropCookies();
}

const browsersSession = (KIV: Kiv) => (KIV.browserStore ? KIV.browserStore.get("sessionid") : KIV.getSessionid());

export function dropCookies(): void {
  for (const name of SESSION_COOKIES) Cookies.remove(name, { path: "/" });
}
