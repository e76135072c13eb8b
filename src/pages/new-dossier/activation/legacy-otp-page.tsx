/*
 * Lets the user enter the code from the clinic's system, and request a new one after a wait. The
 * wait and the typed code are local state, whereas the sent message and the wrong-code flag come
 * from the store, where the dispatched thunks can change them.
 */
import { useState } from "react";
import { formatCountdown } from "../../../core/formats/date-helpers.ts";
import { UiButton, UiCodeInput, UiText, useKiv } from "../../../kit/index.ts";
import { SignInStepCard, useSecondsLeft } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import { RecordOwnerName } from "../episode/headers.tsx";
import { useDossier, useDossierDispatch } from "../store.ts";
import { checkTwoFactor, verifyOtpCode } from "./thunks.ts";

/**
 * Extends the shared settings type with the two keys read below. Both may be numbers or strings,
 * hence the conversion before use.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Length of the code that the clinic's own system sends. Default: 6. */
    otp_length: number | string;
    /**
     * Given in seconds and multiplied by 1000 for use with `Date.now()`: 45 becomes 45,000 ms.
     * Zero allows a resend immediately.
     */
    dossierOTPResendDelayInSeconds: number | string;
  }
}

/** Asks for the code that the clinic's own system has sent to the phone number it has on file. */
export function LegacyOtpPage() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const { otpSentMessage, wrongOtpError } = useDossier((state) => state.activation);
  const codeLength = toIntegerOrZero(KIV.config.getInstanceConfig("otp_length")) || 6;
  const resendDelayMs = toIntegerOrZero(KIV.config.getInstanceConfig("dossierOTPResendDelayInSeconds")) * 1000;
  // A point in time rather than a counter, so the remaining seconds can be worked out afresh from
  // the clock.
  const [resendAllowedAt, setResendAllowedAt] = useState(() => Date.now() + resendDelayMs);
  const secondsLeft = useSecondsLeft(resendAllowedAt);
  const [code, setCode] = useState("");
  /** React key of the code input. A new key empties the input after a wrong code. */
  const [wrongCodeCount, setWrongCodeCount] = useState(0);
  const [isChecking, setIsChecking] = useState(false);

  const verify = async () => {
    setIsChecking(true);
    // True means that the code was wrong. In any other case the typed code stays as it is.
    const isWrongCode = await dispatch(verifyOtpCode(KIV, code));
    setIsChecking(false);
    if (!isWrongCode) return;
    setCode("");
    // The update function counts from the latest state, so each wrong code yields a key not used
    // before and React builds a fresh input.
    setWrongCodeCount((count) => count + 1);
  };
  const sendOtpCode = () => {
    setResendAllowedAt(Date.now() + resendDelayMs);
    // Passes no identity data, unlike the call from the activation form.
    void dispatch(checkTwoFactor(KIV));
  };
  return (
    <SignInStepCard title={t("Dossier OTP Page Title")}>
      <RecordOwnerName />
      <UiText>{otpSentMessage}</UiText>
      <UiCodeInput key={wrongCodeCount} length={codeLength} onChange={setCode} focusOnMount />
      <div role="alert">{wrongOtpError && <UiText color="danger">{t("KIV Wrong Vcode Inserted")}</UiText>}</div>
      <UiButton size="big" width="100%" disabled={code.length !== codeLength} loading={isChecking} onClick={verify}>
        {t("Dossier OTP Proceed")}
      </UiButton>
      <UiText>{t("KIV Ask new Code")}</UiText>
      {secondsLeft > 0 && (
        <div role="timer">{`${t("KIV Wait for New Code")} ${formatCountdown(KIV, secondsLeft)}`}</div>
      )}
      <UiButton size="big" width="100%" type="light" disabled={secondsLeft > 0} onClick={sendOtpCode}>
        {t("Resend")}
      </UiButton>
    </SignInStepCard>
  );
}
