import { usesNewerPage } from "../../../core/config/front-ends.ts";
import { type Id, itemsOf, newPersonId, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { wayBack } from "../../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { announceChange, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { goBackToAnchorPageWithUserID } from "../anchor-page.ts";
import type { FormHandle, FormValues } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { readSavedAnswer, sendRecord, settledAnswer } from "../saved-answer.ts";
import { parseEmptyData } from "../validation/index.ts";
import { type Conflict, conflictOf, fetchPatients } from "./conflicts.ts";

/** To the patients' console on that patient, or to the page that wanted one. */
export function returnWithPatient(KIV: Kiv, userid: Id | undefined, alert?: AlertOptions): void {
  const comesFromConsole = KIV.getLastPage() === "patients";
  if (comesFromConsole && (empty(userid) || !alert)) {
    KIV.goToLastPage(alert);
  } else if (comesFromConsole || ["", "patients"].includes(wayBack(KIV).page)) {
    // After a sign-in or a link no other page waits for the patient.
    const route = usesNewerPage(KIV, "patients") ? `user/${pathSegment(userid)}` : `query/userid=${userid}`;
    KIV.changePage("patients", empty(userid) ? null : route, { alert });
  } else {
    goBackToAnchorPageWithUserID(KIV, userid, alert);
  }
}

interface PatientToSave {
  /** Nothing for a new patient. */
  patient?: UserFields;
  data: FormValues;
  form: FormHandle;
  outcome: Outcome;
  /** Looks a new patient up when the platform's answer was lost. */
  findSaved?(): Promise<Id | undefined>;
}

/** Saves the patient and leaves. Resolves with the patients who have the same data, when the platform names them. */
export async function saveUserByAdmin(
  KIV: Kiv,
  { patient, data, form, outcome, findSaved }: PatientToSave,
): Promise<Conflict[] | undefined> {
  const record = KIV.request("user:entity:new");
  if (patient) record.set(patient);
  const sent = await sendRecord(KIV, record, parseEmptyData(data), form, false, outcome);
  const found = !patient && sent?.exception === NO_ANSWER ? await findSaved?.() : undefined;
  const answer: ResponseEnvelope | undefined = found
    ? { result: "OK", return: found }
    : await settledAnswer(KIV, patient?.id, sent, data, outcome);
  const isAsked = answer?.exception === "VELQUIN_USER_DUPLICATE" && patient && outcome.isHere();
  const others = isAsked ? itemsOf(answer.return as { user_id: Id }[] | undefined) : [];
  if (others.length > 0) {
    const known = await fetchPatients(
      KIV,
      others.map(({ user_id }) => user_id),
    );
    if (known) return known.map((user) => conflictOf(user, { ...patient, ...asRecord(data) }));
    outcome.tell({ type: "danger", msg: t("KIV Update User Failed") });
    return undefined;
  }
  const duplicateText = answer?.msg || t("User Update Unique Matching");
  const saved = readSavedAnswer(KIV, answer, { isOwn: false, duplicateText, form, outcome });
  if (!answer || !saved.isStored) return undefined;
  announceChange(KIV, "patients");
  const id = patient?.id ?? newPersonId(answer);
  const isPlain = saved.alert.type === "success";
  const thanks = { type: "success" as const, msg: t("Kiv Operator Update Patient Success Banner") };
  const alert = isPlain ? thanks : saved.alert;
  if (!outcome.isHere()) {
    outcome.tell(alert);
    return undefined;
  }
  if (KIV.localStorage.has("patientBookingDetails")) {
    KIV.localStorage.set("patientBookingDetails", { ...patient, ...asRecord(data), id, userid: id, memberid: id });
  }
  returnWithPatient(KIV, id, alert);
  return undefined;
}
