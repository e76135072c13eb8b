import { encodePlatformQuery, isMobileApp, parseQueryString } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";
import { loadFrameSession } from "../session/frame-session.ts";
import { isUnverified } from "../session/pending-verification.ts";
import { getPageGlobals } from "../start/globals.ts";
import type { GuardMembers } from "./guard.ts";
import { getPublicURL } from "./public-url.ts";

const usedSecretNames = new Set<string>();

/** Returns the app's URL parameters for use in another URL, without secrets that were already used. */
export const getReusableQuery = (KIV: Kiv): Record<string, string> =>
  Object.fromEntries(Object.entries(KIV.querystring).filter(([name]) => !usedSecretNames.has(name)));

/** Parameters with the id of a request from the clinic's website, or of the patient who has sent it or is calling. */
export const REQUEST_AND_CALLER_ID_PARAMETERS = ["booking_requestid", "lead_id", "lead_contact_id"];
/** Search criteria in a link. If the link was made for one patient, they must not apply to the next user. */
const SEARCH_PARAMETER_PATTERN =
  /^(user_idnumber|prescription|cache_group|all_|activity|typology|resource|insurance|(init_)?start_date|m(in|ax)Time)/;
const SEARCH_LOCATION_PARAMETER_PATTERN = /^(area|province|region|latitude|longitude|searchByAddress)/;
/** Parameters that stay removed when the user goes back in the browser's history. */
const permanentlyRemovedParameters = new Set<string>();

/** Values that replace those of the URL, by parameter name. */
const parameterOverrides: Record<string, string> = {};

export function overrideParameter(KIV: Kiv, name: string, value: string): void {
  parameterOverrides[name] = value;
  KIV.querystring[name] = value;
}

let appliedQuery = window.location.search;

/** Changes the URL's query without a new history entry. Does not change `KIV.querystring`. */
function updateUrlQuery(change: (query: URLSearchParams) => void): void {
  const url = new URL(window.location.href);
  change(url.searchParams);
  window.history.replaceState(window.history.state, "", url);
  appliedQuery = window.location.search;
}

/** Sets parameters in `KIV.querystring` and in the URL, even if they were removed before, for example by a sign-out. */
export function applyLinkParameters(KIV: Kiv, parameters: Record<string, string>): void {
  Object.assign(KIV.querystring, parameters);
  updateUrlQuery((query) => {
    for (const [name, value] of Object.entries(parameters)) {
      permanentlyRemovedParameters.delete(name);
      query.set(name, value);
    }
  });
}

function removeUrlParameters(names: readonly string[]): void {
  const urlQuery = new URLSearchParams(window.location.search);
  if (!names.some((name) => urlQuery.has(name))) return;
  updateUrlQuery((query) => {
    for (const name of names) query.delete(name);
  });
}

/** Removes a secret from the visible URL, because the URL stays in the browser's history and may be copied. */
export function removeSecretFromUrl(name: string): void {
  usedSecretNames.add(name);
  removeUrlParameters([name]);
}

/**
 * Saves the current user as the owner of the history entry. If the entry belongs to a previous user, replaces it by the
 * search page and returns true.
 */
export function setOwnerOrReplaceHistoryEntry({ localStorage: { ownerKey } }: Kiv): boolean {
  const { state } = window.history;
  const isOfOtherUser = Boolean(state?.whose) && state.whose !== ownerKey;
  window.history.replaceState(
    { ...(!isOfOtherUser && state), whose: ownerKey },
    "",
    isOfOtherUser ? "#search" : undefined,
  );
  return isOfOtherUser;
}

/**
 * Updates `KIV.querystring` whenever the user goes back to a history entry with other URL parameters, such as those of
 * an earlier link. If only the parameters differ, browsers fire no `hashchange` event, so this function fires the
 * event.
 */
export function applyQueryOnHistoryChange(KIV: Kiv): void {
  window.addEventListener("popstate", () => {
    // Also saves the owner of new entries, because browsers fire this event for them, too.
    const isOfOtherUser = Boolean(KIV.localStorage) && setOwnerOrReplaceHistoryEntry(KIV);
    const { search } = window.location;
    if (search === appliedQuery) {
      // Fires the `hashchange` event, because `setOwnerOrReplaceHistoryEntry` has just changed the route. Browsers fire
      // no event if the two history entries had the same route, such as the sign-in page.
      if (isOfOtherUser) window.dispatchEvent(new Event("hashchange"));
      return;
    }
    for (const name in parseQueryString(appliedQuery.slice(1))) delete KIV.querystring[name];
    appliedQuery = search;
    removeUrlParameters([...permanentlyRemovedParameters]);
    const query = parseQueryString(appliedQuery.slice(1));
    for (const name in query) KIV.querystring[name] = parameterOverrides[name] ?? query[name] ?? "";
    window.dispatchEvent(new Event("hashchange"));
  });
}

/**
 * The storage key of the removed parameters at a kiosk. The kiosk's URL never changes, so a reload during the same
 * session needs this list.
 */
const REMOVED_LINK_PARAMETERS_STORAGE_KEY = "expiredLinkParameters";

/**
 * Removes parameters of the link that has opened the app. At a kiosk they stay in the URL, and apply again to the next
 * visitor.
 */
export function removeLinkParameters(KIV: Kiv, names: readonly string[]): void {
  const { querystring } = KIV;
  if (!names.some((name) => name in querystring)) return;
  const previousQuery = { ...querystring };
  for (const name of names) delete querystring[name];
  if (KIV.isKioskKiv()) {
    KIV.vent.once("session:reset", () => Object.assign(querystring, previousQuery));
    KIV.localStorage.set(REMOVED_LINK_PARAMETERS_STORAGE_KEY, [...getRemovedLinkParameterNames(KIV), ...names]);
    return;
  }
  removeUrlParameters(names);
}

export const getRemovedLinkParameterNames = (KIV: Kiv): string[] =>
  KIV.localStorage.get(REMOVED_LINK_PARAMETERS_STORAGE_KEY) ?? [];

function removeParametersPermanently(KIV: Kiv, names: readonly string[]): void {
  for (const name of names) if (name in KIV.querystring) permanentlyRemovedParameters.add(name);
  removeLinkParameters(KIV, names);
}

/**
 * Returns the names of the parameters that came with a website request or a caller's id. Returns none without such an
 * id, because location parameters may then select the clinic's branch and must stay.
 */
export const getWebsiteRequestParameterNames = ({ querystring }: Pick<Kiv, "querystring">): string[] =>
  REQUEST_AND_CALLER_ID_PARAMETERS.some((name) => querystring[name])
    ? Object.keys(querystring).filter(
        (name) =>
          REQUEST_AND_CALLER_ID_PARAMETERS.includes(name) ||
          SEARCH_PARAMETER_PATTERN.test(name) ||
          SEARCH_LOCATION_PARAMETER_PATTERN.test(name),
      )
    : [];

/**
 * Removes the website request after one appointment was booked for it. The next appointment may be for another service
 * or patient.
 */
export const removeWebsiteRequestParameters = (KIV: Kiv): void =>
  removeParametersPermanently(KIV, getWebsiteRequestParameterNames(KIV));

/**
 * Removes the parameters of a website request, or of a link that was made for one patient, so that they do not apply to
 * the next user.
 */
export function removePersonalLinkParameters(KIV: Kiv): void {
  const isPersonal = ["userid", "user_idnumber"].some((name) => KIV.querystring[name]);
  const linkParameters = isPersonal
    ? Object.keys(KIV.querystring).filter((name) => name === "userid" || SEARCH_PARAMETER_PATTERN.test(name))
    : [];
  removeParametersPermanently(KIV, [...getWebsiteRequestParameterNames(KIV), ...linkParameters]);
}

/**
 * Removes trailing slashes and tracking parameters that websites and newsletters add to the route, and encodes slashes
 * in dates. Otherwise the route would not be found.
 */
export function normalizeRouteInUrl(): void {
  const { hash } = window.location;
  const route = hash
    .replace(/\/+(?=\?|$)/, "")
    .replace(/^(#\/?\w+)[?&].*/, "$1")
    .replace(/(=|%3D)(\d+)\/(\d+)\/(\d+)/gi, "$1$2%2F$3%2F$4");
  if (route !== hash) window.history.replaceState(window.history.state, "", route || "#");
}

function getUrlBeforeQuery(KIV: Kiv, external: boolean): string {
  if (isMobileApp(true) && !external) return "index.html?";
  const protocol = KIV.config.isSecureConnection() || isMobileApp(true) ? "https" : "http";
  const origin = getPageGlobals().e2e ? window.location.origin : `${protocol}://${KIV.config.get("hostname")}`;
  return `${origin}/kiv/index.php?`;
}

/**
 * Whether the URL must contain the session, because the opened page may not get the session cookie: on an insecure
 * connection, with blocked cookies, or if the phone app opens a browser. False for an unverified session and for the
 * session of a link.
 */
const needsSessionInUrl = (KIV: Kiv, external: boolean) =>
  KIV.isLoggedIn() &&
  !KIV.linkSession &&
  (isMobileApp(true)
    ? external
    : !KIV.config.isSecureConnection() || !(KIV.config.areCookiesEnabled() || loadFrameSession(KIV))) &&
  !isUnverified(KIV);

/** Returns a function that builds the complete URL of a page, for a reload or another browser. */
export const createPageUrlBuilder =
  (KIV: Kiv): GuardMembers["getKivPageUrl"] =>
  ({ page, route }, parameters = {}, removedParameters = [], external = false, clearsQuery = false) => {
    const { sessionid: _, ...currentQuery } = parseQueryString(window.location.search.slice(1));
    const query: Record<string, unknown> = {
      ...(!clearsQuery && currentQuery),
      ...(needsSessionInUrl(KIV, external) && { sessionid: KIV.getSessionid() }),
      ...parameters,
      ...(isMobileApp() && page === "payment" && { mobileapp: getPublicURL(KIV) }),
    };
    for (const name of removedParameters) delete query[name];
    return `${getUrlBeforeQuery(KIV, external)}${encodePlatformQuery(query)}${route ? `#${route}` : ""}`;
  };
