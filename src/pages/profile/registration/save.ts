import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { type Id, isOn, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isOnTheWay, wayBack } from "../../../core/navigation/way-back.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { keepOwnCookie } from "../../../core/session/browser-session.ts";
import { ownSignIn } from "../../../core/session/insurer-portal.ts";
import { pageGlobals } from "../../../core/start/globals.ts";
import { t } from "../../../phrases/translator.ts";
import { registerSpidUser } from "../../../records/user-requests.ts";
import { extractForgotPasswordOptions, type ForgotPasswordAnswer } from "../../../services/forgot-password.ts";
import { askQuestion } from "../../../shell/question.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { anchorAfterRegistration } from "../anchor-page.ts";
import { asRecord, type FieldErrors, type FormHandle, type FormValues } from "../form/index.tsx";
import { refuse } from "../refusal.ts";
import { sendRecord } from "../saving.ts";
import { answeredOnly } from "../validation/index.ts";
import { accountInLedger, findOwnRecord, newAccount, noteKnown, oneTimeUser, oneTimeUserInLedger } from "./changes.ts";
import { type Identity, leaveExpiredSignOn, readIdentity } from "./start.ts";

/** Taken when the form is sent, for all that follows from it. */
export const awaitRegistration = (KIV: Kiv, data: FormValues): Outcome => awaitOutcome(KIV, accountInLedger(KIV, data));

/** The language that the person has chosen, when the app has to change to it. */
function languageOf(KIV: Kiv, { language }: FormValues): string | undefined {
  return language && language !== KIV.config.get("lang") ? String(language) : undefined;
}

/** Signs the new patient in, who then confirms a contact and goes on to where the way began. */
function signIn(KIV: Kiv, user: string, { password }: FormValues): void {
  const factor = KIV.config.getInstanceConfig("legacyAuthenticationFactor");
  KIV.setLastPage("reservations", "");
  const data = {
    user,
    password: String(password ?? ""),
    wait_for_requested: 1,
    ...(isOn(factor?.enabled) && { legacy_authentication_factor: "autoLoginFromRegistrationForm" }),
  };
  void KIV.LM.doLogin(data, null, null, true);
}

function goToSignIn(KIV: Kiv, data: FormValues): void {
  KIV.changePage("login", ownSignIn(KIV), { ...anchorAfterRegistration(KIV), language: languageOf(KIV, data) });
}

const unfinished = (KIV: Kiv, outcome: Outcome): false => {
  // The session that the answer has opened belongs to nobody who is still here.
  keepOwnCookie(KIV);
  outcome.tell({ type: "warning", msg: t("Kiv Registration Left") });
  return false;
};

function openOneTimeSession(
  KIV: Kiv,
  answer: ResponseEnvelope,
  data: FormValues,
  form: FormHandle,
  outcome: Outcome,
): boolean {
  const { sessionid, memberid } = (answer.return ?? {}) as { sessionid?: string; memberid?: Id };
  if (empty(sessionid) || empty(memberid)) {
    refuse(outcome, answer, form);
    return false;
  }
  if (!outcome.isHere()) return unfinished(KIV, outcome);
  const validated = Math.floor(getTimestamp());
  KIV.setSession(sessionid, { ...asRecord(data), userid: memberid, memberid, validated, onetime_user: 1 });
  const forcedPage = pageGlobals().customerConfig?.forcePageAfterLogin;
  // A link to free times has chosen already what the search would ask for, and a request to the clinic waits at the search.
  const isVisiting = ["availabilities", "search"].includes(wayBack(KIV).page);
  if (forcedPage) KIV.changePage(forcedPage);
  else if (KIV.config.isOtuPost(KIV) || isVisiting) KIV.goToAnchorPage();
  else KIV.changePage("search");
  return true;
}

/** Leads the owner of a new account on. */
function welcome(KIV: Kiv, data: FormValues, answer: ForgotPasswordAnswer = {}): void {
  const user = String(data.phone || data.email || "");
  KIV.localStorage.set({ fromRegister: user, forgotPasswordOptions: extractForgotPasswordOptions(answer) });
  if (KIV.config.isPatientValidationConfigEnabled()) signIn(KIV, user, data);
  else goToSignIn(KIV, data);
}

function refuseData(outcome: Outcome, answer: ResponseEnvelope, form: FormHandle): void {
  refuse(outcome, answer, form);
  const isFieldRefused = answer.exception === "VELQUIN_VALIDATION_ERROR" && outcome.isHere();
  if (isFieldRefused) form.showErrors((answer.return ?? {}) as FieldErrors, answer.msg);
}

/** Creates the account and leads its owner on. The form stays until that has worked. */
export async function saveNewUser(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  await makeChange(KIV, newAccount, {
    ...accountInLedger(KIV, data),
    // An earlier try, whose answer was lost, may have made it.
    send: async (outcome, before) =>
      before ? { result: "OK" } : sendRecord(KIV, KIV.request("user:entity:new"), data, form, false, outcome),
    onKnown({ state }) {
      if (state !== "made") return;
      AnalyticsSender.send(analyticsEvents.REGISTERED);
      form.markSaved();
    },
    show({ state, answer }, alert, outcome) {
      if (state === "made") welcome(KIV, data, answer as ForgotPasswordAnswer | undefined);
      else if (answer) refuseData(outcome, answer, form);
      else outcome.tell({ ...alert, ...(state === "notMade" && { tryAgain: () => form.sendAgain() }) });
    },
  });
}

/** Whoever has been here finds their visit by signing in; entered once more, they would have two records. */
async function goesOnUnsigned(KIV: Kiv, { phone, email }: FormValues): Promise<boolean> {
  const answer = await askQuestion(KIV, t("Kiv Perhaps Booked Before"), [
    { action: "goOn", label: t("Kiv Go On Unsigned") },
    { action: "signIn", label: t("Start Session") },
  ]);
  if (answer === "signIn") {
    KIV.localStorage.set("forgotPasswordOptions", { phone: String(phone || email || "") });
    KIV.changePage("login", ownSignIn(KIV));
    // Whoever signs in to see their visit begins at the link above the form.
    const { page, route } = wayBack(KIV);
    KIV.setLastPage(page, route);
  }
  return answer === "goOn";
}

/** Opens the session of somebody who comes once. */
export async function saveOneTimeUser(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  const { change, isAgain } = oneTimeUserInLedger(KIV, data);
  const page = awaitRegistration(KIV, data);
  // Asked beside the registration, the platform might know them by that very one already.
  const isKnown = !isAgain && (await noteKnown(KIV, change.data));
  // Nothing is made yet, and a question would stand over another page.
  if (!page.isHere()) return page.tell({ type: "warning", msg: t("Kiv Registration Left") });
  if (isKnown && !(await goesOnUnsigned(KIV, data))) return;
  let outcome: Outcome;
  await makeChange(KIV, oneTimeUser, {
    ...change,
    async send(awaited) {
      outcome = awaited;
      const sendAs = (person: FormValues) =>
        sendRecord(KIV, KIV.request("user:entity:new"), person, form, false, outcome);
      const userid = isAgain && (await findOwnRecord(KIV, change.data));
      const answer = userid ? await sendAs({ ...data, userid }) : undefined;
      // It may be one that the clinic gives to nobody who comes once.
      return answer?.result === "OK" || answer?.exception === NO_ANSWER ? answer : sendAs(data);
    },
    takeOver({ answer }) {
      if (!answer) return false;
      if (answer.result !== "OK") refuseData(outcome, answer, form);
      else if (openOneTimeSession(KIV, answer, data, form, outcome)) {
        AnalyticsSender.send(analyticsEvents.REGISTERED);
        form.markSaved();
      }
      return true;
    },
    show({ state }, alert, outcome) {
      outcome.tell({ ...alert, ...(state === "notMade" && { tryAgain: () => form.sendAgain() }) });
    },
  });
}

/** Creates the account of somebody whom an identity provider vouches for, and opens its first session. */
export async function saveSpidUser(
  KIV: Kiv,
  tokenid: string,
  data: FormValues,
  identity: Identity,
  form: FormHandle,
): Promise<void> {
  const outcome = awaitRegistration(KIV, data);
  // The clinic may have a record of them already.
  const answer = await registerSpidUser(KIV, tokenid, answeredOnly(data), outcome).catch(
    async (refusal?: ResponseEnvelope) => {
      AnalyticsSender.send(analyticsEvents.SIGN_ON_REGISTRATION_REFUSED, { msg: refusal?.msg });
      if (!refusal) return;
      refuse(outcome, refusal, form);
      if (refusal.exception === NO_ANSWER || !outcome.isHere()) return;
      // A sign-on is good for one account, also for one whose making was never confirmed: its owner signs on once more.
      if (!(await readIdentity(KIV, tokenid))) leaveExpiredSignOn(KIV);
      else if (refusal.exception === "VELQUIN_VALIDATION_ERROR")
        form.showErrors((refusal.return ?? {}) as FieldErrors, refusal.msg);
    },
  );
  if (!answer) return;
  AnalyticsSender.send(analyticsEvents.SIGN_ON_REGISTERED);
  form.markSaved();
  if (!outcome.isHere()) {
    keepOwnCookie(KIV);
    outcome.tell({ type: "success", msg: t("Kiv Registration Made") });
    return;
  }
  KIV.setSession(answer.sessionid, answer.return);
  // Where this window still knows the way, it knows more of it than the platform was told.
  const isWayKnown = isOnTheWay(KIV) && (!identity.forcedPage || identity.forcedPage === wayBack(KIV).page);
  const { forcedPage, forcedRoute } = isWayKnown ? {} : identity;
  if (!forcedPage) KIV.localStorage.set("fromRegister", answer.return?.phone || answer.return?.email || "");
  const ready = { type: "success" as const, msg: t("Kiv Account Ready") };
  if (KIV.isValidationEnabled() && !KIV.isLoggedUserValidated()) {
    KIV.changePage("login", "vcode", forcedPage ? { anchor: { page: forcedPage, route: forcedRoute } } : {});
  } else if (isWayKnown) {
    // To the time that was chosen before, or wherever else an account was asked for.
    KIV.goToAnchorPage(ready, "search");
  } else {
    // A sign-on is good for one account: going back to it would only say so.
    KIV.changePage(forcedPage ?? "search", forcedPage && forcedRoute, { alert: ready, replace: true });
  }
}
