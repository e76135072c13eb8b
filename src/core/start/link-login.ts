import { empty, getTimestamp } from "../../utilities/index.ts";
import { escapeHtml } from "../../utilities/text.ts";
import type { Kiv, PendingLink, User, UserFields } from "../kiv.ts";
import { createLinkSessionRules } from "../navigation/link-rules.ts";
import { removeSecretFromUrl } from "../navigation/page-url.ts";
import { getReturnRoute, saveReturnRoute } from "../navigation/return-route.ts";
import { createNextPageAlert } from "../page/commands.ts";
import { normalizeResponse, type ResponseEnvelope } from "../platform-data.ts";
import { areCookiesBlocked } from "../session/frame-session.ts";
import { createLinkStore, isSignedInByLink, switchSessionStore } from "../session/link-session.ts";
import { isUnverified } from "../session/pending-verification.ts";
import { loadPendingFamilyMember } from "../storage/pending-family-member.ts";
import { isRecentTimestamp } from "../storage/recent-timestamp.ts";
import { toOwnerId } from "../storage/window-store.ts";
import { retryUntilResponse, showStartError } from "./start-error.ts";

/** Returns the URL that exchanges a one-time token for a session, or undefined if the page's URL contains no token. */
function getTokenLoginUrl(KIV: Kiv): string | undefined {
  const { token, token_dbName, auth_mode, is_bundle, pay_document, pay_payment_request } = KIV.querystring;
  if (empty(token) || empty(auth_mode)) return undefined;
  const { AUTH_MODE_KEZ111, AUTH_MODE_FROM_PAYMENT } = KIV.constants;
  if (auth_mode !== AUTH_MODE_KEZ111 && auth_mode !== AUTH_MODE_FROM_PAYMENT) return undefined;

  const parameters: [string, string][] = [
    ["service", "user"],
    ["fn", "loginUserWithAuthMode"],
    ["token", token ?? ""],
    ["dbName", KIV.getDbName()],
    ["token_dbName", token_dbName ?? ""],
    ["auth_mode", auth_mode],
  ];
  if (auth_mode === AUTH_MODE_KEZ111) parameters.push(["is_bundle", empty(is_bundle) ? "0" : (is_bundle ?? "0")]);
  else {
    if (!empty(pay_document)) parameters.push(["pay_document", "1"]);
    if (!empty(pay_payment_request)) parameters.push(["pay_payment_request", "1"]);
  }
  const query = parameters.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join("&");
  return `${KIV.config.getProtocol()}//${KIV.config.get("hostname")}/token.php?${query}`;
}

/**
 * Returns the account's name for an alert. The last name is left out for unverified users and on a clinic's own booking
 * page.
 */
function formatAccountName(KIV: Kiv): string {
  const { fname, lname } = KIV.getLoggedUserData() ?? {};
  const canSeeFullName = !KIV.isFromKEZ111() && !isUnverified(KIV);
  return escapeHtml([fname, canSeeFullName && lname].filter(Boolean).join(" "));
}

/** Signs in the user of the URL's token, in this window only. Returns false if the start must stop. */
export async function loginByToken(KIV: Kiv): Promise<boolean> {
  const url = getTokenLoginUrl(KIV);
  if (!url) return true;
  const { token } = KIV.querystring;
  if (KIV.linkSession && KIV.isLoggedIn()) {
    removeSecretFromUrl("token");
    return true;
  }
  const previousUserid = toOwnerId(KIV.permanentLocalStorage.get("userid"));
  try {
    const response = (await (await fetch(url, { credentials: "omit" })).json()) as ResponseEnvelope<
      Partial<User["attributes"]>
    >;
    normalizeResponse(response);
    // Removes the token from the URL, because it works only once and a reload would fail.
    removeSecretFromUrl("token");
    if (response.result === "OK" && response.sessionid) {
      const { session, auth_mode = KIV.querystring.auth_mode } = response;
      KIV.setSession(response.sessionid, { ...response.return, session, auth_mode, validated: getTimestamp() });
      // Fetches the session's time limits, so that the app can end the session in time.
      if (!session) KIV.getLoggedUser().extendSession().catch(KIV.log);
      KIV.permanentLocalStorage.set("linkToken", token);
      // Says whose account this is. If the link was forwarded, the reader might think that it is their own, and pay
      // with the other person's card.
      if (previousUserid && previousUserid !== toOwnerId(KIV.getLoggedUserId())) {
        KIV.localStorage.set("alert", createNextPageAlert("Kiv Link Made For", [formatAccountName(KIV)]));
      }
    } else {
      // Opens the sign-in, because the token was refused. The link's page opens after the sign-in.
      KIV.querystring.doLogin = "true";
      KIV.localStorage.set("alert", createNextPageAlert("Kiv Link Used Up"));
    }
    return true;
  } catch {
    // Shows an error below, because the platform has not responded. The error's button reloads the page, which sends
    // the token again.
  }
  showStartError(KIV);
  return false;
}

/**
 * Whether this is a reloaded frame whose cookies the browser blocks. If the browser also blocks the frame's storage,
 * only the reload shows that the link's session belongs to this window.
 */
const isReloadedFrameWithoutCookies = (KIV: Kiv): boolean => {
  if (!areCookiesBlocked(KIV)) return false;
  const [start] = performance.getEntriesByType("navigation");
  return (start as PerformanceNavigationTiming | undefined)?.type === "reload";
};

/**
 * Continues the session that a link has opened in this window. If that session has expired, uses the session of the
 * browser's user, if there is one. Otherwise the window keeps the values of the link's user for the next sign-in.
 */
export async function resumeLinkSession(KIV: Kiv): Promise<void> {
  const { config, querystring } = KIV;
  KIV.linkRules = createLinkSessionRules(KIV);
  const browserSession = { sessionid: config.get("sessionid"), logged_user: config.get("logged_user") };
  const store = await createLinkStore(KIV).fetch();
  // Also reads the session from the URL. After the app has left a frame it is only there, because browsers separate the
  // frame's storage.
  const sessionid = store.get("sessionid") ?? querystring.linkSession;
  removeSecretFromUrl("linkSession");
  const continueSession = () => {
    switchSessionStore(KIV, true, store);
    KIV.getLoggedUser().set({ sessionid });
  };
  // Deletes the link's session and says whose account is shown now. Otherwise the link's user could think that the
  // browser's account is their own.
  const discardLinkSession = () => {
    const previousUserid = toOwnerId(store.get("userid"));
    store.destroy();
    if (previousUserid) runAfterSignIn(KIV, createAccountChangeNotifier(KIV, previousUserid));
  };
  // Discards the link's session if the app was opened without a link, perhaps by somebody else.
  if (empty(querystring.auth_mode)) return discardLinkSession();
  if (isSignedInByLink(browserSession.logged_user as Partial<UserFields>) && isReloadedFrameWithoutCookies(KIV))
    return continueSession();
  // Only another token counts as a new link, because the clinic's page passes the same link again after each reload.
  const isNewLink = !empty(querystring.token) && querystring.token !== store.get("linkToken");
  if (isNewLink) return store.destroy();
  if (!(sessionid || store.has("isSessionExpired"))) return discardLinkSession();
  config.unset("sessionid").unset("logged_user");
  if (sessionid) await retryUntilResponse(KIV, () => KIV.LM.resumeSession(sessionid, "omit"));
  if (config.has("sessionid") || empty(browserSession.sessionid)) return continueSession();
  config.set(browserSession);
  discardLinkSession();
}

/** Saves the page that the URL names as the return route, so that the page opens after the sign-in. */
function saveReturnRouteFromUrl(KIV: Kiv): void {
  const { forcePage, forceRoute } = KIV.querystring;
  const route = window.location.hash.slice(1);
  const page = route.split("/")[0] || forcePage;
  if (!page || page === "login") return;
  saveReturnRoute(KIV, { page, route: route || forceRoute });
}

/**
 * Returns a function that saves an alert with the account's name for the next page, if the user has changed. Otherwise
 * somebody with a forwarded link could think that the account is their own. With `unsent` in the URL, the alert asks
 * the user to enter a text again that was lost with the frame's storage during an external sign-in.
 */
function createAccountChangeNotifier(
  KIV: Kiv,
  previousUserid = toOwnerId(KIV.permanentLocalStorage.get("userid")),
): () => void {
  const hasLostInput = !empty(KIV.querystring.unsent);
  removeSecretFromUrl("unsent");
  return () => {
    if (toOwnerId(KIV.getLoggedUserId()) === previousUserid && !hasLostInput) return;
    const translationKey = hasLostInput ? "Kiv Account Enter Again" : "Kiv Account Of Link";
    KIV.localStorage.set("alert", createNextPageAlert(translationKey, [formatAccountName(KIV)]));
  };
}

/** Runs the callback after the next sign-in, unless another page opens first. */
function runAfterSignIn(KIV: Kiv, callback: () => void): void {
  KIV.vent.once("session:set", callback);
  KIV.once("page:opening", () => KIV.vent.off("session:set", callback));
}

export const notifyAfterAccountChange = (KIV: Kiv): void => runAfterSignIn(KIV, createAccountChangeNotifier(KIV));

function login(KIV: Kiv, link: PendingLink, familyMember: Partial<UserFields> | null = null): Promise<boolean> {
  const { ots_token, sessionid, automatic_login, hidden_login } = link;
  const data = empty(ots_token) ? { sessionid } : { ots_token };
  return KIV.LM.doLogin(data, null, familyMember, automatic_login, hidden_login);
}

/** Signs in with a link that opens the phone app while it is running. */
export function loginByLinkWhileRunning(KIV: Kiv, link: PendingLink): Promise<boolean> {
  notifyAfterAccountChange(KIV);
  return login(KIV, link);
}

/**
 * Inserts the list of slots before the summary in the history, so that going back does not lead to the sign-in
 * provider's page.
 */
function insertSlotListInHistory(): void {
  const { state } = window.history;
  const [listUrl = "", ...summaryParts] = window.location.href.split("/summary/");
  if (summaryParts.length === 0) return;
  const { href } = window.location;
  window.history.replaceState(state, "", listUrl);
  window.history.pushState(state, "", href);
}

/**
 * Signs in the user who returns from an external sign-in or has opened a link into the phone app. Replaces any other
 * user.
 */
export async function loginByLinkAtStart(KIV: Kiv, link: PendingLink): Promise<boolean> {
  // Whether the external sign-in began in this window a short time ago. The window then still has the user's return
  // route.
  const isReturning = isRecentTimestamp(KIV.localStorage.take("externalSignInStartedAt"));
  if (!isReturning) notifyAfterAccountChange(KIV);
  if (!link.hidden_login) {
    if (!isReturning) saveReturnRouteFromUrl(KIV);
    // Saves the page again, because the values of a previous user are deleted at the sign-in.
    runAfterSignIn(KIV, () => {
      if (!isReturning || !(getReturnRoute(KIV).page || KIV.getLastPage())) saveReturnRouteFromUrl(KIV);
    });
  }
  const isSignedIn = await login(KIV, link, isReturning ? loadPendingFamilyMember(KIV) : null);
  if (isReturning) void KIV.pageOpening?.then(insertSlotListInHistory, KIV.log);
  return isSignedIn;
}
