import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { waitingRelative } from "../../../core/memory/waiting-relative.ts";
import { setWayBack, wayBack } from "../../../core/navigation/way-back.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { keepOwnCookie } from "../../../core/session/browser-session.ts";
import { t } from "../../../phrases/translator.ts";
import { getUserInfoFieldDescriptor } from "../../../records/user-info-field.ts";
import { extractForgotPasswordOptions, pageToReturnTo } from "../../../services/forgot-password.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber, wholeOrZero } from "../../../utilities/numbers.ts";
import { type RecoverySent, requestForgotPassword, validateForgotOtp } from "../requests.ts";
import { tellOnSignIn } from "../single-sign-on/portal.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    externalUserForgotPasswordOTP: {
      /** What is asked for where a name belongs to several people: 0 the last name, 1 e-mail, 2 document, 3 birthday. */
      additionalDataToRequest?: number | string;
      otpOptions?: { resendDelayInSeconds?: number | string; digitsLength?: number | string };
    };
  }
}

export type RecoveryView =
  "FORGOT_INITIAL_VIEW" | "FORGOT_VCODE_VIEW" | "FORGOT_MAX_ATTEMPTS_VIEW" | "FORGOT_USER_BLOCKED_VIEW";

export interface RecoveryState {
  view: RecoveryView;
  /** A request is on its way. */
  isPending: boolean;
  username: string;
  /** The clinic knows nobody of this name, who may never have had an account. */
  isUnknown?: boolean;
  /** The second datum, once the platform has asked for it. */
  additionalField: { show: boolean; type: number; placeholder: string; key: string; value: string | null };
  /** The code went by text message, not by e-mail. */
  isSentBySms: boolean;
  /** In ms: when another code may be asked for. */
  resendAt: number;
  /** The answer to a code was lost: the platform may have taken it, and then refuses it from now on. */
  isUnsure?: boolean;
  /** That code, so that nobody has to type it again. */
  unanswered?: string;
  /** How the platform took the last code. */
  attempt: { isWrong: boolean; left: number };
}

const slice = createSlice({
  name: "recovery",
  initialState: {} as RecoveryState,
  reducers: {
    changed: (state, { payload }: PayloadAction<Partial<RecoveryState>>) => ({ ...state, ...payload }),
    additionalFieldChanged(state, { payload }: PayloadAction<Partial<RecoveryState["additionalField"]>>) {
      Object.assign(state.additionalField, payload);
    },
  },
});
const { changed, additionalFieldChanged } = slice.actions;

export type RecoveryStore = PageStore<RecoveryState>;
type Operation = ThunkAction<Promise<void>, RecoveryState, unknown, UnknownAction>;

/** The step at which a reload finds the person again. It holds no code. */
const KEPT = "passwordRecovery";
const KEPT_MS = 900_000;
export type KeptRecovery = Partial<RecoveryState> & { leftAt?: number };

/** Others send a new password. */
export const sendsCodes = (KIV: Kiv): boolean => Boolean(KIV.config.getInstanceConfig("externalUserForgotPasswordOTP"));
const options = (KIV: Kiv) => KIV.config.getInstanceConfig("externalUserForgotPasswordOTP") ?? {};
/** Most clinics send six digits; one that does not say how many must not leave the person without a field. */
export const codeLength = (KIV: Kiv): number => wholeOrZero(options(KIV).otpOptions?.digitsLength) || 6;
const nextSending = (KIV: Kiv): number =>
  Date.now() + wholeOrZero(options(KIV).otpOptions?.resendDelayInSeconds) * 1000;

/** The step at which the recovery of this name, or of any when none is given, was left a moment ago. */
function interruptedStep(KIV: Kiv, username: string | undefined): Partial<RecoveryState> {
  const { leftAt = 0, ...state } = KIV.localStorage.get(KEPT) ?? {};
  const isFresh = Date.now() - leftAt < KEPT_MS;
  if (isFresh && (username === undefined || username === state.username)) return state;
  KIV.localStorage.unset(KEPT);
  return {};
}

/** Begins with the name, or goes on where a reload or the way back has interrupted the recovery. */
export function createForgotStore(KIV: Kiv, username?: string): RecoveryStore {
  const type = wholeNumber(options(KIV).additionalDataToRequest);
  const { name: key, placeholder } = getUserInfoFieldDescriptor(KIV, type);
  const state: RecoveryState = {
    view: "FORGOT_INITIAL_VIEW",
    isPending: false,
    username: "",
    additionalField: { show: false, type, placeholder, key, value: null },
    isSentBySms: false,
    resendAt: 0,
    attempt: { isWrong: false, left: 0 },
    ...interruptedStep(KIV, username),
  };
  return StoreFactory<RecoveryState>(state, slice.reducer);
}

/** Shows the step and keeps it for a reload. */
const openView =
  (KIV: Kiv, view: RecoveryView): ThunkAction<void, RecoveryState, unknown, UnknownAction> =>
  (dispatch, getState) => {
    dispatch(changed({ view }));
    // Whether an account is still blocked, only the platform knows. At a kiosk the next visitor must not read the name.
    if (view === "FORGOT_USER_BLOCKED_VIEW" || KIV.isKioskKiv()) {
      KIV.localStorage.unset(KEPT);
      return;
    }
    const { username, additionalField, isSentBySms, resendAt, isUnsure } = getState();
    KIV.localStorage.set(KEPT, {
      view,
      username,
      additionalField,
      isSentBySms,
      resendAt,
      isUnsure,
      leftAt: Date.now(),
    });
  };

/** Clinics that send new passwords in place of codes tell about them on the sign-in page. */
function explainOnSignIn(KIV: Kiv, answer: RecoverySent, username: string): void {
  tellOnSignIn(KIV, { ...extractForgotPasswordOptions(answer), phone: username });
}

/** Refusals that are a step of their own. */
const refusedViews: Record<string, RecoveryView | undefined> = {
  VELQUIN_FORGOT_PASSWORD_WAITING: "FORGOT_VCODE_VIEW",
  VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS: "FORGOT_MAX_ATTEMPTS_VIEW",
  VELQUIN_USER_TEMPORARY_BLOCKED: "FORGOT_USER_BLOCKED_VIEW",
};

/** What else the person is told when no code was sent. */
function tellSendingRefusal(KIV: Kiv, answer: ResponseEnvelope, outcome: Outcome): void {
  switch (answer?.exception) {
    case "VELQUIN_FORGOT_PASSWORD_WAITING":
      outcome.tell({ type: "warning", msg: t("KIV New Vcode Sent Waiting") });
      break;
    case "VELQUIN_FORGOT_PASSWORD_DUPLICATED":
      outcome.tell({ type: "danger", msg: t("KIV Forgot User Not Retrieved") });
      break;
    case "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND":
      tellRefusal(KIV, answer, "warning", outcome);
      break;
    default:
      tellRefusal(KIV, answer, "danger", outcome);
  }
}

/** Asks for a code: for the given name, or once more for the one before. */
export const forgotPassword =
  (KIV: Kiv, name?: string, datum: string | null = null): Operation =>
  async (dispatch, getState) => {
    if (name !== undefined) {
      dispatch(changed({ username: name }));
      dispatch(additionalFieldChanged({ value: datum }));
    }
    dispatch(changed({ isPending: true, isUnknown: false }));
    KIV.execute("KIV:clearAlert");
    const { username, additionalField } = getState();
    const outcome = awaitOutcome(KIV, { about: t("Password Recovery Title") });
    try {
      const answer = await requestForgotPassword(KIV, username, additionalField, outcome);
      const isBooking = !empty(KIV.localStorage.get("last_availabilities_searched"));
      AnalyticsSender.send(
        isBooking ? analyticsEvents.PASSWORD_RECOVERY_WHILE_BOOKING : analyticsEvents.PASSWORD_RECOVERY,
      );
      if (empty(answer.is_new_otp_flow)) {
        if (outcome.isHere()) explainOnSignIn(KIV, answer, username);
        return;
      }
      dispatch(
        changed({
          isSentBySms: !empty(answer.sms),
          resendAt: nextSending(KIV),
          isUnsure: false,
          unanswered: "",
          attempt: { isWrong: false, left: 0 },
        }),
      );
      dispatch(openView(KIV, "FORGOT_VCODE_VIEW"));
      // The next step says by itself that a first code was sent.
      if (name === undefined) outcome.tell({ type: "success", msg: t("KIV New Vcode Sent Success") });
      else if (!outcome.isHere()) outcome.tell({ type: "success", msg: t("KIV New Vcode Sent Success: the first") });
    } catch (refusal) {
      const answer = refusal as ResponseEnvelope;
      const view = refusedViews[answer?.exception ?? ""];
      dispatch(changed({ isUnknown: answer?.exception === "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND" }));
      if (view) {
        dispatch(changed({ resendAt: nextSending(KIV) }));
        dispatch(openView(KIV, view));
      }
      if (answer?.exception === "VELQUIN_FORGOT_PASSWORD_MISSING_DATA")
        dispatch(additionalFieldChanged({ show: true }));
      else if (!view || view === "FORGOT_VCODE_VIEW") tellSendingRefusal(KIV, answer, outcome);
    }
    dispatch(changed({ isPending: false }));
  };

/** Signs in with the code and leads to where a new password is chosen. */
export const verifyForgotCode =
  (KIV: Kiv, code: string): Operation =>
  async (dispatch, getState) => {
    dispatch(changed({ isPending: true }));
    KIV.execute("KIV:clearAlert");
    const { username, additionalField } = getState();
    const outcome = awaitOutcome(KIV, { about: t("Password Recovery Title") });
    try {
      const answer = await validateForgotOtp(KIV, username, additionalField, code, outcome);
      const { sessionid, session, return: user = {} } = answer;
      KIV.localStorage.unset(KEPT);
      if (!outcome.isHere()) {
        // Whoever has gone on is not signed in behind their back.
        keepOwnCookie(KIV);
        outcome.tell({ type: "warning", msg: t("Kiv Forgot Left") });
        return;
      }
      const target = pageToReturnTo(KIV);
      const name = String(user.phone || user.email || username);
      KIV.setSession(sessionid, { ...user, session, sessionid }, { sessionid, user: name });
      // A relative who waits for the parent to sign in has waited for this sign-in too.
      const relative = waitingRelative(KIV);
      if (relative) {
        const before = wayBack(KIV);
        setWayBack(KIV, target);
        KIV.LM.saveFamilyAfterLogin(relative, () => {
          setWayBack(KIV, before);
          KIV.changePage(target.page, target.route);
        });
      } else {
        KIV.changePage(target.page, target.route);
      }
    } catch (refusal) {
      const answer = refusal as ResponseEnvelope<{ left_attempts?: number | string }>;
      const exception = answer?.exception;
      const isWrong = exception === "VELQUIN_FORGOT_PASSWORD_FAILED";
      const unanswered = exception === NO_ANSWER ? code : "";
      const attempt = { isWrong, left: wholeOrZero(answer?.return?.left_attempts) };
      dispatch(changed({ isPending: false, attempt, unanswered }));
      if (exception === NO_ANSWER) {
        dispatch(changed({ isUnsure: true }));
        dispatch(openView(KIV, "FORGOT_VCODE_VIEW"));
      }
      const isUsed = exception === "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" && getState().isUnsure && outcome.isHere();
      if (isUsed) {
        // Not too many attempts, but one that has arrived: only another code helps.
        dispatch(changed({ isUnsure: false }));
        await dispatch(forgotPassword(KIV));
      } else if (exception === "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS") {
        dispatch(changed({ resendAt: nextSending(KIV) }));
        dispatch(openView(KIV, "FORGOT_MAX_ATTEMPTS_VIEW"));
      } else if (!isWrong) {
        tellRefusal(KIV, answer, "danger", outcome);
      } else if (!outcome.isHere()) {
        outcome.tell({ type: "danger", msg: t("KIV Wrong Vcode Inserted") });
      }
    }
  };
