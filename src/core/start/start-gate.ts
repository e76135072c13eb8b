import Cookies from "js-cookie";

const START_GATE_COOKIE_NAME = "disableMainBuildStart";

export interface GateDecision {
  shouldStart: boolean;
  /** The phone app should store a copy of the main build. */
  shouldDownload: boolean;
}

/**
 * Decides by a cookie whether the app may start, because a page with another build can prevent the start of this one.
 * The first load starts the app and changes the cookie. The next load deletes the cookie and does not start the app.
 */
export function passStartGate(): GateDecision {
  const cookieValue = Cookies.get(START_GATE_COOKIE_NAME);
  if (cookieValue === undefined) return { shouldStart: true, shouldDownload: false };
  Cookies.remove(START_GATE_COOKIE_NAME, { path: "" });
  if (Number(cookieValue) === 2) return { shouldStart: false, shouldDownload: false };
  if (Number(cookieValue) !== 1) return { shouldStart: true, shouldDownload: false };
  Cookies.set(START_GATE_COOKIE_NAME, "2", { path: "" });
  return { shouldStart: true, shouldDownload: Cookies.get("mainLoaded") === undefined };
}
