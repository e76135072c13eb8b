/*
 * Asks for the passcode of a shared document and passes it, trimmed, to the parent through
 * onSubmit. The parent owns the request, the error text and the expired state; the form keeps only
 * the typed text and whether it is too short. The promise from onSubmit tells the form whether to
 * empty the field for another try.
 */
import { useRef, useState } from "react";
import { PASSCODE_LENGTH, PASSCODE_MIN_LENGTH } from "../../../health-record/constants.ts";
import { UiButton, UiFormField, UiNotice, UiText, UiTextInput } from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";

interface SharedDocumentPasscodeFormProps {
  isLoading: boolean;
  /** The platform's error message for the submitted passcode. */
  errorText: string;
  /** The link has expired, so no passcode can open it. */
  isExpired: boolean;
  /** Resolves with true if the passcode was wrong. */
  onSubmit(passcode: string): Promise<boolean>;
}

export function SharedDocumentPasscodeForm({
  isLoading,
  errorText,
  isExpired,
  onSubmit,
}: SharedDocumentPasscodeFormProps) {
  const [passcode, setPasscode] = useState("");
  // Set only on submission, so the user sees no length error while still typing the first attempt.
  const [isIncomplete, setIsIncomplete] = useState(false);
  const inputElement = useRef<HTMLInputElement>(null);
  const submit = async () => {
    // Spaces at the ends do not count towards the minimum, in line with the trimmed value that is
    // sent.
    const isTooShort = passcode.trim().length < PASSCODE_MIN_LENGTH;
    setIsIncomplete(isTooShort);
    // The order matters: onSubmit comes last, so no request starts for a short passcode, an
    // expired link or while another request runs. Only a wrong passcode goes on to the lines
    // below; after other errors the typed text stays for a retry.
    if (isTooShort || isExpired || isLoading || !(await onSubmit(passcode.trim()))) return;
    setPasscode("");
    inputElement.current?.focus({ preventScroll: true });
  };
  return (
    <SignInStepCard title={t("Insert Shared Passcode Title")}>
      <UiText>{t("Insert Shared Passcode")}</UiText>
      <div role="alert">{errorText && <UiNotice type="danger">{errorText}</UiNotice>}</div>
      <UiFormField title={t("Shared Passcode")}>
        <UiTextInput
          ref={inputElement}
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
    </SignInStepCard>
  );
}
