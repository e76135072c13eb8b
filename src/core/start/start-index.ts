import { t } from "../../translations/translator.ts";
import { empty, encodePathSegment, isMobileApp } from "../../utilities/index.ts";
import { usesNewerPage } from "../config/newer-pages.ts";
import type { Kiv } from "../kiv.ts";
import type { FirstPageOptions } from "../navigation/page-loader.ts";
import type { AlertOptions } from "../page/commands.ts";
import { isFlagOn } from "../platform-data.ts";
import { getPageGlobals } from "./globals.ts";

type FirstPageRoute = Pick<FirstPageOptions, "page" | "route">;

/** Names of the search page in older links, by the search's first criterion. */
export const OLD_SEARCH_PAGES = ["search_activity", "search_area", "search_resource"];

const PAGES_BY_TAB: Record<string, string> = { "2": "reservations", "4": "downloads", "5": "cancel" };

/** Whether the app replaces the page around it, because a frame on a phone is too small for a booking. */
function shouldReplaceParentPage(KIV: Kiv): boolean {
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

function convertOldSearchRoute(KIV: Kiv, route: string | undefined): string | undefined {
  const oldPage = OLD_SEARCH_PAGES.find((name) => route?.includes(name));
  if (!route || !oldPage) return route;
  return route.replace(oldPage, usesNewerPage(KIV, "search") ? "search" : oldPage.replace("_", "/"));
}

function getFirstPage(KIV: Kiv): FirstPageRoute {
  const { tab, print, forcePage, forceRoute } = KIV.querystring;
  const defaultPage: FirstPageRoute = KIV.getFirstActivePage();
  if (!empty(tab)) {
    if (tab === "3") return { page: "profile", route: "profile" };
    const page = Object.hasOwn(PAGES_BY_TAB, tab) ? PAGES_BY_TAB[tab] : undefined;
    return page ? { page, route: tab === "2" && print ? `print/${encodePathSegment(print)}` : undefined } : defaultPage;
  }
  if (empty(forcePage)) return defaultPage;
  return {
    page: OLD_SEARCH_PAGES.includes(forcePage) ? "search" : forcePage,
    route: convertOldSearchRoute(KIV, forceRoute),
  };
}

/**
 * Returns the message that the URL names by its translation key. Call this after the first page's translations are
 * loaded.
 */
export function getMessageFromUrl(KIV: Kiv): AlertOptions | null {
  const key = KIV.querystring.forceMsg;
  // Accepts only the app's own texts, because a forged URL could contain any message.
  return key && t(key) !== key ? { type: "warning", msg: t(key) } : null;
}

const createSignInPageOptions = ({ page, route }: FirstPageRoute): FirstPageOptions => ({
  page: "login",
  route: undefined,
  alert: null,
  ...(page !== "login" && { anchorPage: page, anchorRoute: route }),
});

function createFirstPageOptions(KIV: Kiv, first: FirstPageRoute): FirstPageOptions {
  const { page, route } = first;
  if (!KIV.isLoggedIn()) {
    if (page === "downloads") {
      return !isFlagOn(KIV.config.getInstanceConfig("viewOptions")?.isLoginRequired)
        ? { ...first, alert: null }
        : createSignInPageOptions(first);
    }
    if (page === "delay") return { ...first, alert: null };
    if (!["search", "dossier"].includes(page) && route?.includes("sharedDocuments"))
      return createSignInPageOptions(first);
  }
  return { ...first, alert: null, hasMessageInUrl: true };
}

/** Returns the page that the app opens after its start. The page is empty if the app replaces the page around it. */
export function startIndex(KIV: Kiv): FirstPageOptions {
  KIV.getMessageFromParentFrame();
  const globals = getPageGlobals();
  const route = KIV.getCurrentRoute();
  const providerPayment = KIV.localStorage.take("providerPayment");
  // Returns to the payment page if the user has gone back from the payment provider's page. The browser then loads the
  // frame again with the route on which the booking began. If the clinic's page has another URL, the user has opened
  // something else.
  const isSearchRoute = !route || /^(search|availabilities\/query)/.test(route);
  const hasReturnedFromProvider = providerPayment?.route && providerPayment.parentPageUrl === KIV.getParentLocation();
  if (hasReturnedFromProvider && isSearchRoute && window.parent !== window) {
    // Focuses the frame, because the page around it scrolls to a focused frame.
    window.focus();
    return { page: "payment", route: providerPayment.route, alert: null };
  }
  if (!globals.page && route) globals.page = KIV.getPageFromRoute();
  // Opens the sign-in if the URL asks for it. The URL may also contain a user name, which the sign-in page fills in.
  const requestsSignIn = KIV.querystring.doLogin === "true" && !KIV.isLoggedIn();
  if (globals.page) {
    const first = { page: globals.page, route };
    return requestsSignIn && first.page !== "login" ? createSignInPageOptions(first) : { ...first, alert: null };
  }

  if (shouldReplaceParentPage(KIV)) {
    KIV.retryLoad(() => import("./replace-parent-page.ts")).then((code) => code.replaceParentPage(KIV), KIV.log);
    return { page: "", route: undefined, alert: null };
  }
  if (!empty(KIV.querystring.forceMsg)) KIV.permanentLocalStorage.set("forceMsg", KIV.querystring.forceMsg);
  return requestsSignIn ? createSignInPageOptions(getFirstPage(KIV)) : createFirstPageOptions(KIV, getFirstPage(KIV));
}
