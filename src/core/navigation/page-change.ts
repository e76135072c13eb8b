import { encodeAddress, history } from "../../screen/index.ts";
import { empty, isMobileApp } from "../../utilities/index.ts";
import { disconnectAlertInformation } from "../device/offline-dialog.ts";
import { keepOwnLanguage, takeOwnLanguage } from "../device/own-language.ts";
import { log } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { handDraftsOver, leaveToSignOn } from "../memory/drafts.ts";
import { type AlertOptions, showStoredAlert } from "../page/commands.ts";
import { pageGlobals } from "../start/globals.ts";
import type { QueryParameters } from "./guard.ts";
import { leavePageFor, leaveTo } from "./leave-page.ts";
import { isSignInStep, onlyLeadsOn } from "./navigation.ts";
import { showFailedPage, shownPage, showUnknownPage } from "./page-problem.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import { setWayBack } from "./way-back.ts";

export interface PageChangeOptions {
  /** Where the person comes back to after a detour, such as signing in. */
  anchor?: { page: string; route?: string | null };
  /** Shown on arrival. */
  alert?: AlertOptions | null;
  language?: string | null;
  /** Query of the address, for a reload or another browser. */
  parameters?: QueryParameters;
  /** Query keys that the address loses. */
  leftOut?: readonly string[];
  /** Opens the page in the system's browser. */
  external?: boolean;
  /** The address keeps nothing of the current query. */
  freshQuery?: boolean;
  /** Runs the route's action again when the person is there already. */
  force?: boolean;
  /** The place that is left has done its work, and is none to go back to. One that only led here never is. */
  replace?: boolean;
  /** Runs just before the page opens, in a step of the browser's history of its own: the one before keeps its address. */
  onOpening?: (() => void) | undefined;
}

type PositionalOptions = [
  anchorPage?: string | null,
  anchorRoute?: string | null,
  alert?: AlertOptions | null,
  language?: string | null,
  parameters?: QueryParameters | null,
  leftOut?: readonly string[] | null,
  external?: boolean,
  freshQuery?: boolean,
  force?: boolean,
];

export interface PageChangeMembers {
  changePage(page?: string | null, route?: string | null, options?: PageChangeOptions): void;
  /** For the scripts that clinics and shells add. */
  changePage(page?: string | null, route?: string | null, ...options: PositionalOptions): void;
  /** Runs a route's action when the route guard and the router's own guard allow it. */
  executeAction<Parameters extends unknown[]>(
    name: string,
    action: (...parameters: Parameters) => unknown,
    parameters?: Parameters,
    routerGuard?: () => boolean,
  ): void;
  /** True while a page's code is on its way. */
  isPageOpening: boolean;
  /** That page, or the latest one that was opened. */
  openedPage?: PageRoute;
  /** Settles when that page, or a later one, has taken its place in the address. */
  pageOpening?: Promise<void>;
  startSubApp(name?: string, options?: unknown, force?: boolean): void;
  showCloseButtonLauncherEmbedded(): void;
}

/** What the whole app is built on at its start, so that another value needs a new start. */
const startParameters = ["areaid", "province", "customHomeVary", "sessionid", "lang"];

/** A person who has signed in, but still owes a code, gets nowhere on the clinic's own sign-in page. */
const codeRoutes = ["login/otp", "login/vcode"];

/** Sign-in, registration and what is asked for on their way. */
const STEPS = /^(login|profile\/(register|ot_registration|complete|expired|update_privacy))/;

/** What a payment page leaves in the address when it leads on to its outcome. */
export const FINISHED_PAYMENT = "payment";

function needsRestart(KIV: Kiv, parameters: QueryParameters): boolean {
  const differs = (name: string, current: unknown) =>
    !empty(parameters[name]) && String(parameters[name]) !== String(current ?? "");
  return differs("dbName", KIV.getDbName()) || startParameters.some((name) => differs(name, KIV.querystring[name]));
}

function pageOpener(KIV: Kiv) {
  let latest = 0;
  let isPassedBy = false;

  /** Loads the page's code and opens the route, unless the person has gone elsewhere in the meantime. */
  const open = async (
    { page, route }: PageRoute,
    force: boolean,
    replace?: boolean,
    onOpening?: () => void,
  ): Promise<void> => {
    latest += 1;
    const opening = latest;
    const before = KIV.getCurrentRoute();
    // Whoever changes their mind while a page is on its way still comes from the place that they have seen.
    if (!KIV.isPageOpening) isPassedBy = onlyLeadsOn(KIV);
    KIV.isPageOpening = true;
    KIV.openedPage = { page, route };
    const news = KIV.localStorage.get("alert");
    // On a page that only leads on nobody has read it.
    if (!isPassedBy) KIV.execute("KIV:clearAlert");
    // Before there are texts, the first page has to show it.
    if (!KIV.starting) showStoredAlert(KIV);
    KIV.TM.unblockLoading();
    KIV.TM.blockLoading({}, true);

    // The texts come first: those of a page arrive in the same language.
    await KIV.starting;
    const loading = KIV.pageLoader(KIV, page);
    let isLoaded = true;
    await loading?.catch((failure) => {
      isLoaded = false;
      KIV.log(failure);
    });
    await new Promise((resolve) => setTimeout(resolve, 1));
    if (opening !== latest) return KIV.pageOpening;
    KIV.isPageOpening = false;
    // The browser's own buttons, or a link, have led elsewhere.
    if (history.isBehind() || (before || "") !== (KIV.getCurrentRoute() || "")) return;

    pageGlobals().page = page;
    // The empty address of the start is no place to go back to, nor is what a sign-in asked for, once that is done.
    // The same holds for an address that was never shown, because its page asked for something else first.
    const isUnseen = !before || KIV.currentApp?.page !== KIV.getPageFromRoute();
    const isDone = KIV.isLoggedIn() && STEPS.test(String(before));
    // Going back to a payment that is done would only lead here again.
    const isPassed = replace || isPassedBy || isUnseen || isDone || before === FINISHED_PAYMENT;
    const isReplaced = isPassed || Boolean(onOpening);
    if (onOpening) {
      if (!isPassed) window.history.pushState(window.history.state, "");
      onOpening();
    }
    if (!loading || !isLoaded) {
      // The address names the page all the same, so that going back leads to where the person was.
      KIV.navigate(route, { replace: isReplaced });
      if (loading) showFailedPage(KIV, page, route);
      else showUnknownPage(KIV, page);
      if (news && news.type !== "danger") {
        // It stays true, and whoever tries the page again loads the whole app anew.
        KIV.localStorage.set("alert", news);
        KIV.execute("KIV:alert", { ...news, ignoreTimeout: true });
      }
    } else if (route === before) {
      KIV.forceNavigate(route);
    } else {
      if (force) history.forget();
      KIV.navigate(route, { trigger: true, replace: isReplaced });
    }
  };

  return (...target: Parameters<typeof open>): void => {
    KIV.pageOpening = open(...target);
    KIV.trigger("page:opening");
  };
}

function namedOptions(given: [PageChangeOptions?] | PositionalOptions): PageChangeOptions {
  const [first] = given;
  if (first && typeof first === "object") return first;
  const [page, route, alert, language, parameters, leftOut, external, freshQuery, force] = given as PositionalOptions;
  return {
    anchor: page ? { page, route } : undefined,
    alert,
    language,
    parameters: parameters ?? {},
    leftOut: leftOut ?? [],
    external,
    freshQuery,
    force,
  };
}

/** By then the app has left; otherwise the browser has stayed, and its person must be able to go on. */
const RESTART_MS = 5000;

function changePageMember(KIV: Kiv): PageChangeMembers["changePage"] {
  const openPage = pageOpener(KIV);
  let isOwnerGone = false;
  let restartsSince = Number.NEGATIVE_INFINITY;
  KIV.vent.on("session:reset", () => {
    isOwnerGone = true;
  });

  function rememberWhereFrom({ anchor, alert }: PageChangeOptions) {
    const store = KIV.localStorage;
    // The steps of a sign-in are no place to return to, nor is a payment that is done, but the page before them is.
    const page = KIV.getCurrentPage() ?? "";
    if (!isOwnerGone && !isSignInStep(page, KIV.getCurrentRoute()) && KIV.getCurrentRoute() !== FINISHED_PAYMENT) {
      // A typed address has gone on already, so that the page is known and its route no more.
      KIV.setLastPage(page, KIV.getPageFromRoute() === page ? (KIV.getCurrentRoute() ?? "") : "");
      store.set("lastPageUrl", window.location.href);
    }
    if (anchor) setWayBack(KIV, anchor);
    if (alert) store.set("alert", alert);
  }

  return (page, route, ...given: [PageChangeOptions?] | PositionalOptions) => {
    const options = namedOptions(given);
    const { leftOut = [], external = false, freshQuery = false, onOpening } = options;
    const force = options.force || Boolean(onOpening);
    // Whoever is awaited can still read why the session has ended.
    const isFree = KIV.isLoggedIn() ? !options.language : isOwnerGone && !KIV.permanentLocalStorage.has("isAwaited");
    const ownLanguage = isFree ? takeOwnLanguage(KIV) : undefined;
    const language = ownLanguage ?? options.language;
    const replace = options.replace || Boolean(ownLanguage);
    // What stands on the page may be kept without a connection, but not for whoever comes after a sign-out.
    if (KIV.config.isMobileApp() && !KIV.state.networkReachability && !isOwnerGone) {
      disconnectAlertInformation(KIV);
      return;
    }
    KIV.removeBeforeLeavingHandler();
    rememberWhereFrom(options);
    isOwnerGone = false;
    const target = formatPageRoute(KIV, page, route);
    const parameters: QueryParameters = { ...options.parameters, ...(language && { lang: language }) };
    if (parameters.lang) KIV.SessionStorage.removeItem("templates");

    const signInElsewhere = KIV.config.getInstanceConfig("kivLoginLandingPage");
    const owesCode = KIV.isLoggedIn() && codeRoutes.includes(target.route);
    if (target.page === "login" && !empty(signInElsewhere) && !owesCode) {
      KIV.TM.blockLoading();
      leaveToSignOn(KIV);
      leaveTo(String(signInElsewhere));
    } else if (external) {
      KIV.bridge.openInSystem(encodeAddress(KIV.getKivPageUrl(target, parameters, leftOut, true)));
      // The other browser covers this page, which has to be there when the person comes back.
      KIV.TM.unblockLoading();
    } else if (needsRestart(KIV, parameters)) {
      restartsSince = Date.now();
      KIV.TM.blockLoading();
      // After signing in, the way back must not lead to the sign-in.
      const leave = replace || KIV.getCurrentPage() === "login" ? leavePageFor : leaveTo;
      if (language && !ownLanguage) keepOwnLanguage(KIV);
      setTimeout(() => {
        handDraftsOver(KIV);
        leave(KIV.getKivPageUrl(target, parameters, leftOut, false, freshQuery));
      }, 1);
    } else if (Date.now() - restartsSince < RESTART_MS) {
      // A page that opened on the way out would say what is meant for the next start.
    } else if (force || target.page !== KIV.getCurrentPage() || target.route !== KIV.getCurrentRoute()) {
      openPage(target, force, replace, onOpening);
    } else if (!shownPage(KIV) || shownPage(KIV)?.standsFor === "a page that failed") {
      // The person is there, but has nothing to see.
      openPage(target, true);
    }
  };
}

function trackPage(KIV: Kiv, page: string): void {
  if (isMobileApp(true) && pageGlobals().customerConfig?.googleAnalytics) KIV.bridge.analytics?.trackView(page);
}

function subAppMembers(KIV: Kiv) {
  return {
    executeAction(name, action, parameters, routerGuard) {
      const app = KIV.getSubApp(name);
      if (!app) throw new Error(`No page is called "${name}"`);
      // The browser's own back button changes the route without a page change.
      pageGlobals().page = app.page;
      history.leadOn(() => {
        if (!KIV.routeGuard(app.page) || (routerGuard && !routerGuard())) return;
        // The same button leads away from a page that still waits for an answer, or for its code: its mask would cover this
        // one for good, and this one would not say that it cannot be read.
        KIV.TM.unblockLoading();
        KIV.isPageOpening = false;
        KIV.trigger("route:action");
        KIV.startSubApp(name);
        action(...(parameters ?? ([] as never)));
      });
    },
    startSubApp(name, options, force = false) {
      const [before, next] = [KIV.currentApp, name ? KIV.getSubApp(name) : undefined];
      if (next === before && !force) return;
      if (before) {
        log(KIV, `stopping ${before.name}`);
        before.onStop?.();
        KIV.trigger("subapp:stop", before.page);
      }
      KIV.currentApp = next;
      if (!next) return;
      log(KIV, `starting ${next.name}`);
      next.onStart?.(options);
      KIV.trigger("subapp:start", next.page);
      trackPage(KIV, next.page);
    },
  } satisfies Partial<PageChangeMembers>;
}

export function pageChangeMembers(KIV: Kiv): PageChangeMembers {
  return {
    changePage: changePageMember(KIV),
    isPageOpening: false,
    ...subAppMembers(KIV),
    showCloseButtonLauncherEmbedded() {
      if (!KIV.config.isOldLauncher(KIV)) return;
      import("./launcher-close.ts").then(({ showLauncherClose }) => showLauncherClose(KIV), KIV.log);
    },
  };
}
