import { t } from "../../phrases/translator.ts";
import { empty, isMobileApp, pathSegment } from "../../utilities/index.ts";
import { usesNewerPage } from "../config/front-ends.ts";
import { isOn } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { StartResult } from "../navigation/page-loader.ts";
import type { AlertOptions } from "../page/commands.ts";
import { pageGlobals } from "./globals.ts";

type FirstPage = Pick<StartResult, "page" | "route">;

/** Names that older links use for the search, by what it begins with. */
export const olderSearchPages = ["search_activity", "search_area", "search_resource"];

const tabs: Record<string, string> = { "2": "reservations", "4": "downloads", "5": "cancel" };

/** A frame on a phone is too small to book in, so the app takes the place of the page around it. */
function takesOverParent(KIV: Kiv): boolean {
  const { config, querystring } = KIV;
  return (
    !isMobileApp() &&
    config.isInIFrame() &&
    !config.isOldLauncher(KIV) &&
    !config.isNewLauncher() &&
    config.isSettingOn("letKivIframeBecomeParentOnMobile") &&
    config.isMobile() &&
    !("fromApp" in querystring) &&
    !("dontLetKivIframeBecomeParentOnMobile" in querystring)
  );
}

function forcedRoute(KIV: Kiv, route: string | undefined): string | undefined {
  const older = olderSearchPages.find((name) => route?.includes(name));
  if (!route || !older) return route;
  return route.replace(older, usesNewerPage(KIV, "search") ? "search" : older.replace("_", "/"));
}

function firstPage(KIV: Kiv): FirstPage {
  const { tab, print, forcePage, forceRoute } = KIV.querystring;
  const usual: FirstPage = KIV.getFirstActivePage();
  if (!empty(tab)) {
    if (tab === "3") return { page: "profile", route: "profile" };
    const page = Object.hasOwn(tabs, tab) ? tabs[tab] : undefined;
    return page ? { page, route: tab === "2" && print ? `print/${pathSegment(print)}` : undefined } : usual;
  }
  if (empty(forcePage)) return usual;
  return { page: olderSearchPages.includes(forcePage) ? "search" : forcePage, route: forcedRoute(KIV, forceRoute) };
}

/** To be asked once the first page's own texts are there: the message may be one of them. */
export function messageOfLink(KIV: Kiv): AlertOptions | null {
  const key = KIV.querystring.forceMsg;
  // Only our own texts are shown: the address could say anything.
  return key && t(key) !== key ? { type: "warning", msg: t(key) } : null;
}

const signInBefore = ({ page, route }: FirstPage): StartResult => ({
  page: "login",
  route: undefined,
  alert: null,
  ...(page !== "login" && { anchorPage: page, anchorRoute: route }),
});

function withSignIn(KIV: Kiv, first: FirstPage): StartResult {
  const { page, route } = first;
  if (!KIV.isLoggedIn()) {
    if (page === "downloads") {
      return !isOn(KIV.config.getInstanceConfig("viewOptions")?.isLoginRequired)
        ? { ...first, alert: null }
        : signInBefore(first);
    }
    if (page === "delay") return { ...first, alert: null };
    if (!["search", "dossier"].includes(page) && route?.includes("sharedDocuments")) return signInBefore(first);
  }
  return { ...first, alert: null, hasMessage: true };
}

/** Works out where this run of the app begins. */
export function startIndex(KIV: Kiv): StartResult {
  KIV.getMessageFromParentFrame();
  const globals = pageGlobals();
  const route = KIV.getCurrentRoute();
  const paymentLeft = KIV.localStorage.take("paymentLeft");
  // The browser's way back from a provider's page builds the frame anew, at the address where the booking began. Another
  // address of the clinic's page asks for something else.
  const isAtBeginning = !route || /^(search|availabilities\/query)/.test(route);
  const isBack = paymentLeft?.route && paymentLeft.around === KIV.getParentLocation();
  if (isBack && isAtBeginning && window.parent !== window) {
    // The page around it shows each step of whoever is in the frame from its beginning.
    window.focus();
    return { page: "payment", route: paymentLeft.route, alert: null };
  }
  if (!globals.page && route) globals.page = KIV.getPageFromRoute();
  // Such an address may name who wants to sign in; the sign-in page fills the name in.
  const asksForSignIn = KIV.querystring.doLogin === "true" && !KIV.isLoggedIn();
  if (globals.page) {
    const first = { page: globals.page, route };
    return asksForSignIn && first.page !== "login" ? signInBefore(first) : { ...first, alert: null };
  }

  if (takesOverParent(KIV)) {
    KIV.retryLoad(() => import("./in-place-of-parent.ts")).then((code) => code.takeOverParent(KIV), KIV.log);
    return { page: "", route: undefined, alert: null };
  }
  if (!empty(KIV.querystring.forceMsg)) KIV.permanentLocalStorage.set("forceMsg", KIV.querystring.forceMsg);
  return asksForSignIn ? signInBefore(firstPage(KIV)) : withSignIn(KIV, firstPage(KIV));
}
