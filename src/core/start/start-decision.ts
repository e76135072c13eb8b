import Cookies from "js-cookie";

const START_COOKIE_NAME = "disableMainBuildStart";

export interface StartDecision {
  shouldStart: boolean;
  /** The phone app should store a copy of the app's build on the device. */
  shouldDownload: boolean;
}

/**
 * Decides by a cookie whether the app may start, because a page with another build can prevent the start of this one.
 * Without the cookie the app always starts. After that page has set the cookie, the first load still starts the app,
 * and the second load does not.
 */
export function decideStartByCookie(): StartDecision {
  const cookieValue = Cookies.get(START_COOKIE_NAME);
  if (cookieValue === undefined) return { shouldStart: true, shouldDownload: false };
  Cookies.remove(START_COOKIE_NAME, { path: "" });
  if (Number(cookieValue) === 2) return { shouldStart: false, shouldDownload: false };
  if (Number(cookieValue) !== 1) return { shouldStart: true, shouldDownload: false };
  Cookies.set(START_COOKIE_NAME, "2", { path: "" });
  return { shouldStart: true, shouldDownload: Cookies.get("mainLoaded") === undefined };
}
