import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute, hasReturnRoute } from "../../../core/navigation/return-route.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import { type Id, isFlagOn, type ResponseEnvelope } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { restoreSessionCookie } from "../../../core/session/browser-session.ts";
import { getClinicSignInRoute } from "../../../core/session/insurer-portal.ts";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { registerSpidUser } from "../../../records/user-requests.ts";
import { extractForgotPasswordOptions, type ForgotPasswordResponse } from "../../../services/forgot-password.ts";
import { showChoiceDialog } from "../../../shell/choice-dialog.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type FieldErrors, type FormHandle, type FormValues, toUserRecord } from "../form/index.tsx";
import { showRegistrationError } from "../registration-error.ts";
import { getDefaultReturnPageOptions } from "../return-page.ts";
import { sendUserRecord } from "../save-profile.ts";
import { removeBlankValues } from "../validation/index.ts";
import {
  deleteExternalSignIn,
  type ExternalIdentity,
  fetchIdentityData,
  leaveExpiredSignIn,
} from "./external-identity.ts";
import {
  addSimilarRecordId,
  createNewAccountChangeOptions,
  createOneTimeUserChangeOptions,
  findRecordOfPreviousAttempt,
  newAccountChange,
  oneTimeUserChange,
} from "./registration-changes.ts";

/**
 * Creates the request context of a registration. Call this when the user submits the form, because the context later
 * checks whether the user has left the page since.
 */
export const createRegistrationRequestContext = (KIV: Kiv, data: FormValues): RequestContext =>
  createRequestContext(KIV, createNewAccountChangeOptions(KIV, data));

/** Returns the chosen language if it differs from the current one. */
function getNewLanguage(KIV: Kiv, { language }: FormValues): string | undefined {
  return language && language !== KIV.config.get("lang") ? String(language) : undefined;
}

/** Signs in the new user, who may then have to verify a contact. */
function signInNewUser(KIV: Kiv, user: string, { password }: FormValues): void {
  const authenticationFactor = KIV.config.getInstanceConfig("legacyAuthenticationFactor");
  KIV.setLastPage("reservations", "");
  const data = {
    user,
    password: String(password ?? ""),
    wait_for_requested: 1,
    ...(isFlagOn(authenticationFactor?.enabled) && { legacy_authentication_factor: "autoLoginFromRegistrationForm" }),
  };
  void KIV.LM.doLogin(data, null, null, true);
}

function openSignIn(KIV: Kiv, data: FormValues): void {
  KIV.changePage("login", getClinicSignInRoute(KIV), {
    ...getDefaultReturnPageOptions(KIV),
    language: getNewLanguage(KIV, data),
  });
}

const handleLeftRegistration = (KIV: Kiv, requestContext: RequestContext): false => {
  // Restores the previous session cookie, because the response has set a new one, but the user has left the page.
  restoreSessionCookie(KIV);
  requestContext.notify({ type: "warning", msg: t("Kiv Registration Left") });
  return false;
};

function openOneTimeSessionAndLeavePage(
  KIV: Kiv,
  response: ResponseEnvelope,
  data: FormValues,
  form: FormHandle,
  requestContext: RequestContext,
): boolean {
  const { sessionid, memberid } = (response.return ?? {}) as { sessionid?: string; memberid?: Id };
  if (empty(sessionid) || empty(memberid)) {
    showRegistrationError(requestContext, response, form);
    return false;
  }
  if (!requestContext.isStillOnPage()) return handleLeftRegistration(KIV, requestContext);
  const validated = Math.floor(getTimestamp());
  KIV.setSession(sessionid, { ...toUserRecord(data), userid: memberid, memberid, validated, onetime_user: 1 });
  const forcedPage = getPageGlobals().customerConfig?.forcePageAfterLogin;
  // Returns to the page that required the registration, such as the chosen slot, instead of starting a new search.
  const shouldReturn = ["availabilities", "search"].includes(getReturnRoute(KIV).page);
  if (forcedPage) KIV.changePage(forcedPage);
  else if (KIV.config.isOtuPost(KIV) || shouldReturn) KIV.goToAnchorPage();
  else KIV.changePage("search");
  return true;
}

/** Signs in the new user if the form has asked for a password. Otherwise opens the sign-in page. */
function continueAfterRegistration(KIV: Kiv, data: FormValues, response: ForgotPasswordResponse = {}): void {
  const username = String(data.phone || data.email || "");
  KIV.localStorage.set({ fromRegister: username, forgotPasswordOptions: extractForgotPasswordOptions(response) });
  if (KIV.config.isPatientValidationConfigEnabled()) signInNewUser(KIV, username, data);
  else openSignIn(KIV, data);
}

function showErrorAndMarkFields(requestContext: RequestContext, response: ResponseEnvelope, form: FormHandle): void {
  showRegistrationError(requestContext, response, form);
  const hasFieldErrors = response.exception === "VELQUIN_VALIDATION_ERROR" && requestContext.isStillOnPage();
  if (hasFieldErrors) form.showErrors((response.return ?? {}) as FieldErrors, response.msg);
}

/** Creates an account and signs the user in. Keeps the draft of the form until the account exists. */
export async function saveNewUser(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  await submitChange(KIV, newAccountChange, {
    ...createNewAccountChangeOptions(KIV, data),
    // `existingAccount` is set if a previous attempt without response has created the account.
    send: async (requestContext, existingAccount) =>
      existingAccount
        ? { result: "OK" }
        : sendUserRecord(KIV, KIV.request("user:entity:new"), data, form, false, requestContext),
    onOutcomeKnown({ state }) {
      if (state !== "made") return;
      AnalyticsSender.send(ANALYTICS_EVENTS.REGISTERED);
      form.markSaved();
    },
    show({ state, response }, alert, requestContext) {
      if (state === "made") continueAfterRegistration(KIV, data, response as ForgotPasswordResponse | undefined);
      else if (response) showErrorAndMarkFields(requestContext, response, form);
      else requestContext.notify({ ...alert, ...(state === "notMade" && { retry: () => form.sendAgain() }) });
    },
  });
}

/** Asks known visitors whether they want to sign in instead. Registering again would create a second record. */
async function confirmContinueWithoutSignIn(KIV: Kiv, { phone, email }: FormValues): Promise<boolean> {
  const clickedAction = await showChoiceDialog(KIV, t("Kiv Perhaps Booked Before"), [
    { action: "goOn", label: t("Kiv Go On Unsigned") },
    { action: "signIn", label: t("Start Session") },
  ]);
  if (clickedAction === "signIn") {
    KIV.localStorage.set("forgotPasswordOptions", { phone: String(phone || email || "") });
    KIV.changePage("login", getClinicSignInRoute(KIV));
    // After this sign-in, the page opens that the user wanted to visit.
    const { page, route } = getReturnRoute(KIV);
    KIV.setLastPage(page, route);
  }
  return clickedAction === "goOn";
}

/** Registers a one-time user and opens the session. */
export async function registerAsOneTimeUser(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  const { change, isRetry } = createOneTimeUserChangeOptions(KIV, data);
  const formRequestContext = createRegistrationRequestContext(KIV, data);
  // Looks for similar records before the registration. Afterwards, the search would find the new record itself.
  const isKnownPerson = !isRetry && (await addSimilarRecordId(KIV, change.data));
  // Only shows an alert if the visitor has left the page, because a dialog would cover another page.
  if (!formRequestContext.isStillOnPage())
    return formRequestContext.notify({ type: "warning", msg: t("Kiv Registration Left") });
  if (isKnownPerson && !(await confirmContinueWithoutSignIn(KIV, data))) return;
  let requestContext: RequestContext;
  await submitChange(KIV, oneTimeUserChange, {
    ...change,
    async send(sendContext) {
      requestContext = sendContext;
      const sendPerson = (person: FormValues) =>
        sendUserRecord(KIV, KIV.request("user:entity:new"), person, form, false, requestContext);
      const userid = isRetry && (await findRecordOfPreviousAttempt(KIV, change.data));
      const response = userid ? await sendPerson({ ...data, userid }) : undefined;
      // The platform may refuse to reuse the existing record. The user is then registered without it.
      return response?.result === "OK" || response?.exception === NO_RESPONSE_EXCEPTION ? response : sendPerson(data);
    },
    continueWithResult({ response }) {
      if (!response) return false;
      if (response.result !== "OK") showErrorAndMarkFields(requestContext, response, form);
      else if (openOneTimeSessionAndLeavePage(KIV, response, data, form, requestContext)) {
        AnalyticsSender.send(ANALYTICS_EVENTS.REGISTERED);
        form.markSaved();
      }
      return true;
    },
    show({ state }, alert, requestContext) {
      requestContext.notify({ ...alert, ...(state === "notMade" && { retry: () => form.sendAgain() }) });
    },
  });
}

/** Creates the account of a user from an external identity provider, and opens its session. */
export async function registerExternalUser(
  KIV: Kiv,
  tokenid: string,
  data: FormValues,
  identity: ExternalIdentity,
  form: FormHandle,
): Promise<void> {
  const requestContext = createRegistrationRequestContext(KIV, data);
  // Leaves out empty values, because the clinic may have a record of this user already.
  const registered = await registerSpidUser(KIV, tokenid, removeBlankValues(data), requestContext).catch(
    async (refusal?: ResponseEnvelope) => {
      AnalyticsSender.send(ANALYTICS_EVENTS.EXTERNAL_REGISTRATION_REFUSED, { msg: refusal?.msg });
      if (!refusal) return;
      showRegistrationError(requestContext, refusal, form);
      if (refusal.exception === NO_RESPONSE_EXCEPTION || !requestContext.isStillOnPage()) return;
      if (refusal.exception === "VELQUIN_VALIDATION_ERROR")
        form.showErrors((refusal.return ?? {}) as FieldErrors, refusal.msg);
      // Each external sign-in can create only one account. If it is used up, the user has to sign in there again.
      else if (!(await fetchIdentityData(KIV, tokenid))) leaveExpiredSignIn(KIV);
    },
  );
  if (!registered) return;
  AnalyticsSender.send(ANALYTICS_EVENTS.EXTERNAL_USER_REGISTERED);
  form.markSaved();
  deleteExternalSignIn(KIV);
  if (!requestContext.isStillOnPage()) {
    restoreSessionCookie(KIV);
    requestContext.notify({ type: "success", msg: t("Kiv Registration Made") });
    return;
  }
  KIV.setSession(registered.sessionid, { ...registered.return, session: registered.session });
  // Uses the return route, unless `identity` requires another page. If both lead to the same page, uses the return
  // route, because it contains more details.
  const isReturnRouteKnown =
    hasReturnRoute(KIV) && (!identity.forcedPage || identity.forcedPage === getReturnRoute(KIV).page);
  const { forcedPage, forcedRoute } = isReturnRouteKnown ? {} : identity;
  if (!forcedPage) KIV.localStorage.set("fromRegister", registered.return?.phone || registered.return?.email || "");
  const successAlert = { type: "success" as const, msg: t("Kiv Account Ready") };
  if (KIV.isValidationEnabled() && !KIV.isLoggedUserValidated()) {
    KIV.changePage("login", "vcode", forcedPage ? { anchor: { page: forcedPage, route: forcedRoute } } : {});
  } else if (isReturnRouteKnown) {
    // Returns to the chosen slot, or to another page that required an account.
    KIV.goToAnchorPage(successAlert, "search");
  } else {
    // Replaces this page in the history, because the external sign-in cannot be used again.
    KIV.changePage(forcedPage ?? "search", forcedPage && forcedRoute, { alert: successAlert, replace: true });
  }
}
