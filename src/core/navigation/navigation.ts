import { encodeAddress, history } from "../../screen/index.ts";
import { isAppScheme } from "../../utilities/app-scheme.ts";
import { isMobileApp, pathSegment } from "../../utilities/index.ts";
import { parseAddress } from "../../utilities/web-address.ts";
import type { Id } from "../envelope.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { handDraftsOver } from "../memory/drafts.ts";
import type { AlertOptions } from "../page/commands.ts";
import { pageGlobals } from "../start/globals.ts";
import { leaveTo, reloadPage } from "./leave-page.ts";
import { shownPage } from "./page-problem.ts";
import { getPublicURL } from "./public-url.ts";
import { forgetWayBack, takeWayBack, wayBack } from "./way-back.ts";

export interface NavigationMembers {
  getCurrentPage(): string | undefined;
  getCurrentRoute(): string | undefined;
  getPageFromRoute(): string;
  /** An address that only leads on is replaced by itself; `replace` says so of one that has been seen. */
  navigate(route: string, options?: { trigger?: boolean; replace?: boolean }, keepScroll?: boolean): void;
  /** Runs the route's action also when the route is the current one. */
  forceNavigate(route: string, keepScroll?: boolean): void;
  navigateBack(): void;
  getLastPage(): string;
  getLastPageRoute(): string;
  setLastPage(page: string, route: string): void;
  goToLastPage(alert?: AlertOptions | null, fallbackPage?: string, language?: string): void;
  goToAnchorPage(alert?: AlertOptions | null, fallbackPage?: string, language?: string): void;
  goToLocationDetails(areaid: Id, fromPage?: string): void;
  isSearchPage(page: string | undefined): boolean;
  createPageUrlInIframe(page?: string, route?: string): string;
  forceSearchEntitiesVisibility(entity: string, value: unknown): void;
  restoreSearchEntitiesVisibility(entity: string): void;
  isSearchEntitiesVisible(entity: string): boolean;
  addBeforeLeavingHandler(): void;
  removeBeforeLeavingHandler(): void;
  fromMobileApp(): string | undefined;
  fromBackOffice(): string | undefined;
  isKioskKiv(): string | false;
  backToApp(): void;
  refreshKIV(): void;
  log(message: unknown): void;
}

/** Routes are put together from parts that may be empty; an address inside a route keeps its "://". */
const collapseSlashes = (route: string) => route.replace(/([^:]\/)\/+/g, "$1");

const hashRoute = () => window.location.hash.slice(1) || undefined;

/** A sign-in may lead on before the routing has begun, which then starts from the address. */
function go(route: string, options: { trigger?: boolean; replace?: boolean }): void {
  const address = collapseSlashes(route);
  if (history.isStarted()) history.navigate(address, options);
  else window.history.replaceState(window.history.state, "", `#${encodeAddress(address)}`);
}

/** A page that a link has opened may be the first of the browser's history: then the way back is the menu's first page. */
export function goBack(KIV: Kiv): void {
  if (window.history.length > 1) {
    window.history.back();
    return;
  }
  const { page, route } = KIV.getFirstActivePage();
  KIV.changePage(page, route);
}

/**
 * Whether the address no longer belongs to the page on the screen. That page may go on noting in its address what was
 * chosen on it, and would undo the link that the person has followed.
 */
function hasLeftFor(KIV: Kiv, route: string): boolean {
  const asked = KIV.getPageFromRoute();
  const isLoading = Boolean(asked && KIV.currentApp) && ![KIV.currentApp?.page, route.split("/")[0]].includes(asked);
  return history.isBehind() || isLoading;
}

/**
 * Whether the address has nothing to show of its own: it leads on at once, or its page was still awaited. Going back to
 * it would only lead on again, so that it leaves no entry in the history.
 */
export const onlyLeadsOn = (KIV: Kiv): boolean =>
  history.isLeadingOn() || (!KIV.isPageOpening && shownPage(KIV)?.standsFor === "a page to come");

function routeMembers(KIV: Kiv) {
  return {
    getCurrentPage: () => pageGlobals().page,
    getCurrentRoute: () => (history.isStarted() ? history.fragment() : hashRoute()),
    getPageFromRoute: () => KIV.getCurrentRoute()?.split("/")[0] ?? "",
    navigate(route, options = {}, keepScroll = false) {
      if (options.replace && !options.trigger && hasLeftFor(KIV, route)) return;
      if (!keepScroll) KIV.TM.scrollTo(0, 0);
      if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-updateRoute", route });
      const { state } = window.history;
      go(route, { ...options, replace: options.replace ?? onlyLeadsOn(KIV) });
      // A page that only notes something in its address stays where it is, with what was noted of that place.
      if (options.replace && !options.trigger && keepScroll) window.history.replaceState(state, "");
    },
    forceNavigate(route, keepScroll = false) {
      if (!keepScroll) window.scrollTo(0, 0);
      history.forget();
      go(route, { trigger: true });
    },
    navigateBack() {
      window.KIV_regionDirectionReverse = true;
      goBack(KIV);
    },
  } satisfies Partial<NavigationMembers>;
}

/** What every sign-in may ask for anew is no place to return to, but the page before it is. */
export const isSignInStep = (page: string, route = ""): boolean =>
  page === "login" || /^profile\/(expired|update)/.test(route);

function returnMembers(KIV: Kiv) {
  const stored = (key: "lastPage" | "lastPageRoute") => String(KIV.localStorage.get(key) || "");
  KIV.on("subapp:start", (page) => {
    // Whoever has gone elsewhere from a detour is not led back by the next thing that they save.
    const anchor = wayBack(KIV).page;
    if (!anchor || !KIV.isLoggedIn() || ["login", "profile", anchor].includes(page)) return;
    forgetWayBack(KIV);
    KIV.localStorage.unset("last_availability_selected");
  });
  return {
    getLastPage: () => stored("lastPage"),
    getLastPageRoute: () => stored("lastPageRoute"),
    setLastPage(page, route) {
      KIV.localStorage.set({ lastPage: page, lastPageRoute: route });
    },
    goToLastPage(alert = null, fallbackPage = "login", language = undefined) {
      const [page, route] = [KIV.getLastPage(), KIV.getLastPageRoute()];
      const wouldStay = page === KIV.getCurrentPage() && route === (KIV.getCurrentRoute() ?? "");
      if (!page || wouldStay) KIV.changePage(fallbackPage, null, { alert, language });
      else KIV.changePage(page, route, { alert, language });
    },
    goToAnchorPage(alert = null, fallbackPage = "login", language = undefined) {
      const { page, route } = takeWayBack(KIV);
      if (!page) return KIV.goToLastPage(alert, fallbackPage, language);
      // The health record belongs to patients; a back-office user has nothing to see there.
      if (page === "dossier" && KIV.isAdminLoggedIn()) {
        return KIV.changePage("search", null, { alert, language });
      }
      // The detour is over: going back to it would ask once more for what is done.
      KIV.changePage(page, route, { alert, language, replace: true });
    },
    goToLocationDetails(areaid, fromPage) {
      KIV.changePage("find_location", `area/${pathSegment(areaid)}${fromPage ? `/fromPage/${fromPage}` : ""}`);
    },
  } satisfies Partial<NavigationMembers>;
}

function leavingHandler(change: (name: "beforeunload", handler: (event: BeforeUnloadEvent) => void) => void) {
  if (!isMobileApp() && typeof window.beforeLeavingHandler === "function") {
    change("beforeunload", window.beforeLeavingHandler);
  }
}

export function navigationMembers(KIV: Kiv): NavigationMembers {
  return {
    ...routeMembers(KIV),
    ...returnMembers(KIV),
    isSearchPage: (page) => page?.includes("search") ?? false,
    createPageUrlInIframe(page, route) {
      const address = parseAddress(KIV.getParentLocation());
      if (!page || !address) return "";
      address.searchParams.set("forcePage", page);
      address.searchParams.set("forceRoute", route ?? "");
      return address.href;
    },
    forceSearchEntitiesVisibility: (entity, value) => void KIV.localStorage.set(`${entity}ForcedVisibility`, value),
    restoreSearchEntitiesVisibility: (entity) => void KIV.localStorage.unset(`${entity}ForcedVisibility`),
    isSearchEntitiesVisible(entity) {
      const isEnabled = KIV.config.isSearchWidgetEnabled(entity);
      const key = `${entity}ForcedVisibility` as const;
      return isEnabled && KIV.localStorage.has(key) ? Boolean(KIV.localStorage.get(key)) : isEnabled;
    },
    addBeforeLeavingHandler: () => leavingHandler(window.addEventListener.bind(window)),
    removeBeforeLeavingHandler: () => leavingHandler(window.removeEventListener.bind(window)),
    fromMobileApp: () => KIV.querystring.mobileapp,
    fromBackOffice: () => KIV.querystring.fromApp,
    isKioskKiv: () => KIV.querystring.kiosk ?? false,
    backToApp() {
      const scheme = getPublicURL(KIV);
      if (isAppScheme(scheme)) leaveTo(`${scheme}://`);
    },
    refreshKIV() {
      handDraftsOver(KIV);
      // In a frame too: the page around it knows only the address with which the app began.
      setTimeout(reloadPage, 1);
    },
    log: (message) => log(KIV, message),
  };
}
