/*
 * Draws the entry of the login code as a card that gives way to a spinner while loader is set. On
 * mount OtpPage looks at the session: if the code is no longer pending it hands over to
 * leaveLoginCode, otherwise it requests a code and keeps watching for a change from another tab.
 * OtpForm holds the typed text locally and passes it without blanks to otpVerification. Both
 * components share the one store that showLoginCode creates.
 */
import { useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView, UiButton, UiFormField, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard, SvgSpinner, useSecondsLeft } from "../../../shell/components/index.ts";
import { millisToMinutesAndSeconds } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  createLoginCodeStore,
  type LoginCodeState,
  type LoginCodeStore,
  leaveLoginCode,
  otpVerification,
  sendOtpRequest,
} from "./store.ts";

const useLoginCode = useSelector.withTypes<LoginCodeState>();
/**
 * The plain useDispatch type knows simple actions; the store's own type also admits the two thunks
 * dispatched below.
 */
const useLoginCodeDispatch = useDispatch.withTypes<LoginCodeStore["dispatch"]>();

function OtpPage() {
  const KIV = useKiv();
  const dispatch = useLoginCodeDispatch();
  const loader = useLoginCode((state) => state.loader);
  // The sign-in's way back would only lead here again, and stand in the place of the way out.
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  // KIV and dispatch are the dependencies, so the check and the request run on mount and not on
  // each change of loader.
  useEffect(() => {
    // The code may have been given in another tab, or before the way back led here.
    const leaveWhenGiven = () => {
      // Returning false means "stay here". That covers a pending code as well as a session that
      // has ended.
      if (KIV.isLoginCodePending() || !KIV.isLoggedIn()) return false;
      // Unregisters itself first, because leaving need not unmount the page immediately and
      // another storage event could call it again.
      window.removeEventListener("storage", leaveWhenGiven);
      leaveLoginCode(KIV);
      return true;
    };
    // An early return leaves nothing to clean up, since the listener has not been added yet.
    if (leaveWhenGiven()) return;
    // A storage event reaches the other tabs of the same origin, which is how a code entered there
    // is noticed here.
    window.addEventListener("storage", leaveWhenGiven);
    dispatch(sendOtpRequest(KIV));
    // Without this cleanup the listener would outlive the page and could lead the user away from a
    // later one.
    return () => window.removeEventListener("storage", leaveWhenGiven);
  }, [KIV, dispatch]);
  // Swapping the components discards the form's local state, including the typed text and the
  // focus.
  return loader ? <SvgSpinner size="large" /> : <OtpForm />;
}

function OtpForm() {
  const KIV = useKiv();
  const dispatch = useLoginCodeDispatch();
  const { resendFrom, maxAttemptsReached, unanswered } = useLoginCode((state) => state);
  const secondsLeft = useSecondsLeft(resendFrom * 1000);
  // The store value is just the starting text. Later changes in the store do not overwrite what is
  // being typed.
  const [code, setCode] = useState(unanswered);
  const field = useRef<HTMLInputElement>(null);
  // The empty dependency list focuses the field once per mount, and preventScroll keeps the page
  // from jumping to it.
  useEffect(() => field.current?.focus({ preventScroll: true }), []);

  // Copied codes bring blanks along.
  const typed = code.replace(/\s/g, "");
  // Pressing Enter in a field with nothing but blanks ends here, because typed is then empty. "12
  // 34 56" is sent as "123456".
  const verify = () => {
    if (!empty(typed)) dispatch(otpVerification(KIV, typed));
  };
  // The field shows code as it was typed, while the button and the check use typed. Resend is
  // blocked during the countdown and, regardless of the countdown, after maxAttemptsReached.
  return (
    <ScreenCard title={t("KIV Login OTP Page Title")}>
      <UiText color="text_light" size="medium" icon={{ name: "ShieldSolid", color: "primary" }}>
        {t("KIV Login Otp Description")}
      </UiText>
      <UiFormField title={t("KIV Login OTP Placeholder")}>
        <UiTextInput
          ref={field}
          placeholder=""
          size="big"
          value={code}
          autoComplete="one-time-code"
          onChange={setCode}
          keySubmit={verify}
          e2eid="login-otp-input"
        />
      </UiFormField>
      <UiButton size="big" width="100%" disabled={empty(typed)} onClick={verify} e2eid="login-otp-proceed">
        {t("KIV Login OTP Proceed")}
      </UiButton>
      {secondsLeft > 0 && !maxAttemptsReached && (
        <div role="timer" className="qv-screen-card__timer">
          {t("Registration Resend Time")} {millisToMinutesAndSeconds(secondsLeft * 1000)}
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
    </ScreenCard>
  );
}

export function showLoginCode(KIV: Kiv): void {
  // The store is created per call, so nothing typed on an earlier visit is carried over.
  KIV.mainRegion.show(kitView(KIV, <OtpPage />, createLoginCodeStore()), "never ages");
}
