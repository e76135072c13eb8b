import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { UploadedDocument } from "../../kit/clinic/documents-slice.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import type { UnfinishedWork } from "../../shell/confirm-draft-loss.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getBookingDraft, updateBookingDraft } from "../booking-draft.ts";
import { deleteStaffDraft, findStaffDraft, getStaffDraftKey, saveStaffDraft } from "../staff-drafts.ts";
import { findDraftPatientId } from "./request-patient.ts";

/**
 * What the user has typed into the request form. It is restored after a reload, a new sign-in, or after adding a family
 * member.
 */
export interface DeferredRequestDraft<Values = Record<string, string>> {
  activityid: Id | undefined;
  patientId: Id | undefined;
  values: Values;
  /** The form already contained values when the patient was changed. The page then warns that they were kept. */
  hadValuesBefore?: boolean | undefined;
  /** Key: patient id. Questionnaires that were answered for patients other than the chosen one. */
  valuesOfOtherPatients?: Record<string, Record<string, unknown>> | undefined;
  /** The request was sent, but it is unknown whether it has reached the clinic. */
  isResultUnknown?: boolean;
  /** Set if the user has typed something, because a sign-out then asks for confirmation. */
  work?: UnfinishedWork | undefined;
}

type DeferredRequestDraftKey = Pick<DeferredRequestDraft, "activityid" | "patientId">;

const getStaffRequestDraftKey = (KIV: Kiv, { activityid, patientId }: DeferredRequestDraftKey, ownerid?: Id) =>
  getStaffDraftKey(KIV, "request", patientId, activityid, ownerid);

/**
 * Removes contacts that the app has prefilled, because the user may correct them in the profile before returning to the
 * form.
 */
export function omitPrefilledContacts<Value>(KIV: Kiv, values: Record<string, Value>): Record<string, Value> {
  const { email, phone } = KIV.getLoggedUserData() ?? {};
  const ownContacts: Record<string, unknown> = { communication_email: email, communication_phone: phone };
  const isOwnContact = ([name, value]: [string, Value]) =>
    name in ownContacts && (value || "") === (ownContacts[name] || "");
  return Object.fromEntries(Object.entries(values).filter((entry) => !isOwnContact(entry)));
}

export function saveDeferredRequestDraft<Values>(
  KIV: Kiv,
  requestForm: DeferredRequestDraft<Values>,
  ownerid?: Id,
  files: UploadedDocument[] = [],
): void {
  const { activityid } = requestForm;
  const name = getStaffRequestDraftKey(KIV, requestForm, ownerid);
  if (name) saveStaffDraft(KIV, name, requestForm, files, ownerid);
  updateBookingDraft(KIV, { requestForm: name ? undefined : requestForm }, ownerid);
  KIV.localStorage.findUserSection(ownerid)?.memory.set("requestFiles", name ? undefined : { activityid, files });
}

/** With `draftKey`, also deletes the draft that staff have saved for this service and patient. */
export function deleteDeferredRequestDraft(KIV: Kiv, draftKey?: DeferredRequestDraftKey): void {
  updateBookingDraft(KIV, { requestForm: undefined });
  if (draftKey) deleteStaffDraft(KIV, getStaffRequestDraftKey(KIV, draftKey));
}

const findStaffRequestDraft = <Values>(KIV: Kiv, { activityid }: DeferredRequest) =>
  findStaffDraft<DeferredRequestDraft<Values>>(
    KIV,
    getStaffRequestDraftKey(KIV, { activityid, patientId: findDraftPatientId(KIV) }),
  );

export function findDeferredRequestDraft<Values = Record<string, string>>(
  KIV: Kiv,
  request: DeferredRequest,
): DeferredRequestDraft<Values> | undefined {
  const staffDraft = findStaffRequestDraft<Values>(KIV, request);
  if (staffDraft) return staffDraft.form;
  const savedDraft = getBookingDraft(KIV, "requestForm") as DeferredRequestDraft<Values> | undefined;
  const isForThisRequest =
    savedDraft &&
    String(savedDraft.activityid) === String(request.activityid) &&
    // A draft that staff have typed for one patient must not appear for the next one.
    (!KIV.isAdminLoggedIn() ||
      empty(savedDraft.patientId) ||
      String(savedDraft.patientId) === String(findDraftPatientId(KIV)));
  return isForThisRequest ? savedDraft : undefined;
}

/**
 * Returns the uploaded files of this draft. Removes them from memory, unless they belong to a staff draft. A reload
 * deletes all files.
 */
export function takeDeferredRequestFiles(KIV: Kiv, request: DeferredRequest): UploadedDocument[] | undefined {
  const savedFiles = KIV.localStorage.memory.take("requestFiles");
  return (
    findStaffRequestDraft(KIV, request)?.files ??
    (String(savedFiles?.activityid) === String(request.activityid) ? savedFiles?.files : undefined)
  );
}
