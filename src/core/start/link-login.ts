import { empty, getTimestamp } from "../../utilities/index.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { type ResponseEnvelope, readFields } from "../envelope.ts";
import type { Kiv, PendingLink, User, UserFields } from "../kiv.ts";
import { isSameVisitor } from "../memory/same-visitor.ts";
import { waitingRelative } from "../memory/waiting-relative.ts";
import { ownerName } from "../memory/window-store.ts";
import { linkRules } from "../navigation/link-rules.ts";
import { dropFromAddress } from "../navigation/page-address.ts";
import { setWayBack, wayBack } from "../navigation/way-back.ts";
import { infoForNext } from "../page/commands.ts";
import { isWithoutCookies } from "../session/frame-session.ts";
import { chooseStore, isOfLink, storeOfLink } from "../session/link-session.ts";
import { isUnproven } from "../session/owed-proof.ts";
import { showFailedStart, untilHeard } from "./failed-start.ts";

/** The address that exchanges a one-time token of the page query for a session, or nothing without such a token. */
function tokenLoginAddress(KIV: Kiv): string | undefined {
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

/** Whoever has still to prove who they are reads no family name, nor does anybody by a clinic's own booking page. */
function nameOfAccount(KIV: Kiv): string {
  const { fname, lname } = KIV.getLoggedUserData() ?? {};
  const isToldAll = !KIV.isFromKEZ111() && !isUnproven(KIV);
  return escapeMarkup([fname, isToldAll && lname].filter(Boolean).join(" "));
}

/** Signs in whoever the token of the page query stands for, in this window alone. False when the start must not go on. */
export async function loginByToken(KIV: Kiv): Promise<boolean> {
  const address = tokenLoginAddress(KIV);
  if (!address) return true;
  const { token } = KIV.querystring;
  if (KIV.linkSession && KIV.isLoggedIn()) {
    dropFromAddress("token");
    return true;
  }
  const before = ownerName(KIV.permanentLocalStorage.get("userid"));
  try {
    const answer = (await (await fetch(address, { credentials: "omit" })).json()) as ResponseEnvelope<
      Partial<User["attributes"]>
    >;
    readFields(answer);
    // It opens nothing a second time, and a reload would end in the refusal.
    dropFromAddress("token");
    if (answer.result === "OK" && answer.sessionid) {
      const { session, auth_mode = KIV.querystring.auth_mode } = answer;
      KIV.setSession(answer.sessionid, { ...answer.return, session, auth_mode, validated: getTimestamp() });
      // Its limits are those of any other session, and must be known for it to end on the screen.
      if (!session) KIV.getLoggedUser().extendSession().catch(KIV.log);
      KIV.permanentLocalStorage.set("linkToken", token);
      // Whoever was given the link by somebody else would take what it shows for their own, and pay with that one's card.
      if (before && before !== ownerName(KIV.getLoggedUserId())) {
        KIV.localStorage.set("alert", infoForNext("Kiv Link Made For", [nameOfAccount(KIV)]));
      }
    } else {
      // Its page is reached by signing in.
      KIV.querystring.doLogin = "true";
      KIV.localStorage.set("alert", infoForNext("Kiv Link Used Up"));
    }
    return true;
  } catch {
    // The token is used up or unread, and the user has to open the link again.
  }
  showFailedStart(KIV);
  return false;
}

/** In a frame whose stores and cookies the browser refuses nothing else tells that the window is the same. */
const isReloadedFrame = (KIV: Kiv): boolean => {
  if (!isWithoutCookies(KIV)) return false;
  const [start] = performance.getEntriesByType("navigation");
  return (start as PerformanceNavigationTiming | undefined)?.type === "reload";
};

/**
 * Goes on with the session that a link has opened in this window. Once it is over, its person is awaited there, unless
 * somebody is signed in in the browser.
 */
export async function resumeLinkSession(KIV: Kiv): Promise<void> {
  const { config, querystring } = KIV;
  KIV.linkRules = linkRules(KIV);
  const named = { sessionid: config.get("sessionid"), logged_user: config.get("logged_user") };
  const store = await storeOfLink(KIV).fetch();
  // Out of a frame, whose stores browsers keep apart from those of the page that takes its place.
  const sessionid = store.get("sessionid") ?? querystring.linkSession;
  dropFromAddress("linkSession");
  const goOn = () => {
    chooseStore(KIV, true, store);
    KIV.getLoggedUser().set({ sessionid });
  };
  // Its person would take the account of whoever is signed in in the browser for their own.
  const giveWay = () => {
    const before = ownerName(store.get("userid"));
    store.destroy();
    if (before) onceSignedIn(KIV, tellWhoseAccount(KIV, before));
  };
  // Whoever opens the app by itself where a link was may be somebody else.
  if (empty(querystring.auth_mode)) return giveWay();
  if (isOfLink(named.logged_user as Partial<UserFields>) && isReloadedFrame(KIV)) return goOn();
  // The clinic's page around a frame keeps the link in its address, and hands it over again with each reload.
  const isNew = !empty(querystring.token) && querystring.token !== store.get("linkToken");
  if (isNew) return store.destroy();
  if (!(sessionid || store.has("isAwaited"))) return giveWay();
  config.unset("sessionid").unset("logged_user");
  if (sessionid) await untilHeard(KIV, () => KIV.LM.resumeSession(sessionid, "omit"));
  if (config.has("sessionid") || empty(named.sessionid)) return goOn();
  config.set(named);
  giveWay();
}

/** After the sign-in the person comes to the page that the address names. */
function rememberLinkedPage(KIV: Kiv): void {
  const { forcePage, forceRoute } = KIV.querystring;
  const route = window.location.hash.slice(1);
  const page = route.split("/")[0] || forcePage;
  if (!page || page === "login") return;
  setWayBack(KIV, { page, route: route || forceRoute });
}

/**
 * Somebody who follows another one's link would go on in that account, and take it for their own. Back from a sign-on that
 * began in a frame, whose stores end with it, `unsent` tells that something had been entered there.
 */
function tellWhoseAccount(KIV: Kiv, before = ownerName(KIV.permanentLocalStorage.get("userid"))): () => void {
  const isLost = !empty(KIV.querystring.unsent);
  dropFromAddress("unsent");
  return () => {
    if (ownerName(KIV.getLoggedUserId()) === before && !isLost) return;
    const phrase = isLost ? "Kiv Account Enter Again" : "Kiv Account Of Link";
    KIV.localStorage.set("alert", infoForNext(phrase, [nameOfAccount(KIV)]));
  };
}

/** Does `react` as soon as somebody has been signed in, unless the sign-in leads nowhere. */
function onceSignedIn(KIV: Kiv, react: () => void): void {
  KIV.vent.once("session:set", react);
  KIV.once("page:opening", () => KIV.vent.off("session:set", react));
}

export const tellWhoComes = (KIV: Kiv): void => onceSignedIn(KIV, tellWhoseAccount(KIV));

function login(KIV: Kiv, link: PendingLink, relative: Partial<UserFields> | null = null): Promise<boolean> {
  const { ots_token, sessionid, automatic_login, hidden_login } = link;
  const data = empty(ots_token) ? { sessionid } : { ots_token };
  return KIV.LM.doLogin(data, null, relative, automatic_login, hidden_login);
}

/** For a link that reaches the phone app while it runs. */
export function loginByAppLink(KIV: Kiv, link: PendingLink): Promise<boolean> {
  tellWhoComes(KIV);
  return login(KIV, link);
}

/** From the summary one way back leads to the free times, and not to the provider's page. */
function putListBehind(): void {
  const { state } = window.history;
  const [list = "", ...summary] = window.location.href.split("/summary/");
  if (summary.length === 0) return;
  const { href } = window.location;
  window.history.replaceState(state, "", list);
  window.history.pushState(state, "", href);
}

/**
 * Signs in whoever has signed on at an identity provider, or for whom a link into the phone app was made, in the place
 * of anybody who still is signed in here.
 */
export async function loginByLink(KIV: Kiv, link: PendingLink): Promise<boolean> {
  // Back from a sign-on that began in this window, which knows what its person was about to do.
  const isBack = isSameVisitor(KIV.localStorage.take("signsOnSince"));
  if (!isBack) tellWhoComes(KIV);
  if (!link.hidden_login) {
    if (!isBack) rememberLinkedPage(KIV);
    // What somebody else was about to do here goes with them, and would take the page of this link along.
    onceSignedIn(KIV, () => {
      if (!isBack || !(wayBack(KIV).page || KIV.getLastPage())) rememberLinkedPage(KIV);
    });
  }
  const isSignedIn = await login(KIV, link, isBack ? waitingRelative(KIV) : null);
  if (isBack) void KIV.pageOpening?.then(putListBehind, KIV.log);
  return isSignedIn;
}
