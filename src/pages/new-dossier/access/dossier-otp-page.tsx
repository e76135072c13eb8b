/*
 * Chooses between biometrics and a typed one-time code, and carries the result into the access
 * data that the store holds. `DossierOtpPage` picks the view from the stored choice, the device
 * and the clinic's settings. `OtpCodeForm` requests a code when it mounts and then checks what the
 * user types. After a correct code, the store is updated at once, unless `shouldOfferBiometrics`
 * resolves with true: then the update waits until the user answers `BiometricsOfferDialog`.
 */
import { useEffect, useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { getDossierAuth } from "../../../health-record/access.ts";
import { BIOMETRICS_ACTIVE, BIOMETRICS_INACTIVE, BIOMETRICS_NOT_PASSED } from "../../../health-record/constants.ts";
import { focusFieldOnDesktop } from "../../../health-record/focus-field-on-desktop.ts";
import { isBiometricRecognitionEnabled } from "../../../health-record/settings.ts";
import { confirmDossierOtp, isBiometricAvailable } from "../../../health-record/verification.ts";
import {
  UiButton,
  UiCheckbox,
  UiDialog,
  UiFormField,
  UiSpinner,
  UiText,
  UiTextInput,
  useKiv,
} from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { RecordOwnerName } from "../episode/headers.tsx";
import { useDossier, useDossierDispatch } from "../store.ts";
import { BiometricsPrompt, useBiometricKind } from "./biometrics.tsx";
import {
  redirectToOtpBiometrics,
  sendOTP,
  setOTPBiometricsPassed,
  setTempOTPBiometricsNotPassed,
  setUserBiometrics,
  syncDossierAuth,
} from "./thunks.ts";

/** Asks for the one-time code, or for face or fingerprint if the user has activated them. */
export function DossierOtpPage({ forceOtp = false }: { forceOtp?: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  // Converted first, because the checks below compare strictly with the constants. A value that is
  // no number becomes NaN, matches none of them and so ends at the code form.
  const biometricsChoice = Number(useDossier((state) => state.auth.biometrics_active));
  // `forceOtp` rules biometrics out even on a phone that supports them, since that visit exists to
  // have a code typed.
  const canUseBiometrics = isMobileApp() && !forceOtp && isBiometricRecognitionEnabled(KIV);
  // Biometrics only work after a one-time code has been typed in this session, because the platform requires the code
  // once.
  const [hadOneTimeCode] = useState(() => getDossierAuth(KIV).otp_expiration !== null);
  // The hook runs on every render, before any early return, and the conditions go in as its
  // argument. With biometrics active but no earlier code, for example, the argument is false.
  const kind = useBiometricKind(canUseBiometrics && hadOneTimeCode && biometricsChoice === BIOMETRICS_ACTIVE);

  // This state exists only in the store copy, set after a failed attempt. The first button sets
  // the copy back to active for another try; the second saves biometrics as inactive, which leads
  // to the code form.
  if (canUseBiometrics && biometricsChoice === BIOMETRICS_NOT_PASSED) {
    return (
      <SignInStepCard title={t("Dossier Biometrics Not Passed")}>
        <UiText>{t("Dossier Biometrics Otp Reactivate Instruction")}</UiText>
        <UiButton size="big" width="100%" onClick={() => dispatch(redirectToOtpBiometrics(KIV))}>
          {t("Dossier Otp Goto Biometrics")}
        </UiButton>
        <UiButton size="big" width="100%" type="light" onClick={() => dispatch(setUserBiometrics(KIV, false, false))}>
          {t("Dossier Otp Use Code")}
        </UiButton>
      </SignInStepCard>
    );
  }
  // Undefined has to be handled before null: it means that the kind is not known yet, and showing
  // the code form here would already send a code.
  if (kind === undefined) return <UiSpinner />;
  if (kind === null || biometricsChoice !== BIOMETRICS_ACTIVE) return <OtpCodeForm forceOtp={forceOtp} />;
  return (
    <BiometricsPrompt
      kind={kind}
      onPassed={() => dispatch(setOTPBiometricsPassed(KIV))}
      onFailed={() => dispatch(setTempOTPBiometricsNotPassed(KIV))}
    />
  );
}

/**
 * Returns true if the clinic and the phone support biometrics, and the user has neither activated them nor chosen never
 * to be asked again.
 */
async function shouldOfferBiometrics(KIV: Kiv): Promise<boolean> {
  // Only the inactive state counts as undecided. A user who ticked "do not ask again" is stored as
  // declined and gets no further offer.
  const isUndecided = getDossierAuth(KIV).biometrics_active === BIOMETRICS_INACTIVE;
  if (!isMobileApp() || !isBiometricRecognitionEnabled(KIV) || !isUndecided) return false;
  // A rejection becomes false here. Otherwise it would reach the `catch` in `confirm` and be
  // treated as a failed code, although the code was accepted.
  return isBiometricAvailable(KIV).then(
    () => true,
    () => false,
  );
}

/**
 * Mounting this form sends a code, so it must be rendered only when a code is really wanted.
 */
function OtpCodeForm({ forceOtp }: { forceOtp: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const inputElement = useRef<HTMLInputElement>(null);
  const [receiver, setReceiver] = useState<string>();
  // Starts as true because the effect below sends the first code right after mounting.
  const [isSending, setIsSending] = useState(true);
  const [isChecking, setIsChecking] = useState(false);
  const [code, setCode] = useState("");
  const [isOfferOpen, setIsOfferOpen] = useState(false);

  // Resolves with whether a code was sent. The test is for undefined, not for a falsy value:
  // `sendOTP` resolves with an empty string when the answer names no receiver, and that still
  // counts as sent. After a failed resend, the earlier receiver stays on screen.
  const send = async () => {
    setIsSending(true);
    const sentTo = await dispatch(sendOTP(KIV, forceOtp));
    setIsSending(false);
    if (sentTo !== undefined) setReceiver(sentTo);
    return sentTo !== undefined;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: sends the first code only once, when the page opens
  useEffect(() => {
    // Shows no success alert for the first code; only `resend` does that.
    void send();
    focusFieldOnDesktop(KIV, inputElement.current);
  }, []);
  const resend = async () => {
    if (await send()) KIV.execute("KIV:alert", { type: "success", msg: t("Dossier OTP New Message Sent") });
  };

  const confirm = async () => {
    // The Enter key calls this function too, so a second call during a running check is dropped
    // here.
    if (isChecking) return;
    setIsChecking(true);
    try {
      // Removes blanks, because a copied code may contain them.
      await confirmDossierOtp(KIV, code.replace(/\s/g, ""), userid, forceOtp);
      // From here on the code is accepted. Updating the store can replace this page, so it is put
      // off while the offer is open; the dialog's buttons do it through `setUserBiometrics`.
      KIV.execute("KIV:clearAlert");
      if (await shouldOfferBiometrics(KIV)) setIsOfferOpen(true);
      else dispatch(syncDossierAuth(KIV));
    } catch (isWrongCode) {
      // Clears a wrong code. `confirmDossierOtp` has already shown the error.
      if (isWrongCode) setCode("");
      // Runs for every failure. If the code was kept, selecting it lets the user overwrite it by
      // typing.
      inputElement.current?.focus({ preventScroll: true });
      inputElement.current?.select();
    }
    setIsChecking(false);
  };

  return (
    <SignInStepCard title={t("Dossier OTP Page Title")}>
      <RecordOwnerName />
      {/* Always shows a text, so that the form does not move when the text with the receiver appears. */}
      <div role="status">
        <UiText color="text_light" size="medium" icon={{ name: "ShieldSolid", color: "primary" }}>
          {receiver === undefined ? t("Dossier OTP Page Description") : t("Dossier OTP Just Sent", [receiver])}
        </UiText>
      </div>
      <UiFormField title={t("Dossier OTP Placeholder")}>
        <UiTextInput
          ref={inputElement}
          placeholder=""
          size="big"
          autoComplete="one-time-code"
          value={code}
          onChange={setCode}
          keySubmit={confirm}
          e2eid="dossier-otp-input"
        />
      </UiFormField>
      <UiButton size="big" width="100%" loading={isChecking} onClick={confirm}>
        {t("Dossier OTP Proceed")}
      </UiButton>
      <UiButton size="big" width="100%" type="light" loading={isSending} onClick={resend}>
        {t("Resend")}
      </UiButton>
      <BiometricsOfferDialog isOpen={isOfferOpen} />
    </SignInStepCard>
  );
}

/**
 * Can be left only through its two buttons, because the close button and outside clicks are off.
 * The store update that `confirm` skipped depends on one of them being pressed.
 */
function BiometricsOfferDialog({ isOpen }: { isOpen: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const [shouldNotAskAgain, setShouldNotAskAgain] = useState(false);
  // Returns a click handler for each button. The checkbox matters only when skipping:
  // `setUserBiometrics` ignores it when biometrics are switched on.
  const choose = (isEnabled: boolean) => () => dispatch(setUserBiometrics(KIV, isEnabled, shouldNotAskAgain));
  return (
    <UiDialog
      open={isOpen}
      title={t("Activate Biometrics?")}
      fullScreen={KIV.config.isMobile()}
      closeButton={false}
      outClick={false}
    >
      <div className="qv-health__form">
        <UiText>{t("Dossier Activate Biometrics Text")}</UiText>
        <UiCheckbox
          isTextClickable
          checked={shouldNotAskAgain}
          onClick={() => setShouldNotAskAgain(!shouldNotAskAgain)}
        >
          {t("Dossier Biometrics Do Not Ask Again")}
        </UiCheckbox>
        <UiButton onClick={choose(true)}>{t("Dossier Biometrics Confirm Button")}</UiButton>
        <UiButton type="light" onClick={choose(false)}>
          {t("Dossier Biometrics Skip Without Activation")}
        </UiButton>
      </div>
    </UiDialog>
  );
}
