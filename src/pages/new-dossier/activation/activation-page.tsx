import { useEffect, useState } from "react";
import { isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { UiButton, UiFormField, UiSpinner, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { writtenAnswer } from "../../../utilities/person-data.ts";
import { FetchFailure, Markup } from "../frame.tsx";
import { DossierUserSelector } from "../record/user-selector.tsx";
import { currentUser, useDossier, useDossierDispatch } from "../store.ts";
import { checkTwoFactor, fetchPatientDatum, type PatientDatum, submitPrivacy } from "./operations.ts";
import { PatientDatumField } from "./patient-datum-field.tsx";
import { TermsCheckbox } from "./terms-checkbox.tsx";

/** The terms first, then the proof of who the patient is. */
export function DossierActivation() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const person = useDossier(currentUser);
  const isAccepted = !empty(person?.dossier_privacy);
  const hasRelatives = isParentsDossierEnabled(KIV) && KIV.getLoggedUser().getParentsNumber() > 0;
  const intro = isAccepted
    ? t(hasRelatives ? "Dossier Intro Relatives" : "Dossier Intro")
    : t(hasRelatives ? "Dossier Intro Relatives: terms" : "Dossier Intro: terms");
  if (!person) {
    return (
      <ScreenCard title={t("Dossier Welcome: terms")}>
        <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      </ScreenCard>
    );
  }
  return (
    <ScreenCard title={t(isAccepted ? "Dossier Welcome" : "Dossier Welcome: terms")}>
      <Markup text={intro} />
      <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      <TermsCheckbox isAccepted={isAccepted} onAccept={() => dispatch(submitPrivacy(KIV))} />
      {isAccepted && <IdentityForm />}
    </ScreenCard>
  );
}

function IdentityForm() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const [datum, setDatum] = useState<PatientDatum>();
  const [hasFailed, setHasFailed] = useState(false);
  const [value, setValue] = useState("");
  const [resultId, setResultId] = useState("");
  const [isChecking, setIsChecking] = useState(false);

  const load = async () => {
    setHasFailed(false);
    try {
      const found = await dispatch(fetchPatientDatum(KIV));
      setDatum(found);
      setValue(found.value);
    } catch {
      setHasFailed(true);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each person
  useEffect(() => void load(), []);

  const submit = async () => {
    setIsChecking(true);
    const userIdNumber = datum?.value || writtenAnswer(datum?.key ?? "", value, undefined);
    await dispatch(checkTwoFactor(KIV, { userIdNumber, episodeLegacyId: resultId }));
    setIsChecking(false);
  };
  if (hasFailed) return <FetchFailure reason={t("Something Went Wrong")} onRetry={load} />;
  if (!datum) return <UiSpinner />;
  return (
    <>
      <PatientDatumField name={datum.key} value={value} isLocked={datum.value !== ""} onChange={setValue} />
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
