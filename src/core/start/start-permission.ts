import Cookies from "js-cookie";

const START_BLOCKER_COOKIE_NAME = "disableMainBuildStart";

export interface StartPermission {
  shouldStart: boolean;
  /** The phone app should store a copy of the app's build on the device. */
  shouldDownload: boolean;
}

/**
 * Returns whether this build may start, and updates the cookie that can prevent the start. Without the cookie the build
 * always starts. After a page with another build has set the cookie to 1, this build starts at the next load, but not
 * at the one after that.
 */
export function updateStartPermission(): StartPermission {
  const cookieValue = Cookies.get(START_BLOCKER_COOKIE_NAME);
  if (cookieValue === undefined) return { shouldStart: true, shouldDownload: false };
  Cookies.remove(START_BLOCKER_COOKIE_NAME, { path: "" });
  if (Number(cookieValue) === 2) return { shouldStart: false, shouldDownload: false };
  if (Number(cookieValue) !== 1) return { shouldStart: true, shouldDownload: false };
  Cookies.set(START_BLOCKER_COOKIE_NAME, "2", { path: "" });
  return { shouldStart: true, shouldDownload: Cookies.get("mainLoaded") === undefined };
}
