/*
 * Takes the app from the parsed page query to settings, a settled session and, where one is due, a
 * login. init puts the configuration, the stores and the restored user on KIV, then hands over to
 * startNewKiv. That obtains the settings from the page or by a request, and only afterwards
 * compares the session they name with the restored one. A start that must not go on is not
 * rejected: it waits on a promise that stays pending, so nothing behind it runs. The session data
 * passes through KIV.config only until settleSession has used it.
 */
import type { UserFields } from "../records/user.ts";
import { injectHtml } from "../screen/inject-html.ts";
import { empty, getDeviceLanguage, makeRandomID } from "../utilities/index.ts";
import { neverSettles } from "../utilities/pending.ts";
import { AnalyticsSender, analyticsEvents } from "./analytics.ts";
import type { HandledException } from "./answer-check.ts";
import { ConfigModel } from "./config.ts";
import { constants } from "./constants.ts";
import type { ResponseEnvelope } from "./envelope.ts";
import { watchFrameHeight } from "./frame-height.ts";
import { pageGlobals } from "./globals.ts";
import type { Kiv } from "./kiv.ts";
import type { LoginData } from "./login.ts";
import type { PortalInstance } from "./page-loader.ts";
import { startRequestProtection } from "./request-protection.ts";
import { NO_ANSWER, type RequestOptions } from "./requests.ts";
import { responseCache } from "./response-cache.ts";
import { StorageModel } from "./storage.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";
import { loginByToken } from "./token-login.ts";
import { t } from "./translator.ts";

export interface BootOptions {
  /**
   * Already parsed. The start reads oauthSession, sessionid, doLogin, username and lang from it.
   */
  querystring: Record<string, string>;
  environment: string;
}

export interface StartMembers {
  /** Builds configuration and stores, restores the session and starts the instance. */
  init(options: BootOptions): Promise<void>;
  /** Obtains the clinic's settings and settles the session. Stays pending when the app must not start. */
  startNewKiv(data?: Record<string, unknown>, options?: RequestOptions, loginData?: LoginData): Promise<ConfigModel>;
  /** Tells the clinic's analytics on which site the app is shown. */
  sendKIVLocation(): void;
}

/**
 * The parts of the settings that the start reads itself. They are cast to these types, not checked
 * at run time.
 */
interface StartAnswer {
  sessionid?: string;
  logged_user?: Partial<UserFields> | null;
  css?: Record<string, { href: string; media?: string }>;
}

/**
 * In milliseconds. The whole start waits this long if the embedding page stays silent, because
 * init awaits the answer.
 */
const PARENT_ANSWER_TIME = 500;

export function startMembers(KIV: Kiv): StartMembers {
  async function init(options: BootOptions): Promise<void> {
    const { querystring } = options;
    KIV.querystring = querystring;
    KIV.environment = options.environment;
    KIV.config = new ConfigModel(KIV, querystring);
    KIV.constants = constants;
    // Only a first value: navigator.onLine can be true without a working internet connection.
    KIV.state.networkReachability = navigator.onLine;
    // A session handed over in the query is not used yet. It is noted here for runPendingLogin,
    // which needs the settings first.
    if (!empty(querystring.oauthSession)) {
      Object.assign(KIV.queryStringSchemaUrl, {
        doLoginForSchemaUrl: true,
        sessionid: querystring.oauthSession,
        automatic_login: true,
        hidden_login: false,
      });
    }

    const responseCacheKey = responseCache.getLocalStorageKey();
    KIV.permanentLocalStorage = new StorageModel({
      id: KIV.generateApplicationPermanentId(),
      type: constants.LOCAL_STORAGE,
      responseCacheKey,
    });
    // The permanent store must be fetched before the session id is read from it below. Running
    // both at once costs the longer wait, not the sum.
    const [, selectedInstance] = await Promise.all([KIV.permanentLocalStorage.fetch(), storedInstance()]);

    KIV.state.loggedUser = KIV.request("user:entity:new");
    // The query outranks the permanent store, which outranks the saved login data. An empty string
    // falls through to the next source.
    const sessionid =
      querystring.sessionid || KIV.permanentLocalStorage.get("sessionid") || KIV.getLoginData()?.sessionid;
    if (!empty(sessionid)) KIV.state.loggedUser.set({ sessionid: String(sessionid) });
    KIV.localStorage = new StorageModel({
      id: KIV.generateApplicationId(),
      type: constants.SESSION_STORAGE,
      responseCacheKey,
    });

    // While the page moves to another centre, the pending promise keeps the rest of init,
    // including the request for the settings, from running.
    if (movesToChosenInstance(selectedInstance)) return neverSettles();
    const loginData = await KIV.getLoginDataWithPassword();
    await KIV.localStorage.fetch();
    if (!KIV.localStorage.has("GoogleMapAPISessionToken")) {
      KIV.localStorage.set("GoogleMapAPISessionToken", makeRandomID(15));
    }
    if (querystring.doLogin === "true") openSignInWith(querystring.username);

    await startNewKiv(undefined, undefined, loginData);
    // Not reached when startNewKiv stays pending.
    watchFrameHeight(KIV);
  }

  /** A centre chosen on an earlier visit. It is written to the app's own storage, which a frame may not be given. */
  async function storedInstance(): Promise<string | null | undefined> {
    let own: string | null = null;
    try {
      own = window.localStorage.getItem("selectedInstance");
    } catch {
      // A browser may refuse its storage to a frame.
    }
    // Outside a frame there is no embedding page to ask, so the own value is returned even if it
    // is null.
    if (own || !KIV.config.isInIFrame()) return own;
    // An embedding page that keeps no storage for the app never answers.
    const noAnswer = new Promise<null>((resolve) => setTimeout(resolve, PARENT_ANSWER_TIME, null));
    // The first to settle counts, and a later answer is dropped. A null from the timer means that
    // the app stays at its centre.
    return Promise.race([StorageAdaptor.getItem("selectedInstance"), noAnswer]);
  }

  // True means that the page has been sent elsewhere and the caller must stop. With
  // {"instance":"b"} stored, the app stays if getDbName() is "b" and moves if "b" is among
  // portalInstances.
  function movesToChosenInstance(stored: string | null | undefined): boolean {
    if (!stored) return false;
    const chosen = parsed(stored);
    if (chosen?.instance === KIV.getDbName()) return false;
    if (chosen && KIV.portalInstances.some(({ instance }) => instance === chosen.instance)) {
      KIV.goToSelectedInstance(chosen);
      return true;
    }
    window.localStorage.removeItem("selectedInstance");
    return false;
  }

  /** A page query may name who wants to sign in, never the password. */
  function openSignInWith(username: string | undefined): void {
    // Whether somebody is signed in is checked when the event fires, not now, so a session settled
    // in between prevents the login page.
    KIV.once("start", () => {
      if (KIV.isLoggedIn()) return;
      if (username) KIV.localStorage.set("fromRegister", username);
      KIV.changePage("login");
    });
  }

  // data and options matter only if the settings have to be requested. The session can be settled
  // only after the settings have come, and a pending login depends on whether a session goes on.
  async function startNewKiv(
    data: Record<string, unknown> = {},
    options: RequestOptions = {},
    loginData?: LoginData,
  ): Promise<ConfigModel> {
    // A flag left from an earlier start would make requestConfiguration accept a failed answer as
    // settings.
    KIV.isMaintenanceMode = false;
    await obtainConfiguration(data, options);
    if (!(await startRequestProtection(KIV))) return neverSettles();
    AnalyticsSender.start(KIV);
    settleSession();
    if (!(await runPendingLogin(loginData))) return neverSettles();
    return KIV.config;
  }

  // The test flag outranks the settings in the page, and those outrank a request. The phone app
  // ignores settings in the page. A page answer with any other failure also leads to a request.
  async function obtainConfiguration(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    const globals = pageGlobals();
    const fromPage = KIV.Utilities.isMobileApp() ? undefined : globals.bootstrapData;
    if (globals.e2e === true) {
      KIV.config.set({ dbName: globals.dbNameTestE2E, hostname: globals.hostnameTestE2E });
      await requestConfiguration(data, options);
    } else if (fromPage?.result === "OK") {
      KIV.config.set(fromPage.return ?? {});
    } else if (fromPage?.exception === "VELQUIN_SERVICE_NOT_ALLOWED") {
      // The settings that come with the refusal are still used, because the start goes on to the
      // maintenance page.
      KIV.config.set(fromPage.return ?? {});
      window.location.hash = "maintenance";
      KIV.isMaintenanceMode = true;
    } else {
      await requestFromDevice(data, options);
    }
  }

  // Serves web pages without usable settings as well as the phone app.
  async function requestFromDevice(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    const { config, querystring, Utilities } = KIV;
    if (Utilities.isMobileApp() && !KIV.isLoggedIn() && empty(querystring.lang)) {
      const { deviceLang } = getDeviceLanguage(KIV);
      if (deviceLang) config.set({ lang: deviceLang });
    }
    // Asked before the request, so that the settings are not requested on a rooted device.
    if (Utilities.isMobileApp(true) && (await KIV.bridge.security.isRooted())) return neverSettles();
    await requestConfiguration({ ...startData(), ...data }, options);
    // The markup is read from the settings, so the request has to be finished.
    if (!Utilities.isMobileApp()) addOwnMarkup();
  }

  // Names that the configuration lacks are left out. With isMobile() false and only areaid 12 set,
  // a browser sends { isMobile: 0, areaid: 12 }.
  function startData(): Record<string, unknown> {
    const data: Record<string, unknown> = { isMobile: KIV.config.isMobile() ? 1 : 0 };
    for (const name of ["member_name", "member_code", "css", "areaid"]) {
      if (KIV.config.has(name)) data[name] = KIV.config.get(name);
    }
    if (KIV.Utilities.isMobileApp()) {
      Object.assign(data, KIV.MAM.getDeviceDatas(["model", "platform", "uuid", "version", "token"]));
    }
    return data;
  }

  async function requestConfiguration(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    // data wins over options.ajax.data for the same name. The caller's objects are copied, not
    // changed.
    const ajax = { ...options.ajax, data: { ...options.ajax?.data, ...data } };
    // A rejection is turned into the answer it carries, so that both kinds of failure pass the
    // same checks below.
    const answer = await KIV.config
      .fetch(KIV, { ...options, ajax, preventThrowException: true })
      .catch((handled: HandledException) => handled.answer);
    if (answer?.result === "OK") return;
    // startNewKiv has cleared this flag, so it is true here only if it was set while the start was
    // under way.
    if (KIV.isMaintenanceMode) {
      KIV.config.set((answer?.return as Record<string, unknown> | undefined) ?? {});
      return;
    }
    reportFailedStart(answer);
    return neverSettles();
  }

  /** Without the clinic's settings nothing can be shown; a restored session outlives the failure. */
  function reportFailedStart(answer: ResponseEnvelope | undefined): void {
    KIV.mainRegion.reset();
    const isReported = answer?.exception === NO_ANSWER || answer?.exception === "VELQUIN_MOBILE_APP_NOT_UPDATED";
    if (isReported) return;
    // An empty msg falls back to a key that startPhrases also has, because the phrase files may
    // not have arrived yet.
    KIV.execute("KIV:alert:danger", { msg: answer?.msg || t("Something Went Wrong"), showReloadPage: true });
  }

  /** What the clinic adds to its web page; it comes from the clinic's settings only. */
  function addOwnMarkup(): void {
    injectHtml(String(KIV.config.getInstanceConfig("kivCustomBody") ?? ""), "body");
    injectHtml(String(KIV.config.getInstanceConfig("kivCustomHeader") ?? ""), "head", true);
    for (const { href, media } of Object.values((KIV.config.get("css") as StartAnswer["css"]) ?? {})) {
      const link = document.createElement("link");
      link.rel = "stylesheet";
      link.href = href;
      if (media) link.media = media;
      document.head.append(link);
    }
  }

  /** The platform's answer decides whether a restored session goes on, ends or is replaced. */
  function settleSession(): void {
    // With session A restored, an answer with A and a user updates that user, one with B replaces
    // the session, and one lacking the id or the user resets it.
    const sessionid = KIV.config.get("sessionid") as string | undefined;
    const user = KIV.config.get("logged_user") as StartAnswer["logged_user"];
    if (empty(sessionid) || empty(user)) {
      if (KIV.isLoggedIn()) KIV.resetSession();
    } else if (sessionid === KIV.getSessionid()) {
      // The id comes last, so that it wins over a sessionid among the user's fields.
      KIV.state.loggedUser.set({ ...user, sessionid });
      KIV.startCountdownKillSession();
    } else {
      KIV.setSession(sessionid, user);
    }
    // Has to follow the branches above, because they change whether somebody is signed in.
    KIV.followSessionLimits(KIV.isLoggedIn() ? user?.session : null);
    // Left in the configuration, these two could be taken for a fresh answer by the next start.
    KIV.config.unset("logged_user");
    KIV.config.unset("sessionid");
  }

  /** False when the start must not go on. */
  async function runPendingLogin(loginData: LoginData | undefined): Promise<boolean> {
    const link = KIV.queryStringSchemaUrl;
    // With a session, or with nothing to sign in with, loginByToken decides. Only this branch can
    // return false.
    if (KIV.isLoggedIn() || (!loginData && !link.doLoginForSchemaUrl)) return loginByToken(KIV);
    if (link.doLoginForSchemaUrl) {
      const { ots_token, sessionid, automatic_login, hidden_login } = link;
      // Cleared before the login, so that another startNewKiv does not repeat it.
      link.doLoginForSchemaUrl = false;
      // The one-time token is preferred, and only one of the two is sent. The login is not
      // awaited.
      KIV.LM.doLogin(ots_token ? { ots_token } : { sessionid }, undefined, undefined, automatic_login, hidden_login);
    } else if (loginData) {
      KIV.LM.doLogin(loginData, undefined, undefined, true, true);
    }
    return true;
  }

  function sendKIVLocation(): void {
    AnalyticsSender.send(analyticsEvents.SHOWN_ON_SITE, { site: KIV.getParentOrigin() });
  }

  return { init, startNewKiv, sendKIVLocation };
}

/**
 * Gives undefined for broken JSON and for values such as 5 or null. The object's shape is not
 * checked, so the caller compares its instance with the known centres.
 */
function parsed(text: string): PortalInstance | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return value && typeof value === "object" ? (value as PortalInstance) : undefined;
  } catch {
    return undefined;
  }
}
