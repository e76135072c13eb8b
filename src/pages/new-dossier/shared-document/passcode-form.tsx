import { useRef, useState } from "react";
import { PASSCODE_LENGTH, PASSCODE_MIN_LENGTH } from "../../../health-record/constants.ts";
import { UiButton, UiFormField, UiNotice, UiText, UiTextInput } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";

interface SharedDocumentPasscodeFormProps {
  isLoading: boolean;
  /** What the platform said of the last passcode. */
  refusal: string;
  /** No passcode opens the link any more. */
  isExpired: boolean;
  /** Resolves with whether it was refused. */
  onSubmit(passcode: string): Promise<boolean>;
}

export function SharedDocumentPasscodeForm({
  isLoading,
  refusal,
  isExpired,
  onSubmit,
}: SharedDocumentPasscodeFormProps) {
  const [passcode, setPasscode] = useState("");
  const [isIncomplete, setIsIncomplete] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const submit = async () => {
    const isTooShort = passcode.trim().length < PASSCODE_MIN_LENGTH;
    setIsIncomplete(isTooShort);
    if (isTooShort || isExpired || isLoading || !(await onSubmit(passcode.trim()))) return;
    setPasscode("");
    field.current?.focus({ preventScroll: true });
  };
  return (
    <ScreenCard title={t("Insert Shared Passcode Title")}>
      <UiText>{t("Insert Shared Passcode")}</UiText>
      <div role="alert">{refusal && <UiNotice type="danger">{refusal}</UiNotice>}</div>
      <UiFormField title={t("Shared Passcode")}>
        <UiTextInput
          ref={field}
          type="code"
          placeholder=""
          size="big"
          autoComplete="one-time-code"
          charsLimit={PASSCODE_LENGTH}
          value={passcode}
          disabled={isExpired}
          error={isIncomplete ? t("Incomplete Shared Passcode") : undefined}
          onChange={setPasscode}
          keySubmit={submit}
        />
      </UiFormField>
      <UiButton size="big" width="100%" disabled={isExpired} loading={isLoading} onClick={submit}>
        {t("Shared Document Unlock")}
      </UiButton>
    </ScreenCard>
  );
}
