import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { sendLoginOtp, verifyLoginOtp } from "../../../records/user-requests.ts";
import { goOn } from "../../../shell/go-on.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";

export interface LoginCodeState {
  /** A request is on its way. */
  loader: boolean;
  /** Unix seconds from which another code may be asked for. */
  resendFrom: number;
  maxAttemptsReached: boolean;
  /** What was typed, while nobody knows whether it is right. */
  unanswered: string;
}

const slice = createSlice({
  name: "loginCode",
  initialState: { loader: true, resendFrom: 0, maxAttemptsReached: false, unanswered: "" } as LoginCodeState,
  reducers: {
    setLoader(state, { payload }: PayloadAction<boolean>) {
      state.loader = payload;
    },
    setResendFrom(state, { payload }: PayloadAction<number>) {
      state.resendFrom = payload;
    },
    setUnanswered(state, { payload }: PayloadAction<string>) {
      state.unanswered = payload;
    },
    setMaxAttemptsReached(state) {
      state.maxAttemptsReached = true;
    },
  },
});
const { setLoader, setResendFrom, setUnanswered, setMaxAttemptsReached } = slice.actions;

export type LoginCodeStore = PageStore<LoginCodeState>;
type Operation = ThunkAction<Promise<void>, LoginCodeState, unknown, UnknownAction>;

export const createLoginCodeStore = (): LoginCodeStore =>
  StoreFactory<LoginCodeState>(slice.getInitialState(), slice.reducer);

export function leaveLoginCode(KIV: Kiv): void {
  KIV.trigger("setDisabled", KIV.isUserHeld());
  goOn(KIV);
}

/** Asks for a code, unless the last one is so fresh that it must be on its way: a reload sends no second one. */
export const sendOtpRequest =
  (KIV: Kiv): Operation =>
  async (dispatch) => {
    const delay = wholeOrZero(KIV.config.getInstanceConfig("externalUserOTPValidation")?.options?.resendDelay);
    const stamp = KIV.loginCodeSentAt();
    dispatch(setLoader(true));
    dispatch(setResendFrom(stamp + delay));
    if (stamp && stamp + delay >= getTimestamp()) {
      dispatch(setLoader(false));
      return;
    }
    KIV.noteLoginCodeSent();
    dispatch(setResendFrom(KIV.loginCodeSentAt() + delay));
    try {
      await sendLoginOtp(KIV, KIV.getLoggedUserId() ?? "");
      dispatch(setUnanswered(""));
      KIV.execute("KIV:alert", { type: "success", msg: t("OTP Request Sent") });
    } catch (refusal) {
      const answer = refusal as ResponseEnvelope;
      tellRefusal(KIV, answer, "danger");
      if (answer?.exception === "VELQUIN_USER_OTP_MAX_SENDING_ATTEMPTS") dispatch(setMaxAttemptsReached());
    }
    dispatch(setLoader(false));
  };

/** Lets the person go on to where they were going once the platform has accepted the code. */
export const otpVerification =
  (KIV: Kiv, code: string): Operation =>
  async (dispatch) => {
    dispatch(setLoader(true));
    KIV.execute("KIV:clearAlert");
    const outcome = awaitOutcome(KIV, { about: t("KIV Login OTP Page Title") });
    try {
      await verifyLoginOtp(KIV, KIV.getLoggedUserId() ?? "", code, outcome);
    } catch (refusal) {
      const answer = refusal as ResponseEnvelope;
      dispatch(setUnanswered(answer?.exception === NO_ANSWER ? code : ""));
      dispatch(setLoader(false));
      tellRefusal(KIV, answer, "danger", outcome);
      return;
    }
    // Whoever has signed out since owes the next code anew.
    if (!KIV.isLoggedIn()) return;
    KIV.acceptLoginCode();
    if (outcome.isHere()) leaveLoginCode(KIV);
  };
