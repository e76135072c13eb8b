import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute, saveReturnRoute } from "../../../core/navigation/return-route.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { restoreSessionCookie } from "../../../core/session/browser-session.ts";
import { loadPendingFamilyMember } from "../../../core/storage/pending-family-member.ts";
import { getUserInfoFieldDescriptor } from "../../../records/user-info-field.ts";
import { extractForgotPasswordOptions, getPageAfterPasswordReset } from "../../../services/forgot-password.ts";
import { notifyResponseError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger, toIntegerOrZero } from "../../../utilities/numbers.ts";
import { type RecoveryResponse, requestForgotPassword, validateForgotOtp } from "../requests.ts";
import { openSignInWithMessage } from "../single-sign-on/open-sign-in.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    externalUserForgotPasswordOTP: {
      /**
       * The additional field that identifies one of several people with the same username: 0 last name, 1 email, 2
       * identity number, 3 birthday.
       */
      additionalDataToRequest?: number | string;
      otpOptions?: { resendDelayInSeconds?: number | string; digitsLength?: number | string };
    };
  }
}

export type RecoveryView =
  "FORGOT_INITIAL_VIEW" | "FORGOT_VCODE_VIEW" | "FORGOT_MAX_ATTEMPTS_VIEW" | "FORGOT_USER_BLOCKED_VIEW";

export interface RecoveryState {
  view: RecoveryView;
  /** True while a request is running. */
  isPending: boolean;
  username: string;
  /** The clinic has no account with this username. */
  isUserUnknown?: boolean;
  /** An additional field, shown only if the platform asks for it. */
  additionalField: { show: boolean; type: number; placeholder: string; key: string; value: string | null };
  /** True if the code was sent by text message, false if by email. */
  isSentBySms: boolean;
  /** Timestamp in milliseconds. From then on the user can request another code. */
  resendAllowedAt: number;
  /**
   * True if there was no response to the last code. The platform may have accepted the code, and would then reject it
   * the next time.
   */
  isCodeResultUnknown?: boolean;
  /** The code that got no response. The form shows it again. */
  uncheckedCode?: string;
  /** Result of the last code, and the remaining attempts. */
  attempt: { isWrong: boolean; left: number };
}

const recoverySlice = createSlice({
  name: "recovery",
  initialState: {} as RecoveryState,
  reducers: {
    updateRecovery: (state, { payload }: PayloadAction<Partial<RecoveryState>>) => ({ ...state, ...payload }),
    updateAdditionalField(state, { payload }: PayloadAction<Partial<RecoveryState["additionalField"]>>) {
      Object.assign(state.additionalField, payload);
    },
  },
});
const { updateRecovery, updateAdditionalField } = recoverySlice.actions;

export type RecoveryStore = PageStore<RecoveryState>;
type RecoveryThunk = ThunkAction<Promise<void>, RecoveryState, unknown, UnknownAction>;

/** Storage key of the current step, so that the recovery continues after a reload. The code is not saved. */
const RECOVERY_STORAGE_KEY = "passwordRecovery";
const RECOVERY_MAX_AGE_MS = 900_000;
export type SavedRecovery = Partial<RecoveryState> & { savedAt?: number };

/** Returns whether the clinic sends codes. Other clinics send a new password. */
export const isCodeRecoveryEnabled = (KIV: Kiv): boolean =>
  Boolean(KIV.config.getInstanceConfig("externalUserForgotPasswordOTP"));
const getRecoverySettings = (KIV: Kiv) => KIV.config.getInstanceConfig("externalUserForgotPasswordOTP") ?? {};
/** Returns 6 if the clinic's settings contain no length. Otherwise the form would have no input. */
export const getCodeLength = (KIV: Kiv): number =>
  toIntegerOrZero(getRecoverySettings(KIV).otpOptions?.digitsLength) || 6;
const getResendAllowedAt = (KIV: Kiv): number =>
  Date.now() + toIntegerOrZero(getRecoverySettings(KIV).otpOptions?.resendDelayInSeconds) * 1000;

/**
 * Loads the step of a recently interrupted recovery. Returns an empty object, and deletes the saved step, if it is too
 * old or belongs to another username.
 */
function loadInterruptedRecovery(KIV: Kiv, username: string | undefined): Partial<RecoveryState> {
  const { savedAt = 0, ...state } = KIV.localStorage.get(RECOVERY_STORAGE_KEY) ?? {};
  const isFresh = Date.now() - savedAt < RECOVERY_MAX_AGE_MS;
  if (isFresh && (username === undefined || username === state.username)) return state;
  KIV.localStorage.unset(RECOVERY_STORAGE_KEY);
  return {};
}

/** Creates the store. Continues a recovery that a reload or the Back button has interrupted. */
export function createForgotStore(KIV: Kiv, username?: string): RecoveryStore {
  const type = toInteger(getRecoverySettings(KIV).additionalDataToRequest);
  const { name: key, placeholder } = getUserInfoFieldDescriptor(KIV, type);
  const state: RecoveryState = {
    view: "FORGOT_INITIAL_VIEW",
    isPending: false,
    username: "",
    additionalField: { show: false, type, placeholder, key, value: null },
    isSentBySms: false,
    resendAllowedAt: 0,
    attempt: { isWrong: false, left: 0 },
    ...loadInterruptedRecovery(KIV, username),
  };
  return StoreFactory<RecoveryState>(state, recoverySlice.reducer);
}

/** Shows a step and saves it for a reload. */
const showAndSaveRecoveryView =
  (KIV: Kiv, view: RecoveryView): ThunkAction<void, RecoveryState, unknown, UnknownAction> =>
  (dispatch, getState) => {
    dispatch(updateRecovery({ view }));
    // Saves nothing for a blocked account, because only the platform knows when the block ends, and nothing on a kiosk,
    // because the next visitor could read the username.
    if (view === "FORGOT_USER_BLOCKED_VIEW" || KIV.isKioskKiv()) {
      KIV.localStorage.unset(RECOVERY_STORAGE_KEY);
      return;
    }
    const { username, additionalField, isSentBySms, resendAllowedAt, isCodeResultUnknown } = getState();
    KIV.localStorage.set(RECOVERY_STORAGE_KEY, {
      view,
      username,
      additionalField,
      isSentBySms,
      resendAllowedAt,
      isCodeResultUnknown,
      savedAt: Date.now(),
    });
  };

/** Opens the sign-in page, which shows how the new password was sent. */
function openSignInAfterPasswordSent(KIV: Kiv, response: RecoveryResponse, username: string): void {
  openSignInWithMessage(KIV, { ...extractForgotPasswordOptions(response), phone: username });
}

const viewsByException: Record<string, RecoveryView | undefined> = {
  VELQUIN_FORGOT_PASSWORD_WAITING: "FORGOT_VCODE_VIEW",
  VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS: "FORGOT_MAX_ATTEMPTS_VIEW",
  VELQUIN_USER_TEMPORARY_BLOCKED: "FORGOT_USER_BLOCKED_VIEW",
};

function notifySendingError(KIV: Kiv, response: ResponseEnvelope, requestContext: RequestContext): void {
  switch (response?.exception) {
    case "VELQUIN_FORGOT_PASSWORD_WAITING":
      requestContext.notify({ type: "warning", msg: t("KIV New Vcode Sent Waiting") });
      break;
    case "VELQUIN_FORGOT_PASSWORD_DUPLICATED":
      requestContext.notify({ type: "danger", msg: t("KIV Forgot User Not Retrieved") });
      break;
    case "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND":
      notifyResponseError(KIV, response, "warning", requestContext);
      break;
    default:
      notifyResponseError(KIV, response, "danger", requestContext);
  }
}

/**
 * Requests a code for the given username, or a new password if the clinic sends no codes. Without a username, requests
 * another code for the previous one.
 */
export const forgotPassword =
  (KIV: Kiv, name?: string, additionalValue: string | null = null): RecoveryThunk =>
  async (dispatch, getState) => {
    if (name !== undefined) {
      dispatch(updateRecovery({ username: name }));
      dispatch(updateAdditionalField({ value: additionalValue }));
    }
    dispatch(updateRecovery({ isPending: true, isUserUnknown: false }));
    KIV.execute("KIV:clearAlert");
    const { username, additionalField } = getState();
    const requestContext = createRequestContext(KIV, { subjectName: t("Password Recovery Title") });
    try {
      const response = await requestForgotPassword(KIV, username, additionalField, requestContext);
      const isBooking = !empty(KIV.localStorage.get("last_availabilities_searched"));
      AnalyticsSender.send(
        isBooking ? ANALYTICS_EVENTS.PASSWORD_RECOVERY_WHILE_BOOKING : ANALYTICS_EVENTS.PASSWORD_RECOVERY,
      );
      if (empty(response.is_new_otp_flow)) {
        if (requestContext.isStillOnPage()) openSignInAfterPasswordSent(KIV, response, username);
        return;
      }
      dispatch(
        updateRecovery({
          isSentBySms: !empty(response.sms),
          resendAllowedAt: getResendAllowedAt(KIV),
          isCodeResultUnknown: false,
          uncheckedCode: "",
          attempt: { isWrong: false, left: 0 },
        }),
      );
      dispatch(showAndSaveRecoveryView(KIV, "FORGOT_VCODE_VIEW"));
      // Notifies the user about a repeated code. The first code needs a message only if the user has left the page,
      // because otherwise the next step says that the code was sent.
      if (name === undefined) requestContext.notify({ type: "success", msg: t("KIV New Vcode Sent Success") });
      else if (!requestContext.isStillOnPage())
        requestContext.notify({ type: "success", msg: t("KIV New Vcode Sent Success: the first") });
    } catch (error) {
      const response = error as ResponseEnvelope;
      const view = viewsByException[response?.exception ?? ""];
      dispatch(updateRecovery({ isUserUnknown: response?.exception === "VELQUIN_FORGOT_PASSWORD_USER_NOT_FOUND" }));
      if (view) {
        dispatch(updateRecovery({ resendAllowedAt: getResendAllowedAt(KIV) }));
        dispatch(showAndSaveRecoveryView(KIV, view));
      }
      if (response?.exception === "VELQUIN_FORGOT_PASSWORD_MISSING_DATA")
        dispatch(updateAdditionalField({ show: true }));
      else if (!view || view === "FORGOT_VCODE_VIEW") notifySendingError(KIV, response, requestContext);
    }
    dispatch(updateRecovery({ isPending: false }));
  };

/**
 * Signs in with the code. Then opens the page that the user wanted to see before the recovery, or the page that sets a
 * new password.
 */
export const verifyForgotCode =
  (KIV: Kiv, code: string): RecoveryThunk =>
  async (dispatch, getState) => {
    dispatch(updateRecovery({ isPending: true }));
    KIV.execute("KIV:clearAlert");
    const { username, additionalField } = getState();
    const requestContext = createRequestContext(KIV, { subjectName: t("Password Recovery Title") });
    try {
      const response = await validateForgotOtp(KIV, username, additionalField, code, requestContext);
      const { sessionid, session, return: user = {} } = response;
      KIV.localStorage.unset(RECOVERY_STORAGE_KEY);
      if (!requestContext.isStillOnPage()) {
        // Does not sign in a user who has left the page, because that would be unexpected.
        restoreSessionCookie(KIV);
        requestContext.notify({ type: "warning", msg: t("Kiv Forgot Left") });
        return;
      }
      const nextPage = getPageAfterPasswordReset(KIV);
      const name = String(user.phone || user.email || username);
      KIV.setSession(sessionid, { ...user, session, sessionid }, { sessionid, user: name });
      // Adds the family member whom the user has entered before the sign-in, and then opens the next page.
      const familyMember = loadPendingFamilyMember(KIV);
      if (familyMember) {
        const previousReturnRoute = getReturnRoute(KIV);
        saveReturnRoute(KIV, nextPage);
        KIV.LM.saveFamilyAfterLogin(familyMember, () => {
          saveReturnRoute(KIV, previousReturnRoute);
          KIV.changePage(nextPage.page, nextPage.route);
        });
      } else {
        KIV.changePage(nextPage.page, nextPage.route);
      }
    } catch (error) {
      const response = error as ResponseEnvelope<{ left_attempts?: number | string }>;
      const exception = response?.exception;
      const isWrong = exception === "VELQUIN_FORGOT_PASSWORD_FAILED";
      const uncheckedCode = exception === NO_RESPONSE_EXCEPTION ? code : "";
      const attempt = { isWrong, left: toIntegerOrZero(response?.return?.left_attempts) };
      dispatch(updateRecovery({ isPending: false, attempt, uncheckedCode }));
      if (exception === NO_RESPONSE_EXCEPTION) {
        dispatch(updateRecovery({ isCodeResultUnknown: true }));
        dispatch(showAndSaveRecoveryView(KIV, "FORGOT_VCODE_VIEW"));
      }
      const isCodeUsed =
        exception === "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" &&
        getState().isCodeResultUnknown &&
        requestContext.isStillOnPage();
      if (isCodeUsed) {
        // Requests a new code. The platform has accepted the previous code, but the response was lost, and the code
        // cannot be used again.
        dispatch(updateRecovery({ isCodeResultUnknown: false }));
        await dispatch(forgotPassword(KIV));
      } else if (exception === "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS") {
        dispatch(updateRecovery({ resendAllowedAt: getResendAllowedAt(KIV) }));
        dispatch(showAndSaveRecoveryView(KIV, "FORGOT_MAX_ATTEMPTS_VIEW"));
      } else if (!isWrong) {
        notifyResponseError(KIV, response, "danger", requestContext);
      } else if (!requestContext.isStillOnPage()) {
        requestContext.notify({ type: "danger", msg: t("KIV Wrong Vcode Inserted") });
      }
    }
  };
