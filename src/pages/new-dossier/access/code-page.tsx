/*
 * Asks for a one-time code, or for face or finger where the user has activated that on the phone.
 * `DossierOtpPage` picks the screen from the stored choice and the device check. `OtpCodeForm`
 * sends a code as soon as it appears, checks what is typed, and then either follows the access
 * flow or opens `BiometricsOffer`. The user's choices are dispatched to the store, whose new state
 * decides what is shown next.
 */
import { useEffect, useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { getDossierAuth } from "../../../health-record/access.ts";
import { confirmDossierOtp, isBiometricAvailable } from "../../../health-record/code.ts";
import { BIOMETRICS_ACTIVE, BIOMETRICS_INACTIVE, BIOMETRICS_NOT_PASSED } from "../../../health-record/constants.ts";
import { focusFirstField } from "../../../health-record/first-field.ts";
import { isBiometricRecognitionEnabled } from "../../../health-record/settings.ts";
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
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { RecordOwner } from "../episode/headers.tsx";
import { useDossier, useDossierDispatch } from "../store.ts";
import { BiometricsView, useBiometricKind } from "./biometrics.tsx";
import {
  followDossierAuth,
  redirectToOtpBiometrics,
  sendOTP,
  setOTPBiometricsPassed,
  setTempOTPBiometricsNotPassed,
  setUserBiometrics,
} from "./operations.ts";

/** The one-time code, or what the phone's owner has chosen in its place. */
export function DossierOtpPage({ forceOtp = false }: { forceOtp?: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  // Converted because the comparisons below are strict: a stored `"1"` would not equal the number
  // 1. A missing value becomes NaN, which equals none of the constants and so leads to the code
  // form.
  const chosen = Number(useDossier((state) => state.auth.biometrics_active));
  const isOffered = isMobileApp() && !forceOtp && isBiometricRecognitionEnabled(KIV);
  // The platform opens a record only to a session in which a code was typed: until then, face or finger are of no use.
  const [hadCode] = useState(() => getDossierAuth(KIV).otp_expiration !== null);
  // With `false` the hook starts at null instead of undefined, so the code form appears at once,
  // without a spinner for a check that is not made.
  const kind = useBiometricKind(isOffered && hadCode && chosen === BIOMETRICS_ACTIVE);

  // After biometrics have failed, the user decides between another try and the code, so no code is
  // sent until the form is chosen.
  if (isOffered && chosen === BIOMETRICS_NOT_PASSED) {
    return (
      <ScreenCard title={t("Dossier Biometrics Not Passed")}>
        <UiText>{t("Dossier Biometrics Otp Reactivate Instruction")}</UiText>
        <UiButton size="big" width="100%" onClick={() => dispatch(redirectToOtpBiometrics(KIV))}>
          {t("Dossier Otp Goto Biometrics")}
        </UiButton>
        <UiButton size="big" width="100%" type="light" onClick={() => dispatch(setUserBiometrics(KIV, false, false))}>
          {t("Dossier Otp Use Code")}
        </UiButton>
      </ScreenCard>
    );
  }
  if (kind === undefined) return <UiSpinner />;
  // `chosen` is tested again because `kind` keeps its last result when the hook is turned off.
  // Without the test, the biometric prompt could remain after the user has switched to the code.
  if (kind === null || chosen !== BIOMETRICS_ACTIVE) return <OtpCodeForm forceOtp={forceOtp} />;
  return (
    <BiometricsView
      kind={kind}
      onPassed={() => dispatch(setOTPBiometricsPassed(KIV))}
      onFailed={() => dispatch(setTempOTPBiometricsNotPassed(KIV))}
    />
  );
}

/** Once, where the clinic wants it and the phone can do it. */
async function canOfferBiometrics(KIV: Kiv): Promise<boolean> {
  // Any other value means that a choice has already been stored, and the offer is not repeated.
  const isUndecided = getDossierAuth(KIV).biometrics_active === BIOMETRICS_INACTIVE;
  if (!isMobileApp() || !isBiometricRecognitionEnabled(KIV) || !isUndecided) return false;
  // A rejection becomes `false` here. If it reached `confirm`, its `catch` would treat an accepted
  // code like a failed one.
  return isBiometricAvailable(KIV).then(
    () => true,
    () => false,
  );
}

function OtpCodeForm({ forceOtp }: { forceOtp: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const field = useRef<HTMLInputElement>(null);
  const [receiver, setReceiver] = useState<string>();
  // Starts as true because the first code is requested on mount, so the resend button shows as
  // loading from the first render.
  const [isSending, setIsSending] = useState(true);
  const [isChecking, setIsChecking] = useState(false);
  const [code, setCode] = useState("");
  const [isOffering, setIsOffering] = useState(false);

  const send = async () => {
    setIsSending(true);
    const sentTo = await dispatch(sendOTP(KIV, forceOtp));
    setIsSending(false);
    // Undefined means that nothing was sent. The earlier receiver then stays on the page, since
    // the earlier message did go there.
    if (sentTo !== undefined) setReceiver(sentTo);
    return sentTo !== undefined;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first code comes with the page
  useEffect(() => {
    void send();
    // The field exists by now, as effects run after the form has been put on the page.
    focusFirstField(KIV, field.current);
  }, []);
  const resend = async () => {
    // Only a repeated sending is announced by an alert; the first one shows in the status line
    // alone.
    if (await send()) KIV.execute("KIV:alert", { type: "success", msg: t("Dossier OTP New Message Sent") });
  };

  const confirm = async () => {
    // Enter in the field and the button both lead here, so a second call during a check is
    // dropped.
    if (isChecking) return;
    setIsChecking(true);
    try {
      // Copied codes bring blanks along.
      await confirmDossierOtp(KIV, code.replace(/\s/g, ""), userid, forceOtp);
      // Removes an alert that an earlier attempt may have left.
      KIV.execute("KIV:clearAlert");
      // While the offer is open, the access flow is not followed from here; the dialog's buttons
      // dispatch the next action.
      if (await canOfferBiometrics(KIV)) setIsOffering(true);
      else dispatch(followDossierAuth(KIV));
    } catch (isRefused) {
      // The person has been told, and types another one.
      if (isRefused) setCode("");
      // The cursor returns to the field without moving the page. If the code was kept, selecting
      // it lets the next input replace it.
      field.current?.focus({ preventScroll: true });
      field.current?.select();
    }
    // Runs after success and failure alike, so the button does not stay in its loading state.
    setIsChecking(false);
  };

  return (
    <ScreenCard title={t("Dossier OTP Page Title")}>
      <RecordOwner />
      {/* Whatever number of digits the receiver shows, the line keeps its place. */}
      <div role="status">
        <UiText color="text_light" size="medium" icon={{ name: "ShieldSolid", color: "primary" }}>
          {receiver === undefined ? t("Dossier OTP Page Description") : t("Dossier OTP Just Sent", [receiver])}
        </UiText>
      </div>
      <UiFormField title={t("Dossier OTP Placeholder")}>
        <UiTextInput
          ref={field}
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
      <BiometricsOffer isOpen={isOffering} />
    </ScreenCard>
  );
}

/**
 * With no close button and outside clicks ignored, the dialog is answered through one of its two
 * buttons.
 */
function BiometricsOffer({ isOpen }: { isOpen: boolean }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const [isLast, setIsLast] = useState(false);
  // Returns a click handler that sends the tick along with either answer. Ticking the box and then
  // skipping dispatches `setUserBiometrics(KIV, false, true)`.
  const choose = (isWanted: boolean) => () => dispatch(setUserBiometrics(KIV, isWanted, isLast));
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
        <UiCheckbox ticksByText checked={isLast} onClick={() => setIsLast(!isLast)}>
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
