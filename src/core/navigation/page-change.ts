import { appRouter, encodeUrl } from "../../framework/index.ts";
import { empty, isMobileApp } from "../../utilities/index.ts";
import { saveLanguageToRestore, takeLanguageToRestore } from "../device/language-to-restore.ts";
import { disconnectAlertInformation } from "../device/offline-dialog.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, showStoredAlert } from "../page/commands.ts";
import { getPageGlobals } from "../start/globals.ts";
import { saveMemoryDraftsForRestart, saveStateBeforeExternalSignIn } from "../storage/drafts.ts";
import { getShownPageView, showErrorPage, showPageNotFound } from "./error-page.ts";
import type { QueryParameters } from "./guard.ts";
import { openUrlInThisWindow, replaceWithUrl } from "./leave-page.ts";
import { isOnRedirectRoute, isSignInStep } from "./navigation.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import { saveReturnRoute } from "./return-route.ts";

export interface PageChangeOptions {
  /** The page to which the user returns after a detour, such as the sign-in. */
  anchor?: { page: string; route?: string | null };
  alert?: AlertOptions | null;
  language?: string | null;
  /** Query parameters that are added to the URL when the app restarts or opens another browser. */
  parameters?: QueryParameters;
  removedParameters?: readonly string[];
  /** Opens the page in the system's browser. */
  external?: boolean;
  clearsQuery?: boolean;
  /** Runs the route's action even if it is the current route. */
  force?: boolean;
  /**
   * Replaces the history entry of the current page, so that the user cannot go back to it. Pages that only redirect are
   * always replaced.
   */
  replace?: boolean;
  /**
   * Runs just before the page opens, when the history already contains the entry of the new page. Changes to the URL
   * therefore do not affect the previous page.
   */
  beforeOpen?: (() => void) | undefined;
}

type PositionalOptions = [
  anchorPage?: string | null,
  anchorRoute?: string | null,
  alert?: AlertOptions | null,
  language?: string | null,
  parameters?: QueryParameters | null,
  removedParameters?: readonly string[] | null,
  external?: boolean,
  clearsQuery?: boolean,
  force?: boolean,
];

export interface PageChangeMembers {
  changePage(page?: string | null, route?: string | null, options?: PageChangeOptions): void;
  /** For the views of single clinics, which use positional parameters. */
  changePage(page?: string | null, route?: string | null, ...options: PositionalOptions): void;
  /** Runs a route's action if the route guard and the router's own guard allow it. */
  executeAction<Parameters extends unknown[]>(
    name: string,
    action: (...parameters: Parameters) => unknown,
    parameters?: Parameters,
    routerGuard?: () => boolean,
  ): void;
  /** True while a page's code is being loaded. */
  isPageOpening: boolean;
  /** The page that `changePage` is loading or has opened last. */
  openedPage?: PageRoute;
  /** Resolves when `openedPage` has opened, or a page that the user has chosen later. */
  pageOpening?: Promise<void>;
  startSubApp(name?: string, options?: unknown, force?: boolean): void;
  showCloseButtonLauncherEmbedded(): void;
}

/** The app reads these parameters only at the start, so another value requires a restart. */
const RESTART_PARAMETERS = ["areaid", "province", "customHomeVary", "sessionid", "lang"];

/** These pages stay in the app even if the clinic has its own sign-in page, because a code can only be entered here. */
const VERIFICATION_CODE_ROUTES = ["login/otp", "login/vcode"];

const SIGN_IN_OR_REGISTRATION_ROUTE_PATTERN =
  /^(login|profile\/(register|ot_registration|complete|expired|update_privacy))/;

/**
 * The route that replaces a finished payment page in the browser's history, because going back to that page would
 * redirect to the result again.
 */
export const FINISHED_PAYMENT_ROUTE = "payment";

function needsRestart(KIV: Kiv, parameters: QueryParameters): boolean {
  const isDifferent = (name: string, current: unknown) =>
    !empty(parameters[name]) && String(parameters[name]) !== String(current ?? "");
  return (
    isDifferent("dbName", KIV.getDbName()) ||
    RESTART_PARAMETERS.some((name) => isDifferent(name, KIV.querystring[name]))
  );
}

function createPageOpener(KIV: Kiv) {
  let latestOpening = 0;
  let wasRedirectRoute = false;

  /** Loads the page's code and opens the route, unless the user has opened another page meanwhile. */
  const open = async (
    { page, route }: PageRoute,
    force: boolean,
    replace?: boolean,
    beforeOpen?: () => void,
  ): Promise<void> => {
    latestOpening += 1;
    const openingNumber = latestOpening;
    const previousRoute = KIV.getCurrentRoute();
    // Checks for a redirect only if no other page is being loaded. Otherwise the page on the screen is still the one
    // that was checked before.
    if (!KIV.isPageOpening) wasRedirectRoute = isOnRedirectRoute(KIV);
    KIV.isPageOpening = true;
    KIV.openedPage = { page, route };
    const savedAlert = KIV.localStorage.get("alert");
    // Keeps the alert of a page that only redirects, because the user has not seen it yet.
    if (!wasRedirectRoute) KIV.execute("KIV:clearAlert");
    // During the start the translations are missing, so the first page shows the alert later.
    if (!KIV.starting) showStoredAlert(KIV);
    KIV.TM.unblockLoading();
    KIV.TM.blockLoading({}, true);

    // Waits for the start, because it decides the language of the page's texts.
    await KIV.starting;
    const loading = KIV.pageLoader(KIV, page);
    let isLoaded = true;
    await loading?.catch((failure) => {
      isLoaded = false;
      KIV.log(failure);
    });
    await new Promise((resolve) => setTimeout(resolve, 1));
    if (openingNumber !== latestOpening) return KIV.pageOpening;
    KIV.isPageOpening = false;
    // Stops, because the user has meanwhile opened another page with a link or the browser's buttons.
    if (appRouter.hasUnhandledUrl() || (previousRoute || "") !== (KIV.getCurrentRoute() || "")) return;

    getPageGlobals().page = page;
    // Going back to these entries would be useless: the empty route of the start, finished steps of the sign-in, and
    // pages that were never shown because they required another step first.
    const wasNeverShown = !previousRoute || KIV.currentApp?.page !== KIV.getPageFromRoute();
    const isSignInDone = KIV.isLoggedIn() && SIGN_IN_OR_REGISTRATION_ROUTE_PATTERN.test(String(previousRoute));
    // Going back to a finished payment would only redirect to this page again.
    const shouldDropPreviousEntry =
      replace || wasRedirectRoute || wasNeverShown || isSignInDone || previousRoute === FINISHED_PAYMENT_ROUTE;
    const replacesEntry = shouldDropPreviousEntry || Boolean(beforeOpen);
    if (beforeOpen) {
      if (!shouldDropPreviousEntry) window.history.pushState(window.history.state, "");
      beforeOpen();
    }
    if (!loading || !isLoaded) {
      // Changes the URL even if the page cannot be shown, so that going back leads to the previous page.
      KIV.navigate(route, { replace: replacesEntry });
      if (loading) showErrorPage(KIV, page, route);
      else showPageNotFound(KIV, page);
      if (savedAlert && savedAlert.type !== "danger") {
        // Saves the alert again, so that it is still there after a retry, which restarts the app.
        KIV.localStorage.set("alert", savedAlert);
        KIV.execute("KIV:alert", { ...savedAlert, ignoreTimeout: true });
      }
    } else if (route === previousRoute) {
      KIV.forceNavigate(route);
    } else {
      if (force) appRouter.resetCurrentFragment();
      KIV.navigate(route, { trigger: true, replace: replacesEntry });
    }
  };

  return (...target: Parameters<typeof open>): void => {
    KIV.pageOpening = open(...target);
    KIV.trigger("page:opening");
  };
}

function normalizeOptions(positionalOptions: [PageChangeOptions?] | PositionalOptions): PageChangeOptions {
  const [first] = positionalOptions;
  if (first && typeof first === "object") return first;
  const [page, route, alert, language, parameters, removedParameters, external, clearsQuery, force] =
    positionalOptions as PositionalOptions;
  return {
    anchor: page ? { page, route } : undefined,
    alert,
    language,
    parameters: parameters ?? {},
    removedParameters: removedParameters ?? [],
    external,
    clearsQuery,
    force,
  };
}

/**
 * Page changes work again after this time. If the app has not restarted by then, the browser has cancelled the restart.
 */
const RESTART_TIMEOUT_MS = 5000;

function createChangePage(KIV: Kiv): PageChangeMembers["changePage"] {
  const openPage = createPageOpener(KIV);
  let hasSessionEnded = false;
  let restartStartedAt = Number.NEGATIVE_INFINITY;
  KIV.vent.on("session:reset", () => {
    hasSessionEnded = true;
  });

  function savePreviousPage({ anchor, alert }: PageChangeOptions) {
    const store = KIV.localStorage;
    // Does not save steps of the sign-in or finished payments, so that the user returns to the page before them.
    const page = KIV.getCurrentPage() ?? "";
    if (
      !hasSessionEnded &&
      !isSignInStep(page, KIV.getCurrentRoute()) &&
      KIV.getCurrentRoute() !== FINISHED_PAYMENT_ROUTE
    ) {
      // If the user has typed a URL, the current route already belongs to the new page. Only the name of the previous
      // page is then saved.
      KIV.setLastPage(page, KIV.getPageFromRoute() === page ? (KIV.getCurrentRoute() ?? "") : "");
      store.set("lastPageUrl", window.location.href);
    }
    if (anchor) saveReturnRoute(KIV, anchor);
    if (alert) store.set("alert", alert);
  }

  return (page, route, ...givenOptions: [PageChangeOptions?] | PositionalOptions) => {
    const options = normalizeOptions(givenOptions);
    const { removedParameters = [], external = false, clearsQuery = false, beforeOpen } = options;
    const force = options.force || Boolean(beforeOpen);
    // Keeps the language after an expired session, so that the user understands the alert.
    const canRestoreLanguage = KIV.isLoggedIn()
      ? !options.language
      : hasSessionEnded && !KIV.permanentLocalStorage.has("isSessionExpired");
    const restoredLanguage = canRestoreLanguage ? takeLanguageToRestore(KIV) : undefined;
    const language = restoredLanguage ?? options.language;
    const replace = options.replace || Boolean(restoredLanguage);
    // Shows a dialog instead of the new page if the phone app is offline. After a sign-out the page must change even
    // then, because the next user must not see it.
    if (KIV.config.isMobileApp() && !KIV.state.networkReachability && !hasSessionEnded) {
      disconnectAlertInformation(KIV);
      return;
    }
    KIV.removeBeforeLeavingHandler();
    savePreviousPage(options);
    hasSessionEnded = false;
    const target = formatPageRoute(KIV, page, route);
    const parameters: QueryParameters = { ...options.parameters, ...(language && { lang: language }) };
    if (parameters.lang) KIV.SessionStorage.removeItem("templates");

    const externalSignInUrl = KIV.config.getInstanceConfig("kivLoginLandingPage");
    const isCodePage = KIV.isLoggedIn() && VERIFICATION_CODE_ROUTES.includes(target.route);
    if (target.page === "login" && !empty(externalSignInUrl) && !isCodePage) {
      KIV.TM.blockLoading();
      saveStateBeforeExternalSignIn(KIV);
      openUrlInThisWindow(String(externalSignInUrl));
    } else if (external) {
      KIV.bridge.openInSystem(encodeUrl(KIV.getKivPageUrl(target, parameters, removedParameters, true)));
      // Removes the loading mask, because the user finds this page again when returning from the other browser.
      KIV.TM.unblockLoading();
    } else if (needsRestart(KIV, parameters)) {
      restartStartedAt = Date.now();
      KIV.TM.blockLoading();
      // Replaces the history entry after the sign-in, so that going back does not lead to the sign-in page.
      const leaveApp = replace || KIV.getCurrentPage() === "login" ? replaceWithUrl : openUrlInThisWindow;
      if (language && !restoredLanguage) saveLanguageToRestore(KIV);
      setTimeout(() => {
        saveMemoryDraftsForRestart(KIV);
        leaveApp(KIV.getKivPageUrl(target, parameters, removedParameters, false, clearsQuery));
      }, 1);
    } else if (Date.now() - restartStartedAt < RESTART_TIMEOUT_MS) {
      // Opens nothing while the app restarts. The page would show alerts that are meant for the time after the restart.
    } else if (force || target.page !== KIV.getCurrentPage() || target.route !== KIV.getCurrentRoute()) {
      openPage(target, force, replace, beforeOpen);
    } else if (!getShownPageView(KIV) || getShownPageView(KIV)?.placeholderKind === "failed") {
      // Opens the page again, because the route is right but no content is shown.
      openPage(target, true);
    }
  };
}

function trackPage(KIV: Kiv, page: string): void {
  if (isMobileApp(true) && getPageGlobals().customerConfig?.googleAnalytics) KIV.bridge.analytics?.trackView(page);
}

function createSubAppMembers(KIV: Kiv) {
  return {
    executeAction(name, action, parameters, routerGuard) {
      const app = KIV.getSubApp(name);
      if (!app) throw new Error(`No page is called "${name}"`);
      // Updates the page's name here too, because the browser's Back button changes the route without `changePage`.
      getPageGlobals().page = app.page;
      appRouter.runWithRedirects(() => {
        if (!KIV.routeGuard(app.page) || (routerGuard && !routerGuard())) return;
        // Removes the loading mask, because the Back button may have left a page that was still loading. Otherwise the
        // mask would stay, and errors of the new page would not be shown.
        KIV.TM.unblockLoading();
        KIV.isPageOpening = false;
        KIV.trigger("route:action");
        KIV.startSubApp(name);
        action(...(parameters ?? ([] as never)));
      });
    },
    startSubApp(name, options, force = false) {
      const [previousApp, nextApp] = [KIV.currentApp, name ? KIV.getSubApp(name) : undefined];
      if (nextApp === previousApp && !force) return;
      if (previousApp) {
        log(KIV, `stopping ${previousApp.name}`);
        previousApp.onStop?.();
        KIV.trigger("subapp:stop", previousApp.page);
      }
      KIV.currentApp = nextApp;
      if (!nextApp) return;
      log(KIV, `starting ${nextApp.name}`);
      nextApp.onStart?.(options);
      KIV.trigger("subapp:start", nextApp.page);
      trackPage(KIV, nextApp.page);
    },
  } satisfies Partial<PageChangeMembers>;
}

export function createPageChangeMembers(KIV: Kiv): PageChangeMembers {
  return {
    changePage: createChangePage(KIV),
    isPageOpening: false,
    ...createSubAppMembers(KIV),
    showCloseButtonLauncherEmbedded() {
      if (!KIV.config.isOldLauncher(KIV)) return;
      import("./launcher-close.ts").then(({ showLauncherCloseButton }) => showLauncherCloseButton(KIV), KIV.log);
    },
  };
}
