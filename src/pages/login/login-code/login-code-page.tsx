/*
 * Asks a signed-in user for the login code and sends that code when the page opens.
 * showLoginCodePage mounts OtpPage with a new store, and OtpPage either moves on at once or
 * dispatches sendOtpRequest. The store's loader flag switches between the spinner and OtpForm, so
 * the form is unmounted during a request. What has to survive a request, such as a code without a
 * response, therefore lives in the store and not in the form.
 */
import { useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../../core/kiv.ts";
import { createKitView, UiButton, UiFormField, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { SignInStepCard, SvgSpinner, useSecondsLeft } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { millisToMinutesAndSeconds } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  continueAfterLoginCode,
  createLoginCodeStore,
  type LoginCodeState,
  type LoginCodeStore,
  otpVerification,
  sendOtpRequest,
} from "./store.ts";

const useLoginCodeState = useSelector.withTypes<LoginCodeState>();
/**
 * Takes the dispatch type from the store, so that thunks such as sendOtpRequest are accepted
 * besides plain actions.
 */
const useLoginCodeDispatch = useDispatch.withTypes<LoginCodeStore["dispatch"]>();

function OtpPage() {
  const KIV = useKiv();
  const dispatch = useLoginCodeDispatch();
  const loader = useLoginCodeState((state) => state.loader);
  // Hides the header's Back button, because it would only return to this page.
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  // The order matters here: check first, then listen, then send. A user who has already entered
  // the code gets no new one.
  useEffect(() => {
    // Leaves the page if the code was already entered, for example in another tab.
    const leaveIfVerified = () => {
      // Both conditions are needed: after a sign-out no code may be pending either, but then there
      // is nobody to lead on.
      if (KIV.isLoginCodePending() || !KIV.isLoggedIn()) return false;
      // Removed before moving on, so that a further storage event cannot continue a second time.
      window.removeEventListener("storage", leaveIfVerified);
      continueAfterLoginCode(KIV);
      return true;
    };
    if (leaveIfVerified()) return;
    // Browsers fire this event for storage changes made by other tabs, not for those made by this
    // one.
    window.addEventListener("storage", leaveIfVerified);
    // Can be dispatched on each mount, because the thunk itself skips sending while the waiting
    // time is running.
    dispatch(sendOtpRequest(KIV));
    return () => window.removeEventListener("storage", leaveIfVerified);
  }, [KIV, dispatch]);
  return loader ? <SvgSpinner size="large" /> : <OtpForm />;
}

function OtpForm() {
  const KIV = useKiv();
  const dispatch = useLoginCodeDispatch();
  const { resendAllowedAt, maxAttemptsReached, uncheckedCode } = useLoginCodeState((state) => state);
  // The store keeps seconds, but the hook takes milliseconds. A code sent at 1000 with a delay of
  // 60 gives 1060, passed on as 1060000.
  const secondsLeft = useSecondsLeft(resendAllowedAt * 1000);
  // Read once per mount. As the form is mounted anew after a request, it picks up the code that
  // the failed request has left in the store.
  const [code, setCode] = useState(uncheckedCode);
  const inputElement = useRef<HTMLInputElement>(null);
  useEffect(() => inputElement.current?.focus({ preventScroll: true }), []);

  // Removes blanks, because a copied code may contain them.
  const trimmedCode = code.replace(/\s/g, "");
  // The check repeats the button's disabled condition, because the Enter key reaches this function
  // without the button.
  const verify = () => {
    if (!empty(trimmedCode)) dispatch(otpVerification(KIV, trimmedCode));
  };
  // The timer and the Resend button depend on the same two values. With 75 seconds left the timer
  // shows and the button is disabled; at 0 the timer goes and the button works. Once
  // maxAttemptsReached is set, the timer is hidden and the button stays disabled.
  return (
    <SignInStepCard title={t("KIV Login OTP Page Title")}>
      <UiText color="text_light" size="medium" icon={{ name: "ShieldSolid", color: "primary" }}>
        {t("KIV Login Otp Description")}
      </UiText>
      <UiFormField title={t("KIV Login OTP Placeholder")}>
        <UiTextInput
          ref={inputElement}
          placeholder=""
          size="big"
          value={code}
          autoComplete="one-time-code"
          onChange={setCode}
          keySubmit={verify}
          e2eid="login-otp-input"
        />
      </UiFormField>
      <UiButton size="big" width="100%" disabled={empty(trimmedCode)} onClick={verify} e2eid="login-otp-proceed">
        {t("KIV Login OTP Proceed")}
      </UiButton>
      {secondsLeft > 0 && !maxAttemptsReached && (
        <div role="timer" className="qv-screen-card__timer">
          {`${t("Registration Resend Time")} ${millisToMinutesAndSeconds(secondsLeft * 1000)}`}
        </div>
      )}
      <UiButton
        size="big"
        width="100%"
        type="light"
        disabled={secondsLeft > 0 || maxAttemptsReached}
        onClick={() => dispatch(sendOtpRequest(KIV))}
        e2eid="login-otp-resend"
      >
        {t("Resend")}
      </UiButton>
      <UiText color="text_light" size="medium">
        {t("Kiv Code Receiver Gone")}
      </UiText>
    </SignInStepCard>
  );
}

export function showLoginCodePage(KIV: Kiv): void {
  // A new store per call means that loader starts as true and an earlier maxAttemptsReached is
  // forgotten.
  KIV.mainRegion.show(createKitView(KIV, <OtpPage />, createLoginCodeStore()), "never ages");
}
