import Cookies from "js-cookie";

const START_COOKIE_NAME = "disableMainBuildStart";

export interface StartDecision {
  shouldStart: boolean;
  /** The phone app should store a copy of the app's build on the device. */
  shouldDownload: boolean;
}

/**
 * Decides by a cookie whether this build may start. A page with another build sets the cookie to 1. This build then
 * starts once more and sets the cookie to 2. At the next load it deletes the cookie and does not start. Without the
 * cookie it always starts.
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
