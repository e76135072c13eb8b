import { loadPagePhrases, t } from "../../phrases/translator.ts";
import type { View } from "../../screen/index.ts";
import { empty, getTimestamp, neverSettles } from "../../utilities/index.ts";
import { pause } from "../../utilities/pending.ts";
import { textOfMarkup } from "../../utilities/text.ts";
import { constants } from "../constants.ts";
import { AnalyticsSender, analyticsEvents } from "../device/analytics.ts";
import { deviceProperties } from "../device/device.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { askedPlace } from "../navigation/page-route.ts";
import { bookingWaits, isOnTheWay, setWayBack, wayBack } from "../navigation/way-back.ts";
import type { AlertOptions } from "../page/commands.ts";
import { awaitOutcome } from "../page/outcome.ts";
import { explainException, isSessionLost } from "../requests/answer-check.ts";
import { checked } from "../requests/certain-answer.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { pageGlobals } from "../start/globals.ts";
import { keepOwnCookie } from "./browser-session.ts";
import { sendContactCode } from "./contact-code.ts";
import { resetDossierAuth } from "./dossier-auth.ts";
import { endSession } from "./hand-over.ts";
import { asksForLoginCode, contactCode, isPasswordDue } from "./owed-proof.ts";
import { loadSignInAnew } from "./phone-session.ts";
import { type StaffRight, staffRights } from "./staff-rights.ts";

/** Fields of a login request; the kept login data is the same record with the session id and without password. */
export interface LoginData {
  user?: string;
  password?: string;
  sessionid?: string;
  ots_token?: string;
  /** The phone app signs in by itself with this data, which must not spare a person the code that is still owed. */
  loginCodePending?: boolean;
  [field: string]: unknown;
}

export interface LoginModule {
  /**
   * Signs in and leads the user on. A visible refusal is reported on the form or by an alert, and settles only where it
   * leaves somebody else signed in.
   */
  doLogin(
    data: LoginData,
    formView?: View | null,
    relative?: Partial<UserFields> | null,
    showError?: boolean,
    hidden?: boolean,
    alert?: AlertOptions | null,
  ): Promise<boolean>;
  /** Goes on with a session of which no cookie has told the platform, as if its start answer had named it. */
  resumeSession(sessionid: string, credentials?: RequestCredentials): Promise<ResponseEnvelope>;
  /** The app restarts in the user's own language; false when it needs none. */
  switchLanguage(): boolean;
  /** `goOn` leads on whoever turns out to be the signed-in person, and no relative. */
  saveFamilyAfterLogin(relative: Partial<UserFields>, goOn: () => void): void;
  /** True when signed out, false when the platform refused, which it cannot once the session `isOver`. */
  doLogout(stay?: boolean, alert?: AlertOptions | null, isOver?: boolean): Promise<boolean>;
  /** Rejects when no password is stored. */
  checkPasswordStored(password: string): Promise<boolean>;
}

type LoginAnswer = ResponseEnvelope<UserFields> & Partial<Record<StaffRight, UserFields[keyof UserFields]>>;

function userOf(answer: LoginAnswer): Partial<UserFields> {
  const rights = staffRights.filter((name) => answer[name] !== undefined).map((name) => [name, answer[name]]);
  return { ...answer.return, session: answer.session, ...Object.fromEntries(rights) };
}

function loginRequest(KIV: Kiv, { loginCodePending: _, ...data }: LoginData): LoginData {
  const custom = ["login_custom_0", "login_custom_1", "login_custom_2", "login_custom_3"]
    .filter((name) => !empty(KIV.querystring[name]))
    .map((name) => [name, KIV.querystring[name]]);
  const device = KIV.config.isMobileApp() ? KIV.MAM.getDeviceDatas(deviceProperties) : {};
  return { ...data, ...Object.fromEntries(custom), ...device };
}

/** The page to which a person has gone on from the sign-in page before the answer came. */
function askedMeanwhile(KIV: Kiv): { page?: string; route?: string } | undefined {
  // That of a menu entry stands in no address until its code is there.
  const coming = KIV.isPageOpening ? KIV.openedPage : undefined;
  if (coming && coming.page !== "login") return coming;
  const page = KIV.getPageFromRoute();
  return page === "login" ? undefined : { page, route: KIV.getCurrentRoute() };
}

/** Where a signed-in user goes: the first step that applies. */
function landing(
  KIV: Kiv,
  relative: Partial<UserFields> | null | undefined,
  alert: AlertOptions | null,
  wasOnSignInPage: boolean,
): () => void {
  const language = KIV.checkUserLanguage();
  const user = KIV.getLoggedUserData() ?? {};
  const isPatient = !KIV.isAdminLoggedIn();
  const owesCode = asksForLoginCode(KIV);
  const forcedPage = pageGlobals().customerConfig?.forcePageAfterLogin;
  const to = (page: string, route?: string, message?: AlertOptions | null) => () =>
    KIV.changePage(page, route, { alert: message, language });

  // Whoever has the code of one visit wants to see it again, unless a time, a request or a payment waits, or they were
  // asked for it on their way to free times.
  const { route } = wayBack(KIV);
  const isOnTheirWay = bookingWaits(KIV) && route === KIV.getLastPageRoute();
  const isAwaited = isOnTheirWay || /\/(summary|request|print|pay)\/|deferred/.test(route);
  if (KIV.isOneTimeUser() && !isAwaited) setWayBack(KIV, { page: "reservations" });
  if (relative) {
    return () => KIV.LM.saveFamilyAfterLogin(relative, () => landing(KIV, null, alert, wasOnSignInPage)());
  }
  // Whoever knows an old password only must not choose the next one: the code comes first, the guard asks for the rest.
  if (isPasswordDue(KIV)) return owesCode ? to("login", "otp") : to("profile", "profile/expired");
  if (contactCode(KIV) !== "none") {
    return () => {
      const age = getTimestamp() - Number(user.last_sent_vcode || 0);
      // Staff without a number give one first.
      const hasContact = isPatient || !empty(user.phone);
      if (hasContact && age > constants.VCODE_MIN_WAITING_TIME_TO_RESEND_VCODE) sendContactCode(KIV);
      to("login", "vcode", alert)();
    };
  }
  if (owesCode) return to("login", "otp");
  if (forcedPage) return to(forcedPage);
  const asked = wasOnSignInPage && !language ? askedMeanwhile(KIV) : undefined;
  // That is what the person wants now, but drawn for who they are.
  if (asked) return () => KIV.changePage(asked.page, asked.route, { force: true });
  if (!isPatient) return () => KIV.notUserLandingPageAfterLogin();
  return () => {
    const wasAtPrivacy = KIV.getLastPage() === "profile" && KIV.getLastPageRoute() === "profile/advanced_options";
    if (wasAtPrivacy && !isOnTheWay(KIV)) {
      setWayBack(KIV, { page: "reservations" });
    }
    const { isFromList } = window.history.state ?? {};
    KIV.goToAnchorPage(null, KIV.getFirstActivePage().page, language);
    // The sign-in stood in the place of the page that asked for it, right above the list.
    if (isFromList) {
      KIV.pageOpening?.then(() => window.history.replaceState({ ...window.history.state, isFromList }, ""), KIV.log);
    }
  };
}

/** Longest wait, in milliseconds, for the platform's word on a session that is over anyway. */
const PATIENCE = 10_000;

export function loginModule(KIV: Kiv): LoginModule {
  KIV.on("subapp:start", (page) => {
    if (page === "login" || KIV.isLoggedIn()) return;
    // Somebody who leaves the sign-in leaves no relative for the next person who signs in, and nothing to be sent.
    KIV.localStorage.unset("familyToAdd");
    if (page !== "profile") KIV.localStorage.unset("requestAskedAt").set("visitedPage", page);
  });

  /** Nobody has pressed a button for an automatic one, and the start waits for its outcome whatever it is. */
  async function ask(data: LoginData, isAutomatic: boolean, credentials?: RequestCredentials): Promise<LoginAnswer> {
    const noAnswer: LoginAnswer = {
      result: "ERROR",
      msg: t("Something Went Wrong"),
      ...(isAutomatic && { exception: NO_ANSWER }),
    };
    try {
      const request = {
        fetch_fn: "login",
        ajax: { data: loginRequest(KIV, data), options: { method: "POST" as const, credentials } },
        handlesNoAnswer: true,
        background: isAutomatic,
      };
      return (await KIV.ajaxRest<UserFields>(request)) ?? noAnswer;
    } catch {
      return noAnswer;
    }
  }

  function reportRefusal(answer: LoginAnswer, formView?: View | null, showError?: boolean): void {
    KIV.TM.unblockLoading();
    const msg = answer.result === "EXCEPTION" ? explainException(KIV, answer) : answer.msg;
    const alert: AlertOptions = { type: "danger", msg };
    if (!showError) {
      // Nothing is known about name and password then, so the form has nothing to say about them.
      if (answer.exception === NO_ANSWER) KIV.execute("KIV:alert", alert);
      else formView?.trigger("form:data:invalid", answer);
      return;
    }
    if (formView) {
      KIV.mainRegion.show(formView, "never ages");
      KIV.execute("KIV:alert", alert);
    } else if (KIV.isLoggedIn()) {
      // A link that no longer works takes nobody away from what they are doing. The first page, which is still on its
      // way at the start, would take the alert away.
      if (KIV.starting) return void KIV.localStorage.set("alert", alert);
      if (!KIV.currentApp) KIV.forceNavigate(KIV.getCurrentRoute() ?? "");
      KIV.execute("KIV:alert", alert);
    } else {
      KIV.changePage("login", null, { alert });
    }
  }

  /**
   * Whoever comes by a link may be somebody else than who is still signed in. Until that is known, nobody's data are shown.
   */
  function untilAskedAgain({ msg }: LoginAnswer): Promise<void> {
    KIV.startSubApp();
    KIV.mainRegion.reset();
    KIV.TM.unblockLoading();
    return new Promise((resolve) => KIV.execute("KIV:alert", { type: "danger", msg, tryAgain: resolve }));
  }

  function signIn(data: LoginData, answer: LoginAnswer, isByItself: boolean, owesCode: () => boolean): void {
    const { sessionid } = answer;
    const user = userOf(answer);
    const askedByLink = KIV.linkSession && wayBack(KIV);
    if (KIV.config.isMobileApp()) KIV.setSession(sessionid, { ...user, sessionid }, { ...data, sessionid }, owesCode);
    else KIV.setSession(sessionid, user, null, owesCode);
    if (KIV.config.isSettingOn("dossierOTPVerification")) resetDossierAuth(KIV, isByItself);
    // Whoever a link's window has asked to sign in may be another than its patient: a relative who pays, say.
    if (askedByLink?.page && !isOnTheWay(KIV)) setWayBack(KIV, askedByLink);

    const store = KIV.localStorage;
    const isBooking = store.has("last_availabilities_searched");
    AnalyticsSender.send(isBooking ? analyticsEvents.LOGIN_WHILE_BOOKING : analyticsEvents.LOGIN);
    // They ask the clinic for an appointment, and choose none.
    if (!isBooking || KIV.isUserTrusted()) return;
    store.unset("last_availabilities_searched", "last_availabilities_additional_parameters", "visitTime");
    store.unset("last_availability_selected", "last_availability_searchObject");
  }

  function switchLanguage(): boolean {
    const language = KIV.checkUserLanguage();
    // The phone hands a link over once: it must not get lost with this run.
    if (!language || !empty(KIV.queryStringSchemaUrl)) return false;
    if (KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin(language);
    else {
      const { page, route } = askedPlace(KIV);
      KIV.changePage(page, route, { language, replace: true });
    }
    return true;
  }

  return {
    switchLanguage,

    async doLogin(data, formView, relative, showError = false, hidden = false, alert = null) {
      if (!hidden) KIV.TM.blockLoading();
      const wasOnSignInPage = KIV.getPageFromRoute() === "login";
      // The phone app goes on with somebody whose session has ended.
      const isRenewal = hidden && KIV.isLoggedIn() && Boolean(data.password);
      const outcome = awaitOutcome(KIV, { about: "" });
      const isAutomatic = hidden || showError;
      const answer = await ask(data, isAutomatic);
      if (!hidden && KIV.isLoggedIn() && !outcome.isOurs()) {
        keepOwnCookie(KIV);
        return neverSettles();
      }
      if (answer.result !== "OK" || empty(answer.sessionid)) {
        if (answer.exception !== "VELQUIN_SERVICE_UNAVAILABLE") AnalyticsSender.send(analyticsEvents.LOGIN_FAILED);
        // Without an answer the next start may try again with what the phone has kept.
        const isRefused = ![NO_ANSWER, "VELQUIN_SERVICE_UNAVAILABLE"].includes(answer.exception ?? "");
        if (isRefused && data.sessionid === KIV.getLoginData()?.sessionid) KIV.resetLoginData();
        if (isAutomatic && !isRenewal && answer.exception === NO_ANSWER && KIV.isLoggedIn()) {
          await untilAskedAgain(answer);
          return KIV.LM.doLogin(data, formView, relative, showError, hidden, alert);
        }
        if (hidden) return false;
        reportRefusal(answer, formView, showError);
        return KIV.isLoggedIn() ? false : neverSettles();
      }
      if (!isRenewal && KIV.getLoginData()) await (await loadSignInAnew().catch(KIV.log))?.untilSignedInAnew();
      signIn(data, answer, hidden, () => (hidden ? data.loginCodePending === true : asksForLoginCode(KIV)));
      KIV.request("prescription:settle");
      if (!hidden) landing(KIV, relative, alert, wasOnSignInPage)();
      else if (!isRenewal && switchLanguage()) return neverSettles();
      return true;
    },

    async resumeSession(sessionid, credentials) {
      const answer = await ask({ sessionid }, true, credentials);
      if (answer.result === "OK") KIV.config.set({ sessionid: answer.sessionid, logged_user: userOf(answer) });
      return answer;
    },

    async saveFamilyAfterLogin(relative, goOn) {
      // After a sign-on elsewhere the texts of its questions have yet to come.
      const [{ addWaitingRelative }] = await Promise.all([
        KIV.retryLoad(() => import("../../pages/profile/relatives/add-waiting.ts")),
        loadPagePhrases("profile").catch(KIV.log),
      ]);
      await addWaitingRelative(KIV, relative, goOn);
    },

    async doLogout(stay = false, alert = null, isOver = false) {
      if (!stay && !isOver) {
        const userid = KIV.getLoggedUserId();
        // Whoever leaves a device without connection is signed out all the same.
        const loading = import("../../shell/words-question.ts").catch(KIV.log);
        const cover = setTimeout(() => KIV.TM.blockLoading(), 300);
        const question = await Promise.race([loading, pause(PATIENCE)]);
        clearTimeout(cover);
        KIV.TM.unblockLoading();
        if (question && !(await question.mayLoseWork(KIV))) return false;
        // Somebody else has signed in while the question was loaded or shown.
        if (KIV.isLoggedIn() && KIV.getLoggedUserId() !== userid) return true;
      }
      if (KIV.getLoginData()) {
        KIV.TM.blockLoading();
        await (await loadSignInAnew().catch(KIV.log))?.stopSigningInAnew(KIV);
      }
      const request = { fetch_fn: "logout", loading: { enabled: true } };
      const sessionid = KIV.getSessionid();
      const leaving = KIV.ajaxRest({ ...request, bypassCheckResponse: true, handlesNoAnswer: true });
      const answer = isOver ? await Promise.race([leaving, pause(PATIENCE)]) : await leaving;
      // A slow answer must not sign out whoever has signed in since.
      if (![sessionid, undefined].includes(KIV.getSessionid())) return true;
      // Whose session has ended before is signed out as well.
      const isEnded = answer && (answer.result === "OK" || isSessionLost(answer));
      // Without an answer the device signs out by itself: whoever leaves it must not leave their data on the screen.
      if (answer && !isEnded && answer.exception !== NO_ANSWER && !isOver && KIV.isLoggedIn()) {
        const refusal = checked(KIV, answer);
        if (refusal?.msg) window.alert(textOfMarkup(refusal.msg));
        return false;
      }
      if (isOver) endSession(KIV);
      else KIV.resetSession({ isForAllClinics: true });
      // The platform may know the session still, and would go on with it at the next start.
      if (!isEnded) KIV.resetSessionCookies();
      // A request that was refused meanwhile may have led to the sign-in page, without a word why.
      const force = Boolean(alert) && KIV.getCurrentPage() === "login";
      if (!stay) KIV.changePage("login", null, { alert, force });
      return true;
    },

    async checkPasswordStored(password) {
      const stored = await KIV.getLoginDataWithPassword();
      // A phone that cannot give the password back, or never had it, cannot say that another one is wrong.
      if (!stored?.password) throw new Error("No password is stored");
      return stored.password === password;
    },
  };
}
