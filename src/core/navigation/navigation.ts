import { appRouter, encodeUrl } from "../../framework/index.ts";
import { encodePathSegment, isMobileApp } from "../../utilities/index.ts";
import { parseUrl } from "../../utilities/parse-url.ts";
import { isAppScheme } from "../../utilities/url-checks.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { Id } from "../platform-data.ts";
import { getPageGlobals } from "../start/globals.ts";
import { saveMemoryDraftsForRestart } from "../storage/drafts.ts";
import { getShownPageView } from "./error-page.ts";
import { openUrlInThisWindow, reloadPage } from "./leave-page.ts";
import { getPublicURL } from "./public-url.ts";
import { deleteReturnRoute, getReturnRoute, takeReturnRoute } from "./return-route.ts";

export interface NavigationMembers {
  getCurrentPage(): string | undefined;
  getCurrentRoute(): string | undefined;
  getPageFromRoute(): string;
  /**
   * Changes the route. `replace` overwrites the current history entry. This also happens without `replace` if the
   * current route only redirects.
   */
  navigate(route: string, options?: { trigger?: boolean; replace?: boolean }, keepScroll?: boolean): void;
  /** Opens the route again even if it is the current one. */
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

/**
 * Removes double slashes, because empty parts of a route leave them behind. Keeps the "://" of a URL inside a route.
 */
const collapseSlashes = (route: string) => route.replace(/([^:]\/)\/+/g, "$1");

const getHashRoute = () => window.location.hash.slice(1) || undefined;

/**
 * Changes the route in the URL. If the router has not started yet, for example after an automatic sign-in, it later
 * starts with this route.
 */
function changeHash(route: string, options: { trigger?: boolean; replace?: boolean }): void {
  const url = collapseSlashes(route);
  if (appRouter.isStarted()) appRouter.navigate(url, options);
  else window.history.replaceState(window.history.state, "", `#${encodeUrl(url)}`);
}

/** Goes back in the browser's history, or to the menu's first page if a link has opened this page in a new window. */
export function goBack(KIV: Kiv): void {
  if (window.history.length > 1) {
    window.history.back();
    return;
  }
  const { page, route } = KIV.getFirstActivePage();
  KIV.changePage(page, route);
}

/**
 * Whether the URL already belongs to another page. The shown page must then not save its state in the URL any more,
 * because that would undo the user's navigation.
 */
function hasNavigatedElsewhere(KIV: Kiv, route: string): boolean {
  const requestedPage = KIV.getPageFromRoute();
  const isLoading =
    Boolean(requestedPage && KIV.currentApp) && ![KIV.currentApp?.page, route.split("/")[0]].includes(requestedPage);
  return appRouter.hasUnhandledUrl() || isLoading;
}

/**
 * Whether the current route only redirects, or its page was never shown. Such a route gets no history entry, because
 * going back to it would redirect again.
 */
export const isOnRedirectRoute = (KIV: Kiv): boolean =>
  appRouter.isRedirecting() || (!KIV.isPageOpening && getShownPageView(KIV)?.placeholderKind === "loading");

function createRouteMembers(KIV: Kiv) {
  return {
    getCurrentPage: () => getPageGlobals().page,
    getCurrentRoute: () => (appRouter.isStarted() ? appRouter.getCurrentFragment() : getHashRoute()),
    getPageFromRoute: () => KIV.getCurrentRoute()?.split("/")[0] ?? "",
    navigate(route, options = {}, keepScroll = false) {
      if (options.replace && !options.trigger && hasNavigatedElsewhere(KIV, route)) return;
      if (!keepScroll) KIV.TM.scrollTo(0, 0);
      if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-updateRoute", route });
      const { state } = window.history;
      changeHash(route, { ...options, replace: options.replace ?? isOnRedirectRoute(KIV) });
      // Keeps the state of the history entry when a page only saves something in its URL.
      if (options.replace && !options.trigger && keepScroll) window.history.replaceState(state, "");
    },
    forceNavigate(route, keepScroll = false) {
      if (!keepScroll) window.scrollTo(0, 0);
      appRouter.resetCurrentFragment();
      changeHash(route, { trigger: true });
    },
    navigateBack() {
      window.KIV_regionDirectionReverse = true;
      goBack(KIV);
    },
  } satisfies Partial<NavigationMembers>;
}

/**
 * Whether the route is a step of the sign-in. Such a route is never saved as the return route, otherwise the user would
 * return to the sign-in after signing in.
 */
export const isSignInStep = (page: string, route = ""): boolean =>
  page === "login" || /^profile\/(expired|update)/.test(route);

function createReturnRouteMembers(KIV: Kiv) {
  const getStoredText = (key: "lastPage" | "lastPageRoute") => String(KIV.localStorage.get(key) || "");
  KIV.on("subapp:start", (page) => {
    // Deletes the return route and the chosen slot when a signed-in user has opened an unrelated page. Otherwise the
    // user would later be sent to the old page after saving a form.
    const returnPage = getReturnRoute(KIV).page;
    if (!returnPage || !KIV.isLoggedIn() || ["login", "profile", returnPage].includes(page)) return;
    deleteReturnRoute(KIV);
    KIV.localStorage.unset("last_availability_selected");
  });
  return {
    getLastPage: () => getStoredText("lastPage"),
    getLastPageRoute: () => getStoredText("lastPageRoute"),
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
      const { page, route } = takeReturnRoute(KIV);
      if (!page) return KIV.goToLastPage(alert, fallbackPage, language);
      // Opens the search instead, because back-office users have no health record.
      if (page === "dossier" && KIV.isAdminLoggedIn()) {
        return KIV.changePage("search", null, { alert, language });
      }
      // Replaces the detour's history entry, because going back to it would ask for the same step again.
      KIV.changePage(page, route, { alert, language, replace: true });
    },
    goToLocationDetails(areaid, fromPage) {
      KIV.changePage("find_location", `area/${encodePathSegment(areaid)}${fromPage ? `/fromPage/${fromPage}` : ""}`);
    },
  } satisfies Partial<NavigationMembers>;
}

function updateBeforeUnloadListener(
  change: (name: "beforeunload", handler: (event: BeforeUnloadEvent) => void) => void,
) {
  if (!isMobileApp() && typeof window.beforeLeavingHandler === "function") {
    change("beforeunload", window.beforeLeavingHandler);
  }
}

export function createNavigationMembers(KIV: Kiv): NavigationMembers {
  return {
    ...createRouteMembers(KIV),
    ...createReturnRouteMembers(KIV),
    isSearchPage: (page) => page?.includes("search") ?? false,
    createPageUrlInIframe(page, route) {
      const url = parseUrl(KIV.getParentLocation());
      if (!page || !url) return "";
      url.searchParams.set("forcePage", page);
      url.searchParams.set("forceRoute", route ?? "");
      return url.href;
    },
    forceSearchEntitiesVisibility: (entity, value) => void KIV.localStorage.set(`${entity}ForcedVisibility`, value),
    restoreSearchEntitiesVisibility: (entity) => void KIV.localStorage.unset(`${entity}ForcedVisibility`),
    isSearchEntitiesVisible(entity) {
      const isEnabled = KIV.config.isSearchWidgetEnabled(entity);
      const key = `${entity}ForcedVisibility` as const;
      return isEnabled && KIV.localStorage.has(key) ? Boolean(KIV.localStorage.get(key)) : isEnabled;
    },
    addBeforeLeavingHandler: () => updateBeforeUnloadListener(window.addEventListener.bind(window)),
    removeBeforeLeavingHandler: () => updateBeforeUnloadListener(window.removeEventListener.bind(window)),
    fromMobileApp: () => KIV.querystring.mobileapp,
    fromBackOffice: () => KIV.querystring.fromApp,
    isKioskKiv: () => KIV.querystring.kiosk ?? false,
    backToApp() {
      const scheme = getPublicURL(KIV);
      if (isAppScheme(scheme)) openUrlInThisWindow(`${scheme}://`);
    },
    refreshKIV() {
      saveMemoryDraftsForRestart(KIV);
      // Reloads only the frame, because the parent page would open the app's first route again.
      setTimeout(reloadPage, 1);
    },
    log: (message) => log(KIV, message),
  };
}
