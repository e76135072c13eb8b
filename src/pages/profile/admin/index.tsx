/*
 * Builds the screens on which staff register a new patient or edit an existing one, both with
 * PatientForm. A submission for an existing patient is reduced to what has changed and then saved.
 * A submission for a new patient first passes a check for an earlier attempt and then a search for
 * similar patients. If either path finds duplicates, the data wait in a ref while a dialog is
 * open, and the decision of the staff sends them through the same save function again.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { checkEarlierSubmission } from "../../../core/page/change-tracker.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import { focusFieldOnDesktop } from "../../../health-record/focus-field-on-desktop.ts";
import { createKitView, UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import type { UserFields } from "../../../records/user.ts";
import { fetchUserWithAlerts } from "../../../records/user-requests.ts";
import {
  assignDraftToHistoryEntry,
  findUnfinishedPatientDraft,
  getOrAssignNewPatientDraftName,
} from "../../../staff/new-patient-drafts.ts";
import { t } from "../../../translations/translator.ts";
import { CHANNEL_FIELDS, formatCommunicationData } from "../communication-channels.ts";
import {
  checkDuplicates,
  getDuplicateErrorText,
  getSimilarPatients,
  parseDuplicateCheckResult,
  type SimilarPatient,
} from "../duplicates/index.ts";
import { toUserRecord } from "../form/form-values.ts";
import { ProfileForm, type Submission } from "../form/index.tsx";
import type { FormHandle, FormValues } from "../form/types.ts";
import { LinkRow } from "../link-row.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { getFieldsToSend } from "../save-profile.ts";
import { addSurveyAnswer, createSurveyFields } from "../survey/index.ts";
import { EditedPatientDuplicatesDialog } from "./edited-patient-duplicates-dialog.tsx";
import { createNewPatientChangeOptions, newPatientChange } from "./new-patient-change.ts";
import { type DuplicateAction, NewPatientDuplicatesDialog } from "./new-patient-duplicates-dialog.tsx";
import type { PatientWithSameData } from "./patients-with-same-data.ts";
import { registerPatient, returnWithPatient, saveUserByAdmin } from "./save-patient.ts";
import "./patient-form.css";

/**
 * Returns the changed fields of an existing patient. If one of the three channels has changed, returns all three,
 * because the platform stores them as a single value.
 */
function getChangedData(KIV: Kiv, { values, changes: changed }: Submission): FormValues {
  // Comes before the check of the channels, so that the early return contains the survey answer
  // too.
  const changes = addSurveyAnswer(KIV, changed);
  if (!CHANNEL_FIELDS.some((name) => name in changes)) return changes;
  // Takes the channels from all values of the form, not from the changes, so that unchanged ones
  // come along. A channel that the form does not contain is left out instead of being added as
  // undefined.
  const channelEntries = CHANNEL_FIELDS.flatMap((name) => (name in values ? [[name, values[name]]] : []));
  const data = { ...changes, ...Object.fromEntries(channelEntries) };
  // Changes the object in place, since the result of the call is not used. The spread above keeps
  // this from writing into the changes.
  formatCommunicationData(KIV, data);
  return data;
}

/**
 * Finds existing patients who are similar to the new one. Returns undefined if the request fails or the platform
 * reports another problem with the data. Staff then see an error.
 */
async function findSimilarPatients(
  KIV: Kiv,
  data: FormValues,
  form: FormHandle,
  requestContext: RequestContext,
): Promise<SimilarPatient[] | undefined> {
  const showError = (msg: string) => requestContext.notify({ type: "danger", msg });
  const response = await checkDuplicates(KIV, data);
  if (!response) return undefined;
  if (response.result !== "OK") {
    // The first condition also excludes null, for which typeof returns "object" as well. Field
    // errors appear in the form in addition to the general message.
    if (response.return && typeof response.return === "object") form.showErrors(response.return);
    showError(response.msg || t("Something Went Wrong"));
    return undefined;
  }
  const match = parseDuplicateCheckResult(response.return);
  // No match means that nobody is similar. The empty list lets the caller save, whereas undefined
  // would stop it.
  if (!match) return [];
  const similarPatients = getSimilarPatients(match);
  // A match without a usable list of patients counts as a failure, so the undefined returned below
  // stops the save.
  if (!similarPatients) showError(getDuplicateErrorText(match, response.msg));
  return similarPatients;
}

/**
 * The order matters, because the dialog initially selects the first action. Staff who came from
 * the availabilities page start with "use", all others with "ignore". Since "ignore" has no
 * condition, the list is never empty.
 */
const getDuplicateActions = (KIV: Kiv): DuplicateAction[] => [
  ...(KIV.getLastPage() === "availabilities" ? (["use"] as const) : []),
  "ignore",
  ...(KIV.config.allowFamilies() ? (["relative"] as const) : []),
];

function InsuranceRow({ patient }: { patient: UserFields }) {
  const KIV = useKiv();
  // The hook has to run before this return, because React needs the same hooks in every render.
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
  /**
   * Decides the mode of the form: without a patient it registers a new one, with a patient it
   * edits that record.
   */
  patient?: UserFields;
  draft: string;
  /** Elements below the title. */
  children?: ReactNode;
}

/**
 * Keeps one state per dialog: matches for a new patient, patientsWithSameData for an edited one.
 * What is needed only in event handlers is kept in refs, because a change to it does not need a
 * new render.
 */
function PatientForm({ patient, draft, children }: PatientFormProps) {
  const KIV = useKiv();
  const [matches, setMatches] = useState<SimilarPatient[]>([]);
  const [patientsWithSameData, setPatientsWithSameData] = useState<PatientWithSameData[]>();
  /** The data that are saved when staff confirm a dialog. */
  const pendingSave = useRef<{ data: FormValues; form: FormHandle }>(undefined);
  /** Ids of similar patients who were registered before this one. */
  const similarPatientIds = useRef<string[]>([]);

  // The void operator makes the effect return undefined, because React would treat a returned
  // function as a cleanup.
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  const isNew = !patient;
  // React runs effects after it has put the elements into the document, so the query can find the
  // input. An existing patient's form does not move the focus.
  useEffect(() => {
    if (isNew) focusFieldOnDesktop(KIV, document.querySelector<HTMLElement>("#profileForm input"));
  }, [KIV, isNew]);

  // Remembers what it sends, so that a dialog opened by the result can repeat the save with the
  // same data. For an existing patient, the result goes straight into the state: a list is handed
  // to the dialog, and undefined clears it.
  const save = async (data: FormValues, form: FormHandle) => {
    pendingSave.current = { data, form };
    if (!patient) return registerPatient(KIV, data, form, similarPatientIds.current);
    setPatientsWithSameData(await saveUserByAdmin(KIV, patient, data, form));
  };

  const submit = async (submission: Submission, form: FormHandle) => {
    if (patient) {
      // First getFieldsToSend determines the changes, then getChangedData adds what has to be sent
      // with them. The values of the submission stay complete, because the channels are filled in
      // from them.
      const changes = getChangedData(KIV, {
        ...submission,
        changes: getFieldsToSend(KIV, patient.id ?? "", submission),
      });
      // Without any remaining change, no save starts and staff get a warning instead.
      if (Object.keys(changes).length > 0) return save(changes, form);
      return KIV.execute("KIV:alert", { type: "warning", msg: t("KIV Edit Profile No Information Has Changed") });
    }
    // There is no earlier record to compare with, so all values are sent and not only the changes.
    const data = addSurveyAnswer(KIV, submission.values);
    formatCommunicationData(KIV, data);
    // Skips the search for similar patients if an earlier attempt may have registered this patient already, because the
    // search would find that new record.
    const change = createNewPatientChangeOptions(KIV, toUserRecord(data), similarPatientIds.current);
    // On a repeated submission, the change still carries the ids from the previous search. The
    // check skips these patients, so that none of them is mistaken for the result of the earlier
    // attempt.
    if (await checkEarlierSubmission(KIV, newPatientChange, change)) return save(data, form);
    // Creates the request context before the search, because staff may open the next patient in the meantime.
    const requestContext = createRequestContext(KIV, { subjectName: change.subjectName });
    const similarPatients = await findSimilarPatients(KIV, data, form, requestContext);
    // Only undefined stops here. An empty list is truthy and continues to the save below.
    if (!similarPatients) return;
    // Has to be set before the save, because registerPatient passes these ids on as the patients
    // who existed before.
    similarPatientIds.current = similarPatients.map(({ id }) => id);
    // The save function sets this too, but the dialog can open before that function has run for
    // these data.
    pendingSave.current = { data, form };
    // Saves at once if nobody is similar. Otherwise staff have to decide, which they can only do
    // while this form is on the page. If they have left it, a warning says that the patient was
    // not saved.
    if (similarPatients.length === 0) await save(data, form);
    else if (requestContext.isStillOnPage()) setMatches(similarPatients);
    else requestContext.notify({ type: "warning", msg: t("Kiv New Patient Not Saved") });
  };

  // Carries out the decision from the dialog for new patients. With "use", nothing is saved and
  // the existing patient is returned. With "relative", the chosen id is added as parentid. With
  // "ignore", the data are saved unchanged and the id is not used.
  const proceed = (action: DuplicateAction, id: string) => {
    setMatches([]);
    if (action === "use") return returnWithPatient(KIV, id);
    const { data, form } = pendingSave.current ?? {};
    if (data && form) void save(action === "relative" ? { ...data, parentid: id } : data, form);
  };

  // Repeats the refused save with a flag in the data. The dialog closes first, and gets patients
  // again only if the new save also resolves with some.
  const saveAnyway = () => {
    setPatientsWithSameData(undefined);
    const { data, form } = pendingSave.current ?? {};
    if (data && form) void save({ ...data, bypass_all_duplicates: true }, form);
  };

  return (
    <>
      <ProfileForm
        settings={{
          variant: patient ? "patient" : "newPatient",
          extraFields: createSurveyFields(KIV, { isRequired: false }),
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
        <NewPatientDuplicatesDialog
          matches={matches}
          actions={getDuplicateActions(KIV)}
          onClose={() => setMatches([])}
          onProceed={proceed}
        />
      )}
      <EditedPatientDuplicatesDialog
        patients={patientsWithSameData}
        onClose={() => setPatientsWithSameData(undefined)}
        onSaveAnyway={saveAnyway}
      />
    </>
  );
}

/** Shows the form for a new patient. If the registration of another patient was not finished, a button continues it. */
function NewPatientForm({ initialDraft }: { initialDraft: string }) {
  const KIV = useKiv();
  // The draft is also the key of PatientForm. When staff continue another patient, the key
  // changes, so React discards the current form with its state and refs and mounts a new one.
  const [draft, setDraft] = useState(initialDraft);
  // Runs in every render, so the notice is determined again after a switch to another draft.
  const previousPatient = findUnfinishedPatientDraft(KIV, draft);
  return (
    <PatientForm key={draft} draft={draft}>
      {previousPatient && (
        <UiNotice>
          <div className="qv-profile__unsaved">
            <span>
              <strong>{t("Kiv Profile Not Saved")}</strong>: {previousPatient.name}
            </span>
            <UiButton
              type="light"
              size="small"
              onClick={() => setDraft(assignDraftToHistoryEntry(previousPatient.draft))}
            >
              {t("Kiv New Patient Continue")}
            </UiButton>
          </div>
        </UiNotice>
      )}
    </PatientForm>
  );
}

/**
 * Needs no request, so it returns its view immediately. The name of the draft is determined once,
 * before the first render.
 */
export const newProfile: CreateScreen<void> = (KIV) => [
  createKitView(KIV, <NewPatientForm initialDraft={getOrAssignNewPatientDraftName(KIV)} />),
  "never ages",
];

/**
 * Waits for the patient before it creates the view, so the form always starts with the record. If
 * there is none, it returns a function instead, which leaves the page with an error. The draft
 * name contains the id, such as "patient-12" for the id 12, which keeps the drafts of different
 * patients apart.
 */
export const editProfile: CreateScreen<{ id: string }> = async (KIV, { id }) => {
  const patient = await fetchUserWithAlerts(KIV, id);
  if (patient) return [createKitView(KIV, <PatientForm patient={patient} draft={`patient-${id}`} />), "never ages"];
  return () => returnWithPatient(KIV, id, { type: "danger", msg: t("Something Went Wrong") });
};
