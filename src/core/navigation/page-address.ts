import { encodeFormData, isMobileApp, parseQueryString } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";
import { keptFrameSession } from "../session/frame-session.ts";
import { isUnproven } from "../session/owed-proof.ts";
import { pageGlobals } from "../start/globals.ts";
import type { GuardMembers } from "./guard.ts";
import { getPublicURL } from "./public-url.ts";

const usedSecrets = new Set<string>();

/** What the address said at the start, for another address; without the secrets that have done their work. */
export const queryToPassOn = (KIV: Kiv): Record<string, string> =>
  Object.fromEntries(Object.entries(KIV.querystring).filter(([name]) => !usedSecrets.has(name)));

/** What one patient has asked the clinic for, or who has called it. */
export const personal = ["booking_requestid", "lead_id", "lead_contact_id"];
/** What a link asks for on behalf of the patient for whom it was made. */
const wishes =
  /^(user_idnumber|prescription|cache_group|all_|activity|typology|resource|insurance|(init_)?start_date|m(in|ax)Time)/;
const places = /^(area|province|region|latitude|longitude|searchByAddress)/;
/** Going back brings these into force no more. */
const answered = new Set<string>();

/** What parameters stand for, where the app reads them differently. */
const meanings: Record<string, string> = {};

export function readAddressAs(KIV: Kiv, name: string, value: string): void {
  meanings[name] = value;
  KIV.querystring[name] = value;
}

let shownQuery = window.location.search;

/** What the address asks for, in the same step of the browser's history. `querystring` has to tell the same. */
function changeQuery(change: (query: URLSearchParams) => void): void {
  const address = new URL(window.location.href);
  change(address.searchParams);
  window.history.replaceState(window.history.state, "", address);
  shownQuery = window.location.search;
}

/** Puts `asked` into force and into the address, also if a sign-out has ended the same parameters before. */
export function applyLinkParameters(KIV: Kiv, asked: Record<string, string>): void {
  Object.assign(KIV.querystring, asked);
  changeQuery((query) => {
    for (const [name, value] of Object.entries(asked)) {
      answered.delete(name);
      query.set(name, value);
    }
  });
}

function leaveOut(names: readonly string[]): void {
  const shown = new URLSearchParams(window.location.search);
  if (!names.some((name) => shown.has(name))) return;
  changeQuery((query) => {
    for (const name of names) query.delete(name);
  });
}

/** Takes a secret out of the address that is shown, kept in the browser's history and copied to other people. */
export function dropFromAddress(name: string): void {
  usedSecrets.add(name);
  leaveOut([name]);
}

/** Pages of the browser's history tell whose they are: nobody is led to one of the person before. True for such a page. */
export function markPage({ localStorage: { whose } }: Kiv): boolean {
  const { state } = window.history;
  const isOthers = Boolean(state?.whose) && state.whose !== whose;
  window.history.replaceState({ ...(!isOthers && state), whose }, "", isOthers ? "#search" : undefined);
  return isOthers;
}

/**
 * Pages of before a link's end keep the address that they had, and whoever goes back there finds what it asks for in
 * force again. Between addresses that differ in more than their route, browsers go back without telling of a new route.
 */
export function followHistory(KIV: Kiv): void {
  window.addEventListener("popstate", () => {
    // Raised for each new page too.
    const isOthers = Boolean(KIV.localStorage) && markPage(KIV);
    const { search } = window.location;
    if (search === shownQuery) {
      // From one sign-in page to another browsers tell of no new route, and this one's has just been changed.
      if (isOthers) window.dispatchEvent(new Event("hashchange"));
      return;
    }
    for (const name in parseQueryString(shownQuery.slice(1))) delete KIV.querystring[name];
    shownQuery = search;
    leaveOut([...answered]);
    const query = parseQueryString(shownQuery.slice(1));
    for (const name in query) KIV.querystring[name] = meanings[name] ?? query[name] ?? "";
    window.dispatchEvent(new Event("hashchange"));
  });
}

/** A kiosk's address stays, so that what has ended is noted beside it for this person's reload. */
const ENDED = "endedLink";

/**
 * Ends what the address that opened the app has asked for, also for a reload. The next person at a kiosk begins with it
 * again.
 */
export function endOfLink(KIV: Kiv, names: readonly string[]): void {
  const { querystring } = KIV;
  if (!names.some((name) => name in querystring)) return;
  const before = { ...querystring };
  for (const name of names) delete querystring[name];
  if (KIV.isKioskKiv()) {
    KIV.vent.once("session:reset", () => Object.assign(querystring, before));
    KIV.localStorage.set(ENDED, [...endedBefore(KIV), ...names]);
    return;
  }
  leaveOut(names);
}

export const endedBefore = (KIV: Kiv): string[] => KIV.localStorage.get(ENDED) ?? [];

function endForGood(KIV: Kiv, names: readonly string[]): void {
  for (const name of names) if (name in KIV.querystring) answered.add(name);
  endOfLink(KIV, names);
}

/** All that a request to the clinic has brought along. Without one, a place may stand for a clinic's branch. */
export const askedByRequest = ({ querystring }: Pick<Kiv, "querystring">): string[] =>
  personal.some((name) => querystring[name])
    ? Object.keys(querystring).filter((name) => personal.includes(name) || wishes.test(name) || places.test(name))
    : [];

/** One appointment answers a patient's request. The next one may be for something, or somebody, else. */
export const endOfRequest = (KIV: Kiv): void => endForGood(KIV, askedByRequest(KIV));

/** The next person has nothing to do with a link that was made for one patient. */
export function endOfPersonalLink(KIV: Kiv): void {
  const isPersonal = ["userid", "user_idnumber"].some((name) => KIV.querystring[name]);
  const named = isPersonal ? Object.keys(KIV.querystring).filter((name) => name === "userid" || wishes.test(name)) : [];
  endForGood(KIV, [...askedByRequest(KIV), ...named]);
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

/**
 * The session travels in a cookie; only where there is none may it stand in an address. It must not be a way around what
 * its person still has to prove, and a link's stays in its window.
 */
const needsSessionInAddress = (KIV: Kiv, external: boolean) =>
  KIV.isLoggedIn() &&
  !KIV.linkSession &&
  (isMobileApp(true)
    ? external
    : !KIV.config.isSecureConnection() || !(KIV.config.areCookiesEnabled() || keptFrameSession(KIV))) &&
  !isUnproven(KIV);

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
