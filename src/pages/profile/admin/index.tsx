import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { findEarlier } from "../../../core/page/ledger.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { focusFirstField } from "../../../health-record/first-field.ts";
import { kitView, UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { findUser } from "../../../records/user-requests.ts";
import { newPatientDraft, openDraft, unfinishedPatient } from "../../../staff/new-patient.ts";
import { formatCommunicationData } from "../communication.ts";
import { checkDuplicates, type ListedMatch, listedMatches, matchMessage, readMatch } from "../duplicates/index.ts";
import { ProfileForm, type Submission } from "../form/index.tsx";
import type { FormHandle, FormValues } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { LinkRow } from "../link-row.tsx";
import { changesOf } from "../saving.ts";
import type { Screen } from "../screen.ts";
import { surveyFields, withSurveyAnswer } from "../survey/index.ts";
import { newPatient, patientInLedger } from "./changes.ts";
import type { Conflict } from "./conflicts.ts";
import { ConflictsDialog } from "./conflicts-dialog.tsx";
import { type DuplicateAction, DuplicatesDialog } from "./duplicates-dialog.tsx";
import { registerPatient, returnWithPatient, saveUserByAdmin } from "./save.ts";
import "./patient-form.css";

const CHANNELS = ["wants_sms", "wants_email", "wants_voice"] as const;

/** What has changed of a known patient; the three channels are one answer. */
function changedData(KIV: Kiv, { values, changes: changed }: Submission): FormValues {
  const changes = withSurveyAnswer(KIV, changed);
  if (!CHANNELS.some((name) => name in changes)) return changes;
  const channels = CHANNELS.flatMap((name) => (name in values ? [[name, values[name]]] : []));
  const data = { ...changes, ...Object.fromEntries(channels) };
  formatCommunicationData(KIV, data);
  return data;
}

/** The patients who might be the new one. Nothing when the operator has been told something else. */
async function findMatches(
  KIV: Kiv,
  data: FormValues,
  form: FormHandle,
  outcome: Outcome,
): Promise<ListedMatch[] | undefined> {
  const tell = (msg: string) => outcome.tell({ type: "danger", msg });
  const answer = await checkDuplicates(KIV, data);
  if (!answer) return undefined;
  if (answer.result !== "OK") {
    if (answer.return && typeof answer.return === "object") form.showErrors(answer.return);
    tell(answer.msg || t("Something Went Wrong"));
    return undefined;
  }
  const match = readMatch(answer.return);
  if (!match) return [];
  const listed = listedMatches(match);
  if (!listed) tell(matchMessage(match, answer.msg));
  return listed;
}

const offeredActions = (KIV: Kiv): DuplicateAction[] => [
  ...(KIV.getLastPage() === "availabilities" ? (["use"] as const) : []),
  "ignore",
  ...(KIV.config.allowFamilies() ? (["relative"] as const) : []),
];

function InsuranceRow({ patient }: { patient: UserFields }) {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn("kivAllowPatientsManagePolicySubscriptions")) return null;
  return (
    <div>
      <LinkRow icon="ShieldLight" onClick={() => void KIV.loadPolicySelect(patient.id)}>
        {t("Kiv Profile Policies: of a patient")}
      </LinkRow>
      <div id="qv-policy-number-select" />
    </div>
  );
}

interface PatientFormProps {
  patient?: UserFields;
  draft: string;
  /** Stands below the title. */
  children?: ReactNode;
}

function PatientForm({ patient, draft, children }: PatientFormProps) {
  const KIV = useKiv();
  const [matches, setMatches] = useState<ListedMatch[]>([]);
  const [conflicts, setConflicts] = useState<Conflict[]>();
  /** What a dialog goes on with. */
  const waiting = useRef<{ data: FormValues; form: FormHandle }>(undefined);
  /** Those who were like a new patient before. */
  const known = useRef<string[]>([]);

  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  const isNew = !patient;
  useEffect(() => {
    if (isNew) focusFirstField(KIV, document.querySelector<HTMLElement>("#profileForm input"));
  }, [KIV, isNew]);

  const save = async (data: FormValues, form: FormHandle) => {
    waiting.current = { data, form };
    if (!patient) return registerPatient(KIV, data, form, known.current);
    setConflicts(await saveUserByAdmin(KIV, patient, data, form));
  };

  const submit = async (submission: Submission, form: FormHandle) => {
    if (patient) {
      const changes = changedData(KIV, { ...submission, changes: changesOf(KIV, patient.id ?? "", submission) });
      if (Object.keys(changes).length > 0) return save(changes, form);
      return KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    }
    const data = withSurveyAnswer(KIV, submission.values);
    formatCommunicationData(KIV, data);
    // Whoever is registered already, by a try whose answer was lost, would be found like themselves.
    const change = patientInLedger(KIV, asRecord(data), known.current);
    if (await findEarlier(KIV, newPatient, change)) return save(data, form);
    // The operator may go on to the next patient.
    const outcome = awaitOutcome(KIV, { about: change.about });
    const found = await findMatches(KIV, data, form, outcome);
    if (!found) return;
    known.current = found.map(({ id }) => id);
    waiting.current = { data, form };
    if (found.length === 0) await save(data, form);
    else if (outcome.isHere()) setMatches(found);
    else outcome.tell({ type: "warning", msg: t("Kiv New Patient Not Saved") });
  };

  const proceed = (action: DuplicateAction, id: string) => {
    setMatches([]);
    if (action === "use") return returnWithPatient(KIV, id);
    const { data, form } = waiting.current ?? {};
    if (data && form) void save(action === "relative" ? { ...data, parentid: id } : data, form);
  };

  const force = () => {
    setConflicts(undefined);
    const { data, form } = waiting.current ?? {};
    if (data && form) void save({ ...data, bypass_all_duplicates: true }, form);
  };

  return (
    <>
      <ProfileForm
        settings={{
          variant: patient ? "patient" : "newPatient",
          extraFields: surveyFields(KIV, { isRequired: false }),
        }}
        user={patient ?? {}}
        draft={draft}
        onSubmit={submit}
        onCancel={() => returnWithPatient(KIV, patient?.id)}
        submitLabel={t("Save")}
        slots={{
          top: (
            <>
              <h1 className="qv-card__title">
                {patient ? `${patient.fname ?? ""} ${patient.lname ?? ""}` : t("Kiv New Patient")}
              </h1>
              {children}
            </>
          ),
          afterName: patient && <InsuranceRow patient={patient} />,
        }}
      />
      {matches.length > 0 && (
        <DuplicatesDialog
          matches={matches}
          actions={offeredActions(KIV)}
          onClose={() => setMatches([])}
          onProceed={proceed}
        />
      )}
      <ConflictsDialog conflicts={conflicts} onClose={() => setConflicts(undefined)} onForce={force} />
    </>
  );
}

/** The form is empty for the next caller, and leads back to one who was not finished. */
function NewPatient({ first }: { first: string }) {
  const KIV = useKiv();
  const [draft, setDraft] = useState(first);
  const unfinished = unfinishedPatient(KIV, draft);
  return (
    <PatientForm key={draft} draft={draft}>
      {unfinished && (
        <UiNotice>
          <div className="qv-profile__unsaved">
            <span>
              <strong>{t("Kiv Profile Not Saved")}</strong>: {unfinished.name}
            </span>
            <UiButton type="light" size="small" onClick={() => setDraft(openDraft(unfinished.draft))}>
              {t("Kiv New Patient Continue")}
            </UiButton>
          </div>
        </UiNotice>
      )}
    </PatientForm>
  );
}

export const newProfile: Screen<void> = (KIV) => [
  kitView(KIV, <NewPatient first={newPatientDraft(KIV)} />),
  "never ages",
];

export const editProfile: Screen<{ id: string }> = async (KIV, { id }) => {
  const patient = await findUser(KIV, id);
  if (patient) return [kitView(KIV, <PatientForm patient={patient} draft={`patient-${id}`} />), "never ages"];
  return () => returnWithPatient(KIV, id, { type: "danger", msg: t("Something Went Wrong") });
};
