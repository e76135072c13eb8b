import Cookies from "js-cookie";

const START_GATE_COOKIE_NAME = "disableMainBuildStart";

export interface GateDecision {
  shouldStart: boolean;
  /** The phone app should store a copy of the main build. */
  shouldDownload: boolean;
}

/**
 * Reads the cookie by which a page with another build prevents the start of this one. The first load starts the app and
 * changes the cookie. The next load does not start, and deletes the cookie.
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
