import { encodeFormData, isMobileApp, parseQueryString } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";
import type { GuardMembers } from "./guard.ts";
import { getPublicURL } from "./public-url.ts";

const usedSecrets = new Set<string>();

/** What the address said at the start, for another address; without the secrets that have done their work. */
export const queryToPassOn = (KIV: Kiv): Record<string, string> =>
  Object.fromEntries(Object.entries(KIV.querystring).filter(([name]) => !usedSecrets.has(name)));

/** Takes a secret out of the address that is shown, kept in the browser's history and copied to other people. */
export function dropFromAddress(name: string): void {
  usedSecrets.add(name);
  const address = new URL(window.location.href);
  if (!address.searchParams.has(name)) return;
  address.searchParams.delete(name);
  window.history.replaceState(window.history.state, "", address);
}

/** What the address that opened the app has asked for, and no longer does. */
const ended = new Set<string>();

/**
 * Pages of before the end keep the address that they had, and whoever goes back there finds what it asks for in force
 * again. Between addresses that differ in more than their route, browsers go back without telling of a new route.
 */
function followHistory({ querystring }: Kiv): void {
  const asked = parseQueryString(window.location.search.slice(1));
  const changed = [...ended].filter((name) => querystring[name] !== asked[name]);
  if (changed.length === 0) return;
  for (const name of changed) {
    const value = asked[name];
    if (value === undefined) delete querystring[name];
    else querystring[name] = value;
  }
  window.dispatchEvent(new Event("hashchange"));
}

/**
 * Ends what the address that opened the app has asked for, also for a reload. The next person at a kiosk begins with it
 * again.
 */
export function endOfLink(KIV: Kiv, names: readonly string[]): void {
  const { querystring } = KIV;
  const asked = names.filter((name) => name in querystring);
  if (asked.length === 0) return;
  const before = { ...querystring };
  for (const name of asked) delete querystring[name];
  if (KIV.isKioskKiv()) {
    KIV.vent.once("session:reset", () => Object.assign(querystring, before));
    return;
  }
  if (ended.size === 0) window.addEventListener("popstate", () => followHistory(KIV));
  const address = new URL(window.location.href);
  for (const name of asked) {
    ended.add(name);
    address.searchParams.delete(name);
  }
  window.history.replaceState(window.history.state, "", address);
}

/**
 * Clinics' sites and newsletters add a slash or their own parameters to the app's routes, and write days into them as
 * people do. All of these would make it another page.
 */
export function tidyRoute(): void {
  const { hash } = window.location;
  const route = hash
    .replace(/\/+(?=\?|$)/, "")
    .replace(/^(#\/?\w+)[?&].*/, "$1")
    .replace(/(=|%3D)(\d+)\/(\d+)\/(\d+)/gi, "$1$2%2F$3%2F$4");
  if (route !== hash) window.history.replaceState(window.history.state, "", route || "#");
}

function baseAddress(KIV: Kiv, external: boolean): string {
  if (isMobileApp(true) && !external) return "index.html?";
  const protocol = KIV.config.isSecureConnection() || isMobileApp(true) ? "https" : "http";
  const origin = pageGlobals().e2e ? window.location.origin : `${protocol}://${KIV.config.get("hostname")}`;
  return `${origin}/kiv/index.php?`;
}

/** The session travels in a cookie; only where there is none may it stand in an address. */
const needsSessionInAddress = (KIV: Kiv, external: boolean) =>
  KIV.isLoggedIn() &&
  (isMobileApp(true) ? external : !KIV.config.isSecureConnection() || !KIV.config.areCookiesEnabled());

/** The complete address of a page, for a reload or for another browser. */
export const kivPageUrl =
  (KIV: Kiv): GuardMembers["getKivPageUrl"] =>
  ({ page, route }, parameters = {}, leftOut = [], external = false, freshQuery = false) => {
    const { sessionid: _, ...currentQuery } = parseQueryString(window.location.search.slice(1));
    const query: Record<string, unknown> = {
      ...(!freshQuery && currentQuery),
      ...(needsSessionInAddress(KIV, external) && { sessionid: KIV.getSessionid() }),
      ...parameters,
      ...(isMobileApp() && page === "payment" && { mobileapp: getPublicURL(KIV) }),
    };
    for (const name of leftOut) delete query[name];
    return `${baseAddress(KIV, external)}${encodeFormData(query)}${route ? `#${route}` : ""}`;
  };
