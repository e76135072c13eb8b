import { faFaceSmile } from "@fortawesome/free-regular-svg-icons";
import { faFingerprint } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useRef, useState } from "react";
import { isBiometricAvailable, showBiometricPrompt } from "../../../health-record/verification.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";

/** Returns the device's kind of biometrics, for example "face". Null if it has none, undefined during the check. */
export function useBiometricKind(isEnabled: boolean): string | null | undefined {
  const KIV = useKiv();
  const [kind, setKind] = useState<string | null | undefined>(isEnabled ? undefined : null);
  useEffect(() => {
    if (!isEnabled) return;
    isBiometricAvailable(KIV).then(setKind, () => setKind(null));
  }, [KIV, isEnabled]);
  return kind;
}

interface BiometricsPromptProps {
  kind: string;
  onPassed(): void;
  onFailed(): void;
}

/** Opens the device's biometric prompt. Behind the prompt, the page shows an icon and a text. */
export function BiometricsPrompt({ kind, onPassed, onFailed }: BiometricsPromptProps) {
  const KIV = useKiv();
  const callbacks = useRef({ onPassed, onFailed });
  callbacks.current = { onPassed, onFailed };
  useEffect(() => {
    showBiometricPrompt(KIV).then(
      () => callbacks.current.onPassed(),
      () => callbacks.current.onFailed(),
    );
  }, [KIV]);
  return (
    <div className="qv-health__state">
      <UiIcon name={kind === "face" ? faFaceSmile : faFingerprint} size="xxxl" color="primary" />
      <p>{t("Kiv Enter Login Password")}</p>
    </div>
  );
}
