import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { sendLoginOtp, verifyLoginOtp } from "../../../records/user-requests.ts";
import { continueAfterSignIn } from "../../../shell/continue-after-sign-in.ts";
import { notifyResponseError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";

export interface LoginCodeState {
  /** True while a request is running. */
  loader: boolean;
  /** Unix timestamp in seconds. From then on the user can request another code. */
  resendAllowedAt: number;
  maxAttemptsReached: boolean;
  /** A typed code that got no response. The form shows it again. */
  uncheckedCode: string;
}

const loginCodeSlice = createSlice({
  name: "loginCode",
  initialState: { loader: true, resendAllowedAt: 0, maxAttemptsReached: false, uncheckedCode: "" } as LoginCodeState,
  reducers: {
    setLoader(state, { payload }: PayloadAction<boolean>) {
      state.loader = payload;
    },
    setResendAllowedAt(state, { payload }: PayloadAction<number>) {
      state.resendAllowedAt = payload;
    },
    setUncheckedCode(state, { payload }: PayloadAction<string>) {
      state.uncheckedCode = payload;
    },
    setMaxAttemptsReached(state) {
      state.maxAttemptsReached = true;
    },
  },
});
const { setLoader, setResendAllowedAt, setUncheckedCode, setMaxAttemptsReached } = loginCodeSlice.actions;

export type LoginCodeStore = PageStore<LoginCodeState>;
type LoginCodeThunk = ThunkAction<Promise<void>, LoginCodeState, unknown, UnknownAction>;

export const createLoginCodeStore = (): LoginCodeStore =>
  StoreFactory<LoginCodeState>(loginCodeSlice.getInitialState(), loginCodeSlice.reducer);

export function continueAfterLoginCode(KIV: Kiv): void {
  KIV.trigger("setDisabled", KIV.isNavigationBlocked());
  continueAfterSignIn(KIV);
}

/** Sends a code, unless the waiting time after the previous code is not over yet. So a reload sends no second code. */
export const sendOtpRequest =
  (KIV: Kiv): LoginCodeThunk =>
  async (dispatch) => {
    const resendDelay = toIntegerOrZero(
      KIV.config.getInstanceConfig("externalUserOTPValidation")?.options?.resendDelay,
    );
    const previousSentAt = KIV.getLoginCodeSentAt();
    dispatch(setLoader(true));
    dispatch(setResendAllowedAt(previousSentAt + resendDelay));
    if (previousSentAt && previousSentAt + resendDelay >= getTimestamp()) {
      dispatch(setLoader(false));
      return;
    }
    KIV.saveLoginCodeSentAt();
    dispatch(setResendAllowedAt(KIV.getLoginCodeSentAt() + resendDelay));
    try {
      await sendLoginOtp(KIV, KIV.getLoggedUserId() ?? "");
      dispatch(setUncheckedCode(""));
      KIV.execute("KIV:alert", { type: "success", msg: t("OTP Request Sent") });
    } catch (error) {
      const response = error as ResponseEnvelope;
      notifyResponseError(KIV, response, "danger");
      if (response?.exception === "VELQUIN_USER_OTP_MAX_SENDING_ATTEMPTS") dispatch(setMaxAttemptsReached());
    }
    dispatch(setLoader(false));
  };

/** Checks the code, then opens the page that the user wanted to see. */
export const otpVerification =
  (KIV: Kiv, code: string): LoginCodeThunk =>
  async (dispatch) => {
    dispatch(setLoader(true));
    KIV.execute("KIV:clearAlert");
    const requestContext = createRequestContext(KIV, { subjectName: t("KIV Login OTP Page Title") });
    try {
      await verifyLoginOtp(KIV, KIV.getLoggedUserId() ?? "", code, requestContext);
    } catch (error) {
      const response = error as ResponseEnvelope;
      dispatch(setUncheckedCode(response?.exception === NO_RESPONSE_EXCEPTION ? code : ""));
      dispatch(setLoader(false));
      notifyResponseError(KIV, response, "danger", requestContext);
      return;
    }
    // Ignores the response if the user has signed out during the request. The next sign-in requires a new code.
    if (!KIV.isLoggedIn()) return;
    KIV.completeLoginCode();
    if (requestContext.isStillOnPage()) continueAfterLoginCode(KIV);
  };
