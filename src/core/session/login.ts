import type { View } from "../../framework/index.ts";
import { loadPageTranslations, t } from "../../translations/translator.ts";
import { empty, getTimestamp, waitForever } from "../../utilities/index.ts";
import { sleep } from "../../utilities/promises.ts";
import { getTextFromHtml } from "../../utilities/text.ts";
import { constants } from "../constants.ts";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../device/analytics.ts";
import { SENT_DEVICE_PROPERTIES } from "../device/device.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { getOpeningOrCurrentRoute } from "../navigation/page-route.ts";
import { getReturnRoute, hasReturnRoute, returnsToSlots, saveReturnRoute } from "../navigation/return-route.ts";
import type { AlertOptions } from "../page/commands.ts";
import { createRequestContext } from "../page/request-context.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../requests/requests.ts";
import { getExceptionMessage, isSessionLost } from "../requests/response-check.ts";
import { checkResponseOrUndefined } from "../requests/unchecked-response.ts";
import { getPageGlobals } from "../start/globals.ts";
import { restoreSessionCookie } from "./browser-session.ts";
import { resetDossierAuth } from "./dossier-auth.ts";
import { getContactVerificationState, isPasswordExpired, requiresLoginCode } from "./pending-verification.ts";
import { importSessionRenewal } from "./phone-session.ts";
import { STAFF_RIGHT_FIELDS, type StaffRight } from "./staff-rights.ts";
import { expireSession } from "./switch-user.ts";
import { sendVerificationCode } from "./verification-code.ts";

/** The fields of a login request. The phone app stores the same record with the session id and without the password. */
export interface LoginData {
  user?: string;
  password?: string;
  sessionid?: string;
  ots_token?: string;
  /** The code of the last sign-in was not entered yet. The phone app asks for it again after the automatic sign-in. */
  loginCodePending?: boolean;
  [field: string]: unknown;
}

export interface LoginModule {
  /**
   * Signs in and opens the next page. If the platform refuses, an error is shown on the form or as an alert, and the
   * promise stays pending unless another user is still signed in. Hidden logins do not show the refusal, and resolve to
   * false.
   */
  doLogin(
    data: LoginData,
    formView?: View | null,
    familyMember?: Partial<UserFields> | null,
    showError?: boolean,
    isHidden?: boolean,
    alert?: AlertOptions | null,
  ): Promise<boolean>;
  /**
   * Asks the platform for the session with this id. Call this if no cookie has told the platform about the session. If
   * the session is still valid, it is saved with its user in the configuration, where the start expects them.
   */
  resumeSession(sessionid: string, credentials?: RequestCredentials): Promise<ResponseEnvelope>;
  /** Restarts the app in the user's own language. Returns false if the app does not restart. */
  switchLanguage(): boolean;
  /**
   * Adds a person to the family of the user who has signed in. Calls `onComplete` instead if they turn out to be the
   * same person.
   */
  saveFamilyAfterLogin(familyMember: Partial<UserFields>, onComplete: () => void): void;
  /**
   * Resolves to true after the sign-out, and to false if the user or the platform has refused. With `isSessionOver` the
   * sign-out cannot be refused.
   */
  doLogout(staysOnPage?: boolean, alert?: AlertOptions | null, isSessionOver?: boolean): Promise<boolean>;
  /** Resolves to whether this is the stored password. Rejects if no password is stored. */
  checkPasswordStored(password: string): Promise<boolean>;
}

type LoginResponse = ResponseEnvelope<UserFields> & Partial<Record<StaffRight, UserFields[keyof UserFields]>>;

function getUserFields(response: LoginResponse): Partial<UserFields> {
  const rightEntries = STAFF_RIGHT_FIELDS.filter((name) => response[name] !== undefined).map((name) => [
    name,
    response[name],
  ]);
  return { ...response.return, session: response.session, ...Object.fromEntries(rightEntries) };
}

function getLoginRequestData(KIV: Kiv, { loginCodePending: _, user, ...data }: LoginData): LoginData {
  // Leaves out the user name if the phone app has only stored the session and no password, because the platform would
  // ask for the password.
  const userField = user && (data.password || !data.sessionid) ? { user } : {};
  const customFields = ["login_custom_0", "login_custom_1", "login_custom_2", "login_custom_3"]
    .filter((name) => !empty(KIV.querystring[name]))
    .map((name) => [name, KIV.querystring[name]]);
  const deviceFields = KIV.config.isMobileApp() ? KIV.MAM.getDeviceDatas(SENT_DEVICE_PROPERTIES) : {};
  return { ...userField, ...data, ...Object.fromEntries(customFields), ...deviceFields };
}

/**
 * Returns the page that the user has opened while the login request was running, or undefined if the user is still on
 * the sign-in page.
 */
function getPageOpenedDuringLogin(KIV: Kiv): { page?: string; route?: string } | undefined {
  // Also finds a page from the menu whose code is still loading, because the URL does not show it yet.
  const openingPage = KIV.isPageOpening ? KIV.openedPage : undefined;
  if (openingPage && openingPage.page !== "login") return openingPage;
  const page = KIV.getPageFromRoute();
  return page === "login" ? undefined : { page, route: KIV.getCurrentRoute() };
}

/** Returns a function that opens the right page after the sign-in. The first matching rule wins. */
function createLandingAction(
  KIV: Kiv,
  familyMember: Partial<UserFields> | null | undefined,
  alert: AlertOptions | null,
  wasOnSignInPage: boolean,
): () => void {
  const language = KIV.checkUserLanguage();
  const user = KIV.getLoggedUserData() ?? {};
  const isPatient = !KIV.isAdminLoggedIn();
  const needsLoginCode = requiresLoginCode(KIV);
  const forcedPage = getPageGlobals().customerConfig?.forcePageAfterLogin;
  const createPageChange = (page: string, route?: string, message?: AlertOptions | null) => () =>
    KIV.changePage(page, route, { alert: message, language });

  // Shows their appointment to one-time users who sign in with a code. They return to the previous page instead if a
  // slot, a request or a payment is waiting there, or if they were searching for slots.
  const { route } = getReturnRoute(KIV);
  const isReturningToSearch = returnsToSlots(KIV) && route === KIV.getLastPageRoute();
  const hasPendingTask = isReturningToSearch || /\/(summary|request|print|pay)\/|deferred/.test(route);
  if (KIV.isOneTimeUser() && !hasPendingTask) saveReturnRoute(KIV, { page: "reservations" });
  if (familyMember) {
    return () =>
      KIV.LM.saveFamilyAfterLogin(familyMember, () => createLandingAction(KIV, null, alert, wasOnSignInPage)());
  }
  // Asks for the code before the new password. Otherwise somebody who only knows the expired password could choose the
  // next one.
  if (isPasswordExpired(KIV))
    return needsLoginCode ? createPageChange("login", "otp") : createPageChange("profile", "profile/expired");
  if (getContactVerificationState(KIV) !== "none") {
    return () => {
      const age = getTimestamp() - Number(user.last_sent_vcode || 0);
      // Sends no code to staff without a phone number, because they first enter one.
      const hasContact = isPatient || !empty(user.phone);
      if (hasContact && age > constants.VCODE_MIN_WAITING_TIME_TO_RESEND_VCODE) sendVerificationCode(KIV);
      createPageChange("login", "vcode", alert)();
    };
  }
  if (needsLoginCode) return createPageChange("login", "otp");
  if (forcedPage) return createPageChange(forcedPage);
  const requestedPage = wasOnSignInPage && !language ? getPageOpenedDuringLogin(KIV) : undefined;
  // Opens the page that the user has chosen during the login request a second time, because its content depends on the
  // user.
  if (requestedPage) return () => KIV.changePage(requestedPage.page, requestedPage.route, { force: true });
  if (!isPatient) return () => KIV.notUserLandingPageAfterLogin();
  return () => {
    const wasOnPrivacyPage = KIV.getLastPage() === "profile" && KIV.getLastPageRoute() === "profile/advanced_options";
    if (wasOnPrivacyPage && !hasReturnRoute(KIV)) {
      saveReturnRoute(KIV, { page: "reservations" });
    }
    const { isFromList } = window.history.state ?? {};
    KIV.goToAnchorPage(null, KIV.getFirstActivePage().page, language);
    // Copies the mark `isFromList` to the new history entry, because the sign-in had replaced the page that was opened
    // from a list. The page can then go back to that list.
    if (isFromList) {
      KIV.pageOpening?.then(() => window.history.replaceState({ ...window.history.state, isFromList }, ""), KIV.log);
    }
  };
}

/**
 * The longest wait for the code of the dialog before a sign-out to load, and for the platform's response to the
 * sign-out of a session that has ended anyway.
 */
const LOGOUT_TIMEOUT_MS = 10_000;

export function loginModule(KIV: Kiv): LoginModule {
  KIV.on("subapp:start", (page) => {
    if (page === "login" || KIV.isLoggedIn()) return;
    // A visitor who leaves the sign-in discards the waiting family member and the unsent request. Otherwise the next
    // user who signs in would get them.
    KIV.localStorage.unset("familyToAdd");
    if (page !== "profile") KIV.localStorage.unset("deferredRequestedAt").set("visitedPage", page);
  });

  /**
   * Sends the login request. An automatic login shows no alert, and its promise always settles, because the start waits
   * for it.
   */
  async function sendLoginRequest(
    data: LoginData,
    isAutomatic: boolean,
    credentials?: RequestCredentials,
  ): Promise<LoginResponse> {
    const noResponse: LoginResponse = {
      result: "ERROR",
      msg: t("Something Went Wrong"),
      ...(isAutomatic && { exception: NO_RESPONSE_EXCEPTION }),
    };
    try {
      const request = {
        fetch_fn: "login",
        ajax: { data: getLoginRequestData(KIV, data), options: { method: "POST" as const, credentials } },
        handlesNoResponse: true,
        background: isAutomatic,
      };
      return (await KIV.ajaxRest<UserFields>(request)) ?? noResponse;
    } catch {
      return noResponse;
    }
  }

  function reportRefusal(response: LoginResponse, formView?: View | null, showError?: boolean): void {
    KIV.TM.unblockLoading();
    const msg = response.result === "EXCEPTION" ? getExceptionMessage(KIV, response) : response.msg;
    const alert: AlertOptions = { type: "danger", msg };
    if (!showError) {
      // Shows an alert instead of an error on the form, because without a response the name and the password may be
      // right.
      if (response.exception === NO_RESPONSE_EXCEPTION) KIV.execute("KIV:alert", alert);
      else formView?.trigger("form:data:invalid", response);
      return;
    }
    if (formView) {
      KIV.mainRegion.show(formView, "never ages");
      KIV.execute("KIV:alert", alert);
    } else if (KIV.isLoggedIn()) {
      // Leaves a signed-in user on the current page if a link no longer works. During the start the alert is saved,
      // because the first page would clear it.
      if (KIV.starting) return void KIV.localStorage.set("alert", alert);
      if (!KIV.currentApp) KIV.forceNavigate(KIV.getCurrentRoute() ?? "");
      KIV.execute("KIV:alert", alert);
    } else {
      KIV.changePage("login", null, { alert });
    }
  }

  /**
   * Hides the page until the user retries the login. A link may belong to another user than the one who is signed in,
   * so no data can be shown before the platform has responded.
   */
  function waitForRetry({ msg }: LoginResponse): Promise<void> {
    KIV.startSubApp();
    KIV.mainRegion.reset();
    KIV.TM.unblockLoading();
    return new Promise((resolve) => KIV.execute("KIV:alert", { type: "danger", msg, retry: resolve }));
  }

  function openSession(
    data: LoginData,
    response: LoginResponse,
    isAutomatic: boolean,
    needsLoginCode: () => boolean,
  ): void {
    const { sessionid } = response;
    const user = getUserFields(response);
    const linkReturnRoute = KIV.linkSession && getReturnRoute(KIV);
    if (KIV.config.isMobileApp())
      KIV.setSession(sessionid, { ...user, sessionid }, { ...data, sessionid }, needsLoginCode);
    else KIV.setSession(sessionid, user, null, needsLoginCode);
    if (KIV.config.isSettingOn("dossierOTPVerification")) resetDossierAuth(KIV, isAutomatic);
    // Returns to the link's page even if the user is not the link's patient, but for example a family member who pays.
    if (linkReturnRoute?.page && !hasReturnRoute(KIV)) saveReturnRoute(KIV, linkReturnRoute);

    const windowStore = KIV.localStorage;
    const isBooking = windowStore.has("last_availabilities_searched");
    AnalyticsSender.send(isBooking ? ANALYTICS_EVENTS.LOGIN_WHILE_BOOKING : ANALYTICS_EVENTS.LOGIN);
    // Untrusted users can only ask the clinic for an appointment, so their chosen slot is deleted.
    if (!isBooking || KIV.isUserTrusted()) return;
    windowStore.unset("last_availabilities_searched", "last_availabilities_additional_parameters", "chosenSlot");
    windowStore.unset("last_availability_selected", "last_availability_searchObject");
  }

  function switchLanguage(): boolean {
    const language = KIV.checkUserLanguage();
    // Does not restart if the phone app was opened by a link, because the link would be lost.
    if (!language || !empty(KIV.queryStringSchemaUrl)) return false;
    if (KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin(language);
    else {
      const { page, route } = getOpeningOrCurrentRoute(KIV);
      KIV.changePage(page, route, { language, replace: true });
    }
    return true;
  }

  return {
    switchLanguage,

    async doLogin(data, formView, familyMember, showError = false, isHidden = false, alert = null) {
      if (!isHidden) KIV.TM.blockLoading();
      const wasOnSignInPage = KIV.getPageFromRoute() === "login";
      // A renewal replaces the expired session of the same user.
      const isRenewal = isHidden && KIV.isLoggedIn() && Boolean(data.password);
      const requestContext = createRequestContext(KIV, { subjectName: "" });
      const isAutomatic = isHidden || showError;
      const response = await sendLoginRequest(data, isAutomatic);
      if (!isHidden && KIV.isLoggedIn() && !requestContext.isSameUser()) {
        restoreSessionCookie(KIV);
        return waitForever();
      }
      if (response.result !== "OK" || empty(response.sessionid)) {
        if (response.exception !== "VELQUIN_SERVICE_UNAVAILABLE") AnalyticsSender.send(ANALYTICS_EVENTS.LOGIN_FAILED);
        // Keeps the login data if the platform did not respond or is not available, so that the next start can try
        // again.
        const isRefused = ![NO_RESPONSE_EXCEPTION, "VELQUIN_SERVICE_UNAVAILABLE"].includes(response.exception ?? "");
        if (isRefused && data.sessionid === KIV.getLoginData()?.sessionid) KIV.resetLoginData();
        if (isAutomatic && !isRenewal && response.exception === NO_RESPONSE_EXCEPTION && KIV.isLoggedIn()) {
          await waitForRetry(response);
          return KIV.LM.doLogin(data, formView, familyMember, showError, isHidden, alert);
        }
        if (isHidden) return false;
        reportRefusal(response, formView, showError);
        return KIV.isLoggedIn() ? false : waitForever();
      }
      if (!isRenewal && KIV.getLoginData()) await (await importSessionRenewal().catch(KIV.log))?.waitForRenewal();
      openSession(data, response, isHidden, () => (isHidden ? data.loginCodePending === true : requiresLoginCode(KIV)));
      KIV.request("prescription:settle");
      if (!isHidden) createLandingAction(KIV, familyMember, alert, wasOnSignInPage)();
      else if (!isRenewal && switchLanguage()) return waitForever();
      return true;
    },

    async resumeSession(sessionid, credentials) {
      const response = await sendLoginRequest({ sessionid }, true, credentials);
      if (response.result === "OK")
        KIV.config.set({ sessionid: response.sessionid, logged_user: getUserFields(response) });
      return response;
    },

    async saveFamilyAfterLogin(familyMember, onComplete) {
      // Also loads the texts of the dialog, because they are missing after an external sign-in.
      const [{ addPendingFamilyMember }] = await Promise.all([
        KIV.retryLoad(() => import("../../pages/profile/relatives/add-pending-family-member.ts")),
        loadPageTranslations("profile").catch(KIV.log),
      ]);
      await addPendingFamilyMember(KIV, familyMember, onComplete);
    },

    async doLogout(staysOnPage = false, alert = null, isSessionOver = false) {
      if (!staysOnPage && !isSessionOver) {
        const userid = KIV.getLoggedUserId();
        // Signs out even if the dialog cannot be loaded, for example without a connection.
        const loading = import("../../shell/confirm-sign-out.ts").catch(KIV.log);
        const cover = setTimeout(() => KIV.TM.blockLoading(), 300);
        const confirmation = await Promise.race([loading, sleep(LOGOUT_TIMEOUT_MS)]);
        clearTimeout(cover);
        KIV.TM.unblockLoading();
        if (confirmation && !(await confirmation.confirmSignOut(KIV))) return false;
        // Stops, because somebody else has signed in while the dialog was loaded or shown.
        if (KIV.isLoggedIn() && KIV.getLoggedUserId() !== userid) return true;
      }
      if (KIV.getLoginData()) {
        KIV.TM.blockLoading();
        await (await importSessionRenewal().catch(KIV.log))?.preventRenewal(KIV);
      }
      const request = { fetch_fn: "logout", loading: { enabled: true } };
      const sessionid = KIV.getSessionid();
      const logoutRequest = KIV.ajaxRest({ ...request, bypassCheckResponse: true, handlesNoResponse: true });
      const response = isSessionOver
        ? await Promise.race([logoutRequest, sleep(LOGOUT_TIMEOUT_MS)])
        : await logoutRequest;
      // Stops, because another user has signed in while the response was on its way.
      if (![sessionid, undefined].includes(KIV.getSessionid())) return true;
      // A session that had already expired counts as signed out.
      const isEnded = response && (response.result === "OK" || isSessionLost(response));
      // Signs the user out on this device even without a response, so that their data do not stay on the screen. Only a
      // refusal by the platform stops the sign-out.
      if (response && !isEnded && response.exception !== NO_RESPONSE_EXCEPTION && !isSessionOver && KIV.isLoggedIn()) {
        const refusal = checkResponseOrUndefined(KIV, response);
        if (refusal?.msg) window.alert(getTextFromHtml(refusal.msg));
        return false;
      }
      if (isSessionOver) expireSession(KIV);
      else KIV.resetSession({ isForAllClinics: true });
      KIV.resetSessionCookies();
      // Opens the sign-in page again if it is already open, so that it shows the alert. A failed request may have
      // opened the page without an alert.
      const force = Boolean(alert) && KIV.getCurrentPage() === "login";
      if (!staysOnPage) KIV.changePage("login", null, { alert, force });
      return true;
    },

    async checkPasswordStored(password) {
      const loginData = await KIV.getLoginDataWithPassword();
      if (!loginData?.password) throw new Error("No password is stored");
      return loginData.password === password;
    },
  };
}
