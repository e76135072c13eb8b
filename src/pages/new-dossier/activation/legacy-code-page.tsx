/*
 * Checks a code sent by the clinic's own system and limits how soon another can be requested.
 * Digits are collected locally, `verifyOtpCode` judges them, and the message and error texts
 * follow the `activation` part of the store. A refusal empties the boxes; a resend restarts the
 * wait.
 */
import { useState } from "react";
import { formatCountdown } from "../../../core/formats/date-helpers.ts";
import { UiButton, UiCodeInput, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard, useSecondsLeft } from "../../../shell/components/index.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { RecordOwner } from "../episode/headers.tsx";
import { useDossier, useDossierDispatch } from "../store.ts";
import { checkTwoFactor, verifyOtpCode } from "./operations.ts";

/**
 * Adds two keys to the existing settings interface by declaration merging. This affects types only
 * and sets no values.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Digits of the code of the clinic's own system; six where nothing is said. */
    otp_length: number | string;
    dossierOTPResendDelayInSeconds: number | string;
  }
}

/** The clinic's own system has sent a code to the number that it knows. */
export function LegacyOtpPage() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const { otpSentMessage, wrongOtpError } = useDossier((state) => state.activation);
  // Zero falls back to six, so the boxes and the length check on the button always share a usable
  // number.
  const digits = wholeOrZero(KIV.config.getInstanceConfig("otp_length")) || 6;
  const delay = wholeOrZero(KIV.config.getInstanceConfig("dossierOTPResendDelayInSeconds")) * 1000;
  // Computed once, on the first render, so later renders do not restart the wait. A delay of 30
  // seconds sets it 30,000 ms ahead.
  const [resendFrom, setResendFrom] = useState(() => Date.now() + delay);
  const secondsLeft = useSecondsLeft(resendFrom);
  const [code, setCode] = useState("");
  /** After each the boxes are empty. */
  const [refusals, setRefusals] = useState(0);
  const [isChecking, setIsChecking] = useState(false);

  const verify = async () => {
    setIsChecking(true);
    const isRefused = await dispatch(verifyOtpCode(KIV, code));
    setIsChecking(false);
    if (!isRefused) return;
    // Clears this component's copy, which disables the button again; the new key below remounts
    // the boxes, which a cleared `code` alone would not empty.
    setCode("");
    setRefusals((count) => count + 1);
  };
  const sendOtpCode = () => {
    // The wait restarts at once, without waiting for the request, so the button is locked against
    // repeated clicks.
    setResendFrom(Date.now() + delay);
    void dispatch(checkTwoFactor(KIV));
  };
  return (
    <ScreenCard title={t("Dossier OTP Page Title")}>
      <RecordOwner />
      <UiText>{otpSentMessage}</UiText>
      <UiCodeInput key={refusals} length={digits} onChange={setCode} takesFocus />
      <div role="alert">{wrongOtpError && <UiText color="danger">{t("KIV Wrong Vcode Inserted")}</UiText>}</div>
      <UiButton size="big" width="100%" disabled={code.length !== digits} loading={isChecking} onClick={verify}>
        {t("Dossier OTP Proceed")}
      </UiButton>
      <UiText>{t("KIV Ask new Code")}</UiText>
      {secondsLeft > 0 && (
        <div role="timer">
          {t("KIV Wait for New Code")} {formatCountdown(KIV, secondsLeft)}
        </div>
      )}
      <UiButton size="big" width="100%" type="light" disabled={secondsLeft > 0} onClick={sendOtpCode}>
        {t("Resend")}
      </UiButton>
    </ScreenCard>
  );
}
