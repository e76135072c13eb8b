import { t } from "../../phrases/translator.ts";
import { injectHtml, isReadInPlace } from "../../screen/inject-html.ts";
import { empty, isMobileApp } from "../../utilities/index.ts";
import { neverSettles } from "../../utilities/pending.ts";
import { ConfigModel } from "../config/config.ts";
import { constants } from "../constants.ts";
import { AnalyticsSender, analyticsEvents } from "../device/analytics.ts";
import { deviceProperties } from "../device/device.ts";
import { type ResponseEnvelope, readFields, readSettings } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { takeDraftsBack } from "../memory/drafts.ts";
import { StorageModel } from "../memory/storage.ts";
import { StorageAdaptor } from "../memory/storage-adaptor.ts";
import { readItem, readRecord } from "../memory/web-storage.ts";
import { type Sections, WindowStore } from "../memory/window-store.ts";
import { watchFrameHeight } from "../navigation/frame-height.ts";
import { dropFromAddress } from "../navigation/page-address.ts";
import { explainException, HandledException } from "../requests/answer-check.ts";
import type { RequestOptions } from "../requests/requests.ts";
import { responseCache } from "../requests/response-cache.ts";
import { isWithoutCookies, keptFrameSession } from "../session/frame-session.ts";
import { personOfDevice } from "../session/hand-over.ts";
import { isOfLink, storeOfLink } from "../session/link-session.ts";
import type { LoginData } from "../session/login.ts";
import { isSessionUnproven } from "../session/owed-proof.ts";
import { sentrySetUser } from "./crash-reporter.ts";
import { getDeviceLanguage } from "./device-language.ts";
import { showFailedStart, untilHeard } from "./failed-start.ts";
import { pageGlobals } from "./globals.ts";
import { startRequestProtection } from "./request-protection.ts";

export interface BootOptions {
  querystring: Record<string, string>;
  environment: string;
}

export interface StartMembers {
  /** Settles when the clinic's settings and texts are there; nothing afterwards. */
  starting?: Promise<void>;
  /** While true, the start itself still does what links ask for. */
  takesLinks?: boolean;
  /** Builds configuration and stores, restores the session and starts the instance. */
  init(options: BootOptions): Promise<void>;
  /** Obtains the clinic's settings and settles the session. Stays pending when the app must not start. */
  startNewKiv(data?: Record<string, unknown>, options?: RequestOptions, loginData?: LoginData): Promise<ConfigModel>;
  /** Tells the clinic's analytics on which site the app is shown. */
  sendKIVLocation(): void;
}

interface StartAnswer {
  sessionid?: string;
  logged_user?: Partial<UserFields> | null;
  css?: Record<string, { href: string; media?: string }>;
}

const PARENT_ANSWER_TIME = 500;

const loadLinkLogin = () => import("./link-login.ts");

export function startMembers(KIV: Kiv): StartMembers {
  /** Whether this window has been used before, with the session that it begins with. */
  let goesOn = false;

  async function init(options: BootOptions): Promise<void> {
    const { querystring } = options;
    KIV.querystring = querystring;
    KIV.environment = options.environment;
    KIV.config = new ConfigModel(KIV, querystring);
    KIV.takesLinks = true;
    KIV.starting ??= new Promise((resolve) => {
      KIV.once("start", () => {
        KIV.starting = undefined;
        resolve();
      });
    });
    KIV.constants = constants;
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
    const [, selectedInstance] = await Promise.all([KIV.permanentLocalStorage.fetch(), storedInstance()]);

    KIV.state.loggedUser = KIV.request("user:entity:new");
    KIV.state.loggedUser.on("change", sentrySetUser);
    const sessionid =
      querystring.sessionid || KIV.permanentLocalStorage.get("sessionid") || KIV.getLoginData()?.sessionid;
    if (!empty(sessionid)) KIV.state.loggedUser.set({ sessionid: String(sessionid) });
    const windowRecord = new StorageModel<Sections>({
      id: `KIV.${KIV.getDbName()}`,
      type: constants.SESSION_STORAGE,
      responseCacheKey,
    });
    KIV.localStorage = new WindowStore(await windowRecord.fetch());
    takeDraftsBack(KIV);
    goesOn = KIV.localStorage.owner !== "" && KIV.localStorage.owner === personOfDevice(KIV);
    if (selectedInstance && readRecord(selectedInstance)?.instance !== KIV.getDbName()) {
      const { movesToCentre } = await KIV.retryLoad(() => import("./chosen-centre.ts"));
      if (movesToCentre(KIV, selectedInstance)) return neverSettles();
    }
    const loginData = await KIV.getLoginDataWithPassword();
    // Measuring makes the browser lay the page out anew, so it is left out where no page around the app listens. A phone
    // app may come here again.
    if (window.parent !== window && !isMobileApp()) watchFrameHeight(KIV);
    await startNewKiv(undefined, undefined, loginData);
  }

  /** A centre chosen on an earlier visit. It is written to the app's own storage, which a frame may not be given. */
  async function storedInstance(): Promise<string | null | undefined> {
    const own = readItem("localStorage", "selectedInstance");
    if (own || !KIV.config.isInIFrame() || KIV.portalInstances.length === 0) return own;
    // An embedding page that keeps no storage for the app never answers.
    const noAnswer = new Promise<null>((resolve) => setTimeout(resolve, PARENT_ANSWER_TIME, null));
    return Promise.race([StorageAdaptor.getItem("selectedInstance"), noAnswer]);
  }

  async function startNewKiv(
    data: Record<string, unknown> = {},
    options: RequestOptions = {},
    loginData?: LoginData,
  ): Promise<ConfigModel> {
    KIV.isMaintenanceMode = false;
    await obtainConfiguration(data, options);
    readSettings(KIV.config.get("instance"));
    readSettings(pageGlobals().customerConfig?.instanceConfig);
    if (!(await startRequestProtection(KIV))) return neverSettles();
    AnalyticsSender.start(KIV);
    // Nothing is known of any session then: it goes on afterwards.
    if (KIV.isMaintenanceMode) return KIV.config;
    await resumeSession();
    const isVisitor = !KIV.isLoggedIn();
    const mayBeOther = KIV.querystring.sessionid && KIV.permanentLocalStorage.has("userid");
    if (mayBeOther) (await KIV.retryLoad(loadLinkLogin)).tellWhoComes(KIV);
    settleSession(loginData);
    if (!(await runPendingLogin(loginData))) return neverSettles();
    if (isVisitor && KIV.isLoggedIn()) KIV.request("prescription:settle");
    return KIV.config;
  }

  async function obtainConfiguration(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    // These two say who is signed in: only the platform may, never the page's address.
    KIV.config.unset("sessionid").unset("logged_user");
    const globals = pageGlobals();
    const fromPage = isMobileApp() ? undefined : globals.bootstrapData;
    if (fromPage) readFields(fromPage);
    if (globals.e2e === true) {
      KIV.config.set({ dbName: globals.dbNameTestE2E, hostname: globals.hostnameTestE2E });
      await requestConfiguration(data, options);
    } else if (fromPage?.result === "OK") {
      KIV.config.set(fromPage.return ?? {});
    } else if (fromPage?.exception === "VELQUIN_SERVICE_NOT_ALLOWED") {
      KIV.config.set(fromPage.return ?? {});
      window.location.hash = "maintenance";
      KIV.isMaintenanceMode = true;
    } else {
      await requestFromDevice(data, options);
    }
  }

  async function requestFromDevice(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    const { config, querystring } = KIV;
    if (isMobileApp() && !KIV.isLoggedIn() && empty(querystring.lang)) {
      const { deviceLang } = getDeviceLanguage(KIV);
      if (deviceLang) config.set({ lang: deviceLang });
    }
    if (isMobileApp(true) && (await KIV.bridge.security.isRooted())) {
      showFailedStart(KIV, t("Device Not Secure"), {});
      return neverSettles();
    }
    await requestConfiguration({ ...startData(), ...data }, options);
    if (!isMobileApp()) addOwnMarkup();
  }

  function startData(): Record<string, unknown> {
    const data: Record<string, unknown> = { isMobile: KIV.config.isMobile() ? 1 : 0 };
    for (const name of ["member_name", "member_code", "css", "areaid"]) {
      if (KIV.config.has(name)) data[name] = KIV.config.get(name);
    }
    if (isMobileApp()) {
      Object.assign(data, KIV.MAM.getDeviceDatas(deviceProperties));
    }
    return data;
  }

  async function requestConfiguration(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    const ajax = { ...options.ajax, data: { ...options.ajax?.data, ...data } };
    const request = {
      ...options,
      ajax,
      preventThrowException: true,
      bypassCheckResponse: true,
      handlesNoAnswer: true,
    };
    const answer = await untilHeard(KIV, () => {
      KIV.state.networkReachability = navigator.onLine;
      return KIV.config.fetch(KIV, request).then(checkFailureBody, handledAnswer);
    });
    if (answer.result === "OK") return;
    if (KIV.isMaintenanceMode) {
      KIV.config.set((answer.return as Record<string, unknown> | undefined) ?? {});
      return;
    }
    // Without the clinic's settings nothing can be shown. Whoever comes back from the store without a newer app, whose
    // dialog has gone by then, can still try again.
    if (answer.exception === "VELQUIN_MOBILE_APP_NOT_UPDATED") showFailedStart(KIV, answer.msg);
    else showFailedStart(KIV, explainException(KIV, answer) || undefined);
    return neverSettles();
  }

  /** The request layer leaves the body of a failed exchange to the caller, who would not learn its message otherwise. */
  function checkFailureBody(answer: ResponseEnvelope): ResponseEnvelope {
    try {
      KIV.checkAjaxResponse(answer);
      return answer;
    } catch (error) {
      return handledAnswer(error);
    }
  }

  /** What the clinic adds to its web page; it comes from the clinic's settings only. */
  function addOwnMarkup(): void {
    const added = injectHtml(String(KIV.config.getInstanceConfig("kivCustomBody") ?? ""), "body");
    injectHtml(String(KIV.config.getInstanceConfig("kivCustomHeader") ?? ""), "head", true);
    const sheets = Object.values((KIV.config.get("css") as StartAnswer["css"]) ?? {}).map(({ href, media }) => {
      const link = document.createElement("link");
      link.rel = "stylesheet";
      link.href = href;
      if (media) link.media = media;
      document.head.append(link);
      return new Promise((settle) => Object.assign(link, { onload: settle, onerror: settle }));
    });
    if (!KIV.config.isMobile()) return;
    // There the app lies over the page and scrolls by itself. The clinic's styles say what stands in the window.
    const place = document.getElementById("main-wrapper-content-region");
    void Promise.all(sheets).then(() => place?.append(...added.filter(isReadInPlace)));
  }

  /** Without its cookie the platform may know the session all the same. */
  async function resumeSession(): Promise<void> {
    const { config, querystring } = KIV;
    const isLinks = querystring.auth_mode || readItem("sessionStorage", storeOfLink(KIV).id);
    if (isLinks) await (await KIV.retryLoad(loadLinkLogin)).resumeLinkSession(KIV);
    if (!empty(config.get("sessionid"))) return;
    const own = goesOn && isWithoutCookies(KIV) ? KIV.getSessionid() : undefined;
    const sessionid = querystring.sessionid || keptFrameSession(KIV) || own;
    if (sessionid) await KIV.LM.resumeSession(sessionid);
  }

  /** The platform's answer decides whether a restored session goes on, ends or is replaced. */
  function settleSession(loginData: LoginData | undefined): void {
    const sessionid = KIV.config.get("sessionid") as string | undefined;
    const user = KIV.config.get("logged_user") as StartAnswer["logged_user"];
    const { owner } = KIV.localStorage;
    // A link's session says nothing of the browser's user, who may still go back in this window.
    const isKnown = !KIV.linkSession && !isSessionUnproven(KIV.permanentLocalStorage.attributes);
    if (isKnown) KIV.localStorage.forgetOthers(personOfDevice(KIV));
    // That of a link is good for its own window, whatever names it here.
    if (empty(sessionid) || empty(user) || (isOfLink(user) && !KIV.linkSession)) {
      // The phone app signs in again with what it has kept; only a refusal takes that away.
      const keepsLoginData = Boolean(loginData);
      // In a window that has just been opened, too: the others keep what their person was doing.
      const isAwaited = [personOfDevice(KIV), ""].includes(owner);
      if (KIV.isLoggedIn() || owner) KIV.resetSession({ isAwaited, keepsLoginData, keepsWords: true });
    } else {
      KIV.setSession(sessionid, user);
      KIV.startCountdownKillSession();
    }
    KIV.followSessionLimits(KIV.isLoggedIn() ? user?.session : null);
    KIV.config.unset("logged_user");
    KIV.config.unset("sessionid");
    hideSession();
  }

  /** From here on a cookie tells the platform whose session it is, and the permanent store tells the app. */
  function hideSession(): void {
    if (empty(KIV.querystring.sessionid)) return;
    dropFromAddress("sessionid");
  }

  /** False when the start must not go on. */
  async function runPendingLogin(loginData: LoginData | undefined): Promise<boolean> {
    const link = KIV.queryStringSchemaUrl;
    KIV.takesLinks = false;
    // From here on a cookie keeps the session; the address would sign in whoever it is sent to.
    dropFromAddress("oauthSession");
    if (link.doLoginForSchemaUrl) {
      link.doLoginForSchemaUrl = false;
      const { loginByLink } = await KIV.retryLoad(loadLinkLogin);
      await untilLedOn(loginByLink(KIV, link));
    } else if (loginData && !KIV.isLoggedIn()) {
      await untilLedOn(KIV.LM.doLogin(loginData, undefined, undefined, true, true));
    } else if (!empty(KIV.querystring.token) && !empty(KIV.querystring.auth_mode)) {
      const { loginByToken } = await KIV.retryLoad(loadLinkLogin);
      return loginByToken(KIV);
    } else if (empty(KIV.querystring.lang) && !KIV.isAdminLoggedIn()) {
      return !KIV.LM.switchLanguage();
    }
    return true;
  }

  /** Until then nobody knows who will see the first page. A visible refusal may never settle, but leads to the sign-in. */
  const untilLedOn = (login: Promise<boolean>) =>
    Promise.race([login, new Promise<void>((resolve) => void KIV.once("page:opening", resolve))]);

  function sendKIVLocation(): void {
    AnalyticsSender.send(analyticsEvents.SHOWN_ON_SITE, { site: KIV.getParentOrigin() });
  }

  return { init, startNewKiv, sendKIVLocation };
}

function handledAnswer(error: unknown): ResponseEnvelope {
  if (error instanceof HandledException) return error.answer;
  throw error;
}
