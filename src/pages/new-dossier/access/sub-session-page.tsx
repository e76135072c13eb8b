/*
 * Asks for a second proof of identity, by biometrics where possible and otherwise by password.
 * `SubSessionPage` makes that choice, and both ways end in a thunk that confirms with the platform
 * and then refreshes the store's access data.
 */
import { type FormEvent, useId, useState } from "react";
import { isBiometricRecognitionEnabled } from "../../../health-record/settings.ts";
import { UiButton, UiSpinner, useKiv } from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { RecordOwnerName } from "../episode/headers.tsx";
import { SafeMarkup } from "../page-components.tsx";
import { useDossierDispatch } from "../store.ts";
import { BiometricsPrompt, useBiometricKind } from "./biometrics.tsx";
import { submitSubSessionBiometrics, submitSubSessionPassword } from "./thunks.ts";

/** Asks the owner of the phone for biometrics or the password again before the record opens. */
export function SubSessionPage() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const kind = useBiometricKind(isBiometricRecognitionEnabled(KIV));
  // Kept in this component only, so a failed attempt leads to the password form until the page is
  // mounted again.
  const [hasFailed, setHasFailed] = useState(false);
  // Waits while the kind is undefined, so that the password form does not flash up before
  // biometrics. Null means that there is no kind to prompt for.
  if (kind === undefined) return <UiSpinner />;
  if (kind === null || hasFailed) return <SubSessionPasswordForm />;
  return (
    <BiometricsPrompt
      kind={kind}
      onPassed={() => void dispatch(submitSubSessionBiometrics(KIV))}
      onFailed={() => setHasFailed(true)}
    />
  );
}

function SubSessionPasswordForm() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  // Links the label to its input with an id that is unique on the page.
  const id = useId();
  const [password, setPassword] = useState("");
  const submit = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page. An empty
    // password is handled in the thunk, which shows an alert and sends nothing.
    event.preventDefault();
    void dispatch(submitSubSessionPassword(KIV, password));
  };
  return (
    <SignInStepCard title={t("Dossier Subsession Password Title")}>
      <RecordOwnerName />
      <SafeMarkup text={t("Dossier Insert Pswd")} />
      <form className="qv-health__form" onSubmit={submit}>
        <label className="qv-label" htmlFor={id}>
          {t("Dossier Subsession Password Placeholder")}
        </label>
        <input
          id={id}
          type="password"
          className="qv-input"
          autoComplete="current-password"
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
        <UiButton size="big" onClick={() => void dispatch(submitSubSessionPassword(KIV, password))}>
          {t("Dossier Open")}
        </UiButton>
      </form>
    </SignInStepCard>
  );
}
