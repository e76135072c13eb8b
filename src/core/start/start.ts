import { injectHtml, isInPageFlow } from "../../framework/inject-html.ts";
import { t } from "../../translations/translator.ts";
import { empty, isMobileApp } from "../../utilities/index.ts";
import { waitForever } from "../../utilities/promises.ts";
import { ConfigModel } from "../config/config.ts";
import { constants } from "../constants.ts";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../device/analytics.ts";
import { SENT_DEVICE_PROPERTIES } from "../device/device.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { reportFrameHeightChanges } from "../navigation/frame-height.ts";
import { removeSecretFromUrl } from "../navigation/page-url.ts";
import { normalizeResponse, normalizeSettings, type ResponseEnvelope } from "../platform-data.ts";
import type { RequestOptions } from "../requests/requests.ts";
import { responseCache } from "../requests/response-cache.ts";
import { getExceptionMessage, HandledException } from "../requests/response-check.ts";
import { areCookiesBlocked, loadFrameSession } from "../session/frame-session.ts";
import { createLinkStore, isSignedInByLink } from "../session/link-session.ts";
import type { LoginData } from "../session/login.ts";
import { isStoredSessionUnverified } from "../session/pending-verification.ts";
import { areStaffRightsUnknown } from "../session/staff-rights.ts";
import { getDeviceUserid } from "../session/switch-user.ts";
import { restoreMemoryDrafts } from "../storage/drafts.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import { StorageAdaptor } from "../storage/storage-adaptor.ts";
import { parseStoredRecord, readItem } from "../storage/web-storage.ts";
import { type Sections, WindowStore } from "../storage/window-store.ts";
import { sentrySetUser } from "./crash-reporter.ts";
import { getDeviceLanguage } from "./device-language.ts";
import { getPageGlobals } from "./globals.ts";
import { canStartWithRequestProtection } from "./request-protection.ts";
import { retryUntilResponse, showStartError } from "./start-error.ts";

export interface BootOptions {
  querystring: Record<string, string>;
  environment: string;
}

export interface StartMembers {
  /** Resolves when the clinic's settings and translations are loaded. Undefined after the start. */
  starting?: Promise<void>;
  /** True while the start itself handles links into the app. */
  isStartHandlingLinks?: boolean;
  /** Creates the configuration and the stores, and restores the session. Call this before `start`. */
  init(options: BootOptions): Promise<void>;
  /** Loads the clinic's settings and restores the session. Stays pending if the app must not start. */
  startNewKiv(data?: Record<string, unknown>, options?: RequestOptions, loginData?: LoginData): Promise<ConfigModel>;
  /** Sends an analytics event with the site on which the app is shown. */
  sendKIVLocation(): void;
}

interface StartResponse {
  sessionid?: string;
  logged_user?: Partial<UserFields> | null;
  css?: Record<string, { href: string; media?: string }>;
}

const PARENT_RESPONSE_TIMEOUT_MS = 500;

const importLinkLogin = () => import("./link-login.ts");

export function createStartMembers(KIV: Kiv): StartMembers {
  /** Whether the values in this window belong to the user of the stored session. */
  let continuesSession = false;

  async function init(options: BootOptions): Promise<void> {
    const { querystring } = options;
    KIV.querystring = querystring;
    KIV.environment = options.environment;
    KIV.config = new ConfigModel(KIV, querystring);
    KIV.isStartHandlingLinks = true;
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
    const [, selectedInstance] = await Promise.all([KIV.permanentLocalStorage.fetch(), loadSelectedInstance()]);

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
    restoreMemoryDrafts(KIV);
    // Writes all values again, because the memory-only drafts are stored while the page is hidden, and only then.
    document.addEventListener("visibilitychange", () => KIV.localStorage.set({}));
    continuesSession = KIV.localStorage.owner !== "" && KIV.localStorage.owner === getDeviceUserid(KIV);
    if (selectedInstance && parseStoredRecord(selectedInstance)?.instance !== KIV.getDbName()) {
      const { redirectToSelectedInstance } = await KIV.retryLoad(() => import("./selected-instance.ts"));
      if (redirectToSelectedInstance(KIV, selectedInstance)) return waitForever();
    }
    const loginData = await KIV.getLoginDataWithPassword();
    // Measures the height only in a frame, because this costs time.
    if (window.parent !== window && !isMobileApp()) reportFrameHeightChanges(KIV);
    await startNewKiv(undefined, undefined, loginData);
  }

  /** Loads the centre that was chosen on an earlier visit. In a frame the parent page may have stored it. */
  async function loadSelectedInstance(): Promise<string | null | undefined> {
    const ownValue = readItem("localStorage", "selectedInstance");
    if (ownValue || !KIV.config.isInIFrame() || KIV.portalInstances.length === 0) return ownValue;
    // Limits the wait, because a parent page that stores no values for the app never responds.
    const noResponse = new Promise<null>((resolve) => setTimeout(resolve, PARENT_RESPONSE_TIMEOUT_MS, null));
    return Promise.race([StorageAdaptor.getItem("selectedInstance"), noResponse]);
  }

  async function startNewKiv(
    data: Record<string, unknown> = {},
    options: RequestOptions = {},
    loginData?: LoginData,
  ): Promise<ConfigModel> {
    KIV.isMaintenanceMode = false;
    await loadConfiguration(data, options);
    normalizeSettings(KIV.config.get("instance"));
    normalizeSettings(getPageGlobals().customerConfig?.instanceConfig);
    if (!(await canStartWithRequestProtection(KIV))) return waitForever();
    AnalyticsSender.start(KIV);
    // Keeps the session during maintenance, because the platform does not say whether it is still valid.
    if (KIV.isMaintenanceMode) return KIV.config;
    await resumeIncompleteSession();
    const isVisitor = !KIV.isLoggedIn();
    const mayChangeAccount = KIV.querystring.sessionid && KIV.permanentLocalStorage.has("userid");
    if (mayChangeAccount) (await KIV.retryLoad(importLinkLogin)).notifyAfterAccountChange(KIV);
    applySessionResponse(loginData);
    if (!(await runPendingLogin(loginData))) return waitForever();
    if (isVisitor && KIV.isLoggedIn()) KIV.request("prescription:settle");
    return KIV.config;
  }

  async function loadConfiguration(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    // Removes the session of the URL from the configuration, because only the platform's response may say who is signed
    // in.
    KIV.config.unset("sessionid").unset("logged_user");
    const globals = getPageGlobals();
    const embeddedResponse = isMobileApp() ? undefined : globals.bootstrapData;
    if (embeddedResponse) normalizeResponse(embeddedResponse);
    if (globals.e2e === true) {
      KIV.config.set({ dbName: globals.dbNameTestE2E, hostname: globals.hostnameTestE2E });
      await requestConfiguration(data, options);
    } else if (embeddedResponse?.result === "OK") {
      KIV.config.set(embeddedResponse.return ?? {});
    } else if (embeddedResponse?.exception === "VELQUIN_SERVICE_NOT_ALLOWED") {
      KIV.config.set(embeddedResponse.return ?? {});
      window.location.hash = "maintenance";
      KIV.isMaintenanceMode = true;
    } else {
      await requestWithDeviceData(data, options);
    }
  }

  async function requestWithDeviceData(data: Record<string, unknown>, options: RequestOptions): Promise<void> {
    const { config, querystring } = KIV;
    if (isMobileApp() && !KIV.isLoggedIn() && empty(querystring.lang)) {
      const { deviceLang } = getDeviceLanguage(KIV);
      if (deviceLang) config.set({ lang: deviceLang });
    }
    // Starts if the check fails, because only a phone that reports a rooted system must be refused.
    if (isMobileApp(true) && (await KIV.bridge.security.isRooted().catch(() => false))) {
      showStartError(KIV, t("Device Not Secure"), {});
      return waitForever();
    }
    await requestConfiguration({ ...getStartData(), ...data }, options);
    if (!isMobileApp()) addClinicMarkup();
  }

  function getStartData(): Record<string, unknown> {
    const data: Record<string, unknown> = { isMobile: KIV.config.isMobile() ? 1 : 0 };
    for (const name of ["member_name", "member_code", "css", "areaid"]) {
      if (KIV.config.has(name)) data[name] = KIV.config.get(name);
    }
    if (isMobileApp()) {
      Object.assign(data, KIV.MAM.getDeviceDatas(SENT_DEVICE_PROPERTIES));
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
      handlesNoResponse: true,
    };
    const response = await retryUntilResponse(KIV, () => {
      KIV.state.networkReachability = navigator.onLine;
      return KIV.config.fetch(KIV, request).then(checkFailureBody, getHandledResponse);
    });
    if (response.result === "OK") return;
    if (KIV.isMaintenanceMode) {
      KIV.config.set((response.return as Record<string, unknown> | undefined) ?? {});
      return;
    }
    // Shows an error, because the app needs the clinic's settings. For an outdated phone app the error also offers a
    // retry, because the dialog about the update is gone when the user returns from the store.
    if (response.exception === "VELQUIN_MOBILE_APP_NOT_UPDATED") showStartError(KIV, response.msg);
    else showStartError(KIV, getExceptionMessage(KIV, response) || undefined);
    return waitForever();
  }

  /**
   * Checks the response to the request for the clinic's settings. The request layer does not check the body of a failed
   * request, so the message in the body would be lost.
   */
  function checkFailureBody(response: ResponseEnvelope): ResponseEnvelope {
    try {
      KIV.checkAjaxResponse(response);
      return response;
    } catch (error) {
      return getHandledResponse(error);
    }
  }

  /** Adds the markup and styles that the clinic has configured for its web page. */
  function addClinicMarkup(): void {
    const addedElements = injectHtml(String(KIV.config.getInstanceConfig("kivCustomBody") ?? ""), "body");
    injectHtml(String(KIV.config.getInstanceConfig("kivCustomHeader") ?? ""), "head", true);
    const sheets = Object.values((KIV.config.get("css") as StartResponse["css"]) ?? {}).map(({ href, media }) => {
      const link = document.createElement("link");
      link.rel = "stylesheet";
      link.href = href;
      if (media) link.media = media;
      document.head.append(link);
      return new Promise((settle) => Object.assign(link, { onload: settle, onerror: settle }));
    });
    if (!KIV.config.isMobile()) return;
    // On a phone, moves the elements that the clinic has added into the app's scrolling content, because the app covers
    // the rest of the page. Waits for the styles, because elements that are fixed in the window are not moved.
    const contentElement = document.getElementById("main-wrapper-content-region");
    void Promise.all(sheets).then(() => contentElement?.append(...addedElements.filter(isInPageFlow)));
  }

  /**
   * Continues a session that the platform has not recognised because its cookie is missing. Also fetches the rights of
   * staff if the platform's response does not contain them.
   */
  async function resumeIncompleteSession(): Promise<void> {
    const { config, querystring } = KIV;
    const mayHaveLinkSession = querystring.auth_mode || readItem("sessionStorage", createLinkStore(KIV).id);
    if (mayHaveLinkSession) await (await KIV.retryLoad(importLinkLogin)).resumeLinkSession(KIV);
    const responseSessionid = config.get("sessionid") as string | undefined;
    if (responseSessionid && !areStaffRightsUnknown(config.get("logged_user") as StartResponse["logged_user"])) return;
    const storedSessionid = continuesSession && areCookiesBlocked(KIV) ? KIV.getSessionid() : undefined;
    const sessionid = responseSessionid || querystring.sessionid || loadFrameSession(KIV) || storedSessionid;
    if (sessionid) await KIV.LM.resumeSession(sessionid);
  }

  /** Continues, replaces or ends the stored session, according to the platform's response. */
  function applySessionResponse(loginData: LoginData | undefined): void {
    const sessionid = KIV.config.get("sessionid") as string | undefined;
    const user = KIV.config.get("logged_user") as StartResponse["logged_user"];
    const { owner } = KIV.localStorage;
    // Whether the shared store tells who uses the browser. False for an unverified user, and in a session from a link,
    // because the browser's user may still go back in this window.
    const isKnown = !KIV.linkSession && !isStoredSessionUnverified(KIV.permanentLocalStorage.attributes);
    if (isKnown) KIV.localStorage.deleteExpiredSectionOfOthers(getDeviceUserid(KIV));
    // Ignores a link's session outside its own window, even if a cookie contains it.
    if (empty(sessionid) || empty(user) || (isSignedInByLink(user) && !KIV.linkSession)) {
      // Keeps the login data, because the phone app can sign in again with them. They are only deleted if the platform
      // refuses them.
      const keepsLoginData = Boolean(loginData);
      // Treats the session as expired instead of signed out if this window belongs to the browser's last user, who may
      // sign in again. A new window has no owner and is treated in the same way, because other windows still have that
      // user's values.
      const isExpired = [getDeviceUserid(KIV), ""].includes(owner);
      if (KIV.isLoggedIn() || owner) KIV.resetSession({ isExpired, keepsLoginData, keepsFreeTexts: true });
    } else {
      KIV.setSession(sessionid, user);
      KIV.startCountdownKillSession();
    }
    KIV.updateSessionLimits(KIV.isLoggedIn() ? user?.session : null);
    KIV.config.unset("logged_user");
    KIV.config.unset("sessionid");
    removeSessionFromUrl();
  }

  /** Removes the session from the URL. From now on the cookie and the permanent store contain it. */
  function removeSessionFromUrl(): void {
    if (empty(KIV.querystring.sessionid)) return;
    removeSecretFromUrl("sessionid");
  }

  /**
   * Signs in with a link, with the login data of the phone app or with a token, if there is one. Otherwise restarts the
   * app if the user has another language. Returns false if the start must stop.
   */
  async function runPendingLogin(loginData: LoginData | undefined): Promise<boolean> {
    const link = KIV.queryStringSchemaUrl;
    KIV.isStartHandlingLinks = false;
    // Removes the session from the URL, because a copied URL would sign in anybody.
    removeSecretFromUrl("oauthSession");
    if (link.doLoginForSchemaUrl) {
      link.doLoginForSchemaUrl = false;
      const { loginByLinkAtStart } = await KIV.retryLoad(importLinkLogin);
      await waitForLoginOrPage(loginByLinkAtStart(KIV, link));
    } else if (loginData && !KIV.isLoggedIn()) {
      await waitForLoginOrPage(KIV.LM.doLogin(loginData, undefined, undefined, true, true));
    } else if (!empty(KIV.querystring.token) && !empty(KIV.querystring.auth_mode)) {
      const { loginByToken } = await KIV.retryLoad(importLinkLogin);
      return loginByToken(KIV);
    } else if (empty(KIV.querystring.lang) && !KIV.isAdminLoggedIn()) {
      return !KIV.LM.switchLanguage();
    }
    return true;
  }

  /**
   * Waits until the login is complete or has opened a page. After a visible error the login never settles, but opens
   * the sign-in page.
   */
  const waitForLoginOrPage = (login: Promise<boolean>) =>
    Promise.race([login, new Promise<void>((resolve) => void KIV.once("page:opening", resolve))]);

  function sendKIVLocation(): void {
    AnalyticsSender.send(ANALYTICS_EVENTS.SHOWN_ON_SITE, { site: KIV.getParentOrigin() });
  }

  return { init, startNewKiv, sendKIVLocation };
}

function getHandledResponse(error: unknown): ResponseEnvelope {
  if (error instanceof HandledException) return error.handledResponse;
  throw error;
}
