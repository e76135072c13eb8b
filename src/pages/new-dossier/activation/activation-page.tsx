/*
 * Leads a patient through activation in a fixed order: choose a person, accept the terms, prove
 * their identity. `DossierActivation` derives the current step from the record owner in the store,
 * so accepting the terms there brings up `IdentityForm`. That form loads the identity field to ask
 * for and passes its value, together with a result ID, to `checkTwoFactor`.
 */
import { useEffect, useState } from "react";
import { isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { UiButton, UiFormField, UiSpinner, UiTextInput, useKiv } from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { normalizeFieldValue } from "../../../utilities/person-data.ts";
import { FetchErrorCard, SafeMarkup } from "../page-components.tsx";
import { DossierUserSelector } from "../record/user-selector.tsx";
import { getRecordOwner, useDossier, useDossierDispatch } from "../store.ts";
import { PatientDatumField } from "./patient-datum-field.tsx";
import { TermsCheckbox } from "./terms-checkbox.tsx";
import { checkTwoFactor, fetchIdentityField, type IdentityField, submitPrivacy } from "./thunks.ts";

/** Asks the patient to accept the terms, and then to verify their identity. */
export function DossierActivation() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const person = useDossier(getRecordOwner);
  // Any non-empty `dossier_privacy` counts as accepted; its content is not examined.
  const areTermsAccepted = !empty(person?.dossier_privacy);
  // Needs both the clinic's setting and at least one family member. It changes only the wording of
  // the intro, not the steps.
  const hasFamilyMembers = isParentsDossierEnabled(KIV) && KIV.getLoggedUser().getParentsNumber() > 0;
  const intro = areTermsAccepted
    ? t(hasFamilyMembers ? "Dossier Intro Relatives" : "Dossier Intro")
    : t(hasFamilyMembers ? "Dossier Intro Relatives: terms" : "Dossier Intro: terms");
  // Without a person there is nobody to accept the terms for, so only the selector is shown.
  if (!person) {
    return (
      <SignInStepCard title={t("Dossier Welcome: terms")}>
        <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      </SignInStepCard>
    );
  }
  return (
    <SignInStepCard title={t(areTermsAccepted ? "Dossier Welcome" : "Dossier Welcome: terms")}>
      <SafeMarkup text={intro} />
      <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      <TermsCheckbox isAccepted={areTermsAccepted} onAccept={() => dispatch(submitPrivacy(KIV))} />
      {areTermsAccepted && <IdentityForm />}
    </SignInStepCard>
  );
}

/**
 * Rendered only once the terms are accepted, so the identity field is not requested before that.
 */
function IdentityForm() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const [identityField, setIdentityField] = useState<IdentityField>();
  const [hasFailed, setHasFailed] = useState(false);
  const [value, setValue] = useState("");
  const [resultId, setResultId] = useState("");
  const [isChecking, setIsChecking] = useState(false);

  // Also serves as the retry of the error card, which is why it clears `hasFailed` first. The card
  // then gives way to the spinner until the field arrives.
  const load = async () => {
    setHasFailed(false);
    try {
      const fetchedField = await dispatch(fetchIdentityField(KIV));
      setIdentityField(fetchedField);
      // Fills the input with the value the platform already has. If that is empty, the patient
      // types it; otherwise the field is read-only.
      setValue(fetchedField.value);
    } catch {
      setHasFailed(true);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads only once, when the page opens
  useEffect(() => void load(), []);

  const submit = async () => {
    setIsChecking(true);
    // A value from the platform is sent exactly as it came. Only a typed one is normalized, by the
    // rules for the field's key.
    const userIdNumber = identityField?.value || normalizeFieldValue(identityField?.key ?? "", value, undefined);
    await dispatch(checkTwoFactor(KIV, { userIdNumber, episodeLegacyId: resultId }));
    setIsChecking(false);
  };
  // Failure is checked before the missing field, since a failed first load leaves `identityField`
  // undefined and would otherwise show the spinner for good.
  if (hasFailed) return <FetchErrorCard reason={t("Something Went Wrong")} onRetry={load} />;
  if (!identityField) return <UiSpinner />;
  return (
    <>
      <PatientDatumField
        name={identityField.key}
        value={value}
        isReadOnly={identityField.value !== ""}
        onChange={setValue}
      />
      <UiFormField
        title={t("Insert Medical Result ID")}
        description={t("Kiv Dossier TwoFactor Instructions Disclaimer")}
        isRequired
      >
        <UiTextInput placeholder="" value={resultId} onChange={setResultId} keySubmit={submit} />
      </UiFormField>
      <UiButton
        size="big"
        width="100%"
        disabled={!value.trim() || !resultId.trim()}
        loading={isChecking}
        onClick={submit}
      >
        {t("Privacy Dossier Activation Title")}
      </UiButton>
    </>
  );
}
