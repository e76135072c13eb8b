import { faFaceSmile } from "@fortawesome/free-regular-svg-icons";
import { faFingerprint } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useRef, useState } from "react";
import { isBiometricAvailable, showBiometricPrompt } from "../../../health-record/code.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";

/** What the device knows its owner by; null where it does not, undefined until it has said so. */
export function useBiometricKind(isWanted: boolean): string | null | undefined {
  const KIV = useKiv();
  const [kind, setKind] = useState<string | null | undefined>(isWanted ? undefined : null);
  useEffect(() => {
    if (!isWanted) return;
    isBiometricAvailable(KIV).then(setKind, () => setKind(null));
  }, [KIV, isWanted]);
  return kind;
}

interface BiometricsViewProps {
  kind: string;
  onPassed(): void;
  onFailed(): void;
}

/** The device's own prompt stands above this picture. */
export function BiometricsView({ kind, onPassed, onFailed }: BiometricsViewProps) {
  const KIV = useKiv();
  const outcome = useRef({ onPassed, onFailed });
  outcome.current = { onPassed, onFailed };
  useEffect(() => {
    showBiometricPrompt(KIV).then(
      () => outcome.current.onPassed(),
      () => outcome.current.onFailed(),
    );
  }, [KIV]);
  return (
    <div className="qv-health__state">
      <UiIcon name={kind === "face" ? faFaceSmile : faFingerprint} size="xxxl" color="primary" />
      <p>{t("Kiv Enter Login Password")}</p>
    </div>
  );
}
