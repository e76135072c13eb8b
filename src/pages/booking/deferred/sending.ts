/*
 * Checks, sends and follows up a deferred request. `bookDeferred` has the form validated, builds
 * the payload, takes the stored request away and waits for the outcome. On failure it puts the
 * request back in the store and in storage; on success it opens the clinic's own form or uploads
 * the files and goes on. The API status frames all this: it is pending from before the first wait
 * until one of the exits settles it.
 */
import { isOffline } from "../../../core/device/offline-dialog.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { answerOrNothing } from "../../../core/requests/certain-answer.ts";
import { documentUploadBody } from "../../../kit/clinic/upload-document.ts";
import { t } from "../../../phrases/translator.ts";
import { answeredRequest, endRequest, requestNumbers } from "../../../staff/linked-request.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { omitKeys, pickKeys } from "../../../utilities/record-keys.ts";
import { forgetAnswers } from "../../../visit/deferred/kept-answers.ts";
import {
  alertOf,
  goOnAfterRequest,
  openOwnForm,
  relativeFields,
  sendRequest,
  tellOutcome,
} from "../../../visit/deferred/sending.ts";
import { hasOwnForm } from "../../../visit/deferred/starting.ts";
import { untilSent } from "../../../visit/deferred/until-sent.ts";
import { changeVisit, readVisit } from "../../../visit/visit.ts";
import { documentsOf, isMissing, showField } from "../validation.ts";
import { forgetFiles, keepRequest } from "./opening.ts";
import { buildDeferredRequestPayload } from "./payload.ts";
import {
  buildSummaryInfo,
  type DeferredAction,
  type FieldSet,
  setBookDeferredApi,
  setCommunicationFieldsErrors,
  setCustomFieldsErrors,
  setDeferredObject,
  setPrescriptionPolicyFieldsErrors,
  setUnanswered,
} from "./store.ts";

/** Marks what is missing; true when the request is complete. */
const validateRequest = (): DeferredAction<boolean> => (dispatch, getState) => {
  const state = getState();
  const { data } = state.requestFields;
  // Fields that have not loaded count as incomplete, so nothing can be sent before `data` exists.
  if (!data) return false;
  const missing = (fields: FieldSet) =>
    Object.values(fields).flatMap((field) => (isMissing(state, field) ? [field.id] : []));
  const contacts = missing(data.communicationFields);
  const questions = missing(data.customFields);
  const prescription = missing(data.prescriptionPolicyFields);
  // The three lists are dispatched even when empty, so that each attempt reports the present state
  // of every set.
  dispatch(setCommunicationFieldsErrors(contacts));
  dispatch(setCustomFieldsErrors(questions));
  dispatch(setPrescriptionPolicyFieldsErrors(prescription));
  // The order decides which field is shown: no missing contacts, questions "a" and "b" and
  // prescription "c" give "a". With nothing missing, `first` is undefined and the result is true.
  const [first] = [...contacts, ...questions, ...prescription];
  if (first) showField(first);
  return !first;
};

const postAppRequestDocument = (KIV: Kiv, document: object, requestid: Id) =>
  answerOrNothing(KIV, {
    searchPath: `apprequest/${pathSegment(requestid)}/downloads`,
    ajax: {
      options: { method: "POST" },
      data: { ...document },
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
    },
  });

/** Sends one file after another; says of those that the clinic lacks why, as far as it has told. */
export async function uploadAppRequestDocuments(
  KIV: Kiv,
  documents: readonly object[],
  requestid: Id | undefined,
): Promise<{ isAnyMissing: boolean; reasons: string[] }> {
  // Without a request id nothing is posted: two documents count as missing, an empty list does
  // not.
  if (requestid === undefined) return { isAnyMissing: documents.length > 0, reasons: [] };
  let isAnyMissing = false;
  const reasons: string[] = [];
  for (const document of documents) {
    // A failed call becomes undefined, so the loop goes on with the next document. That one counts
    // as missing but adds no reason; only an answer with a message does.
    const answer = await postAppRequestDocument(KIV, document, requestid).catch(() => undefined);
    if (answer?.result === "OK") continue;
    isAnyMissing = true;
    if (answer?.msg) reasons.push(answer.msg);
  }
  return { isAnyMissing, reasons };
}

/** The app's own, and what goes along only with its own patient. */
const notSent = [
  "res_custom_survey_field",
  "others",
  "lang",
  "app_request_email",
  "originInsuranceid",
  "prescription_code",
  "prescription_priority",
  "user_idnumber",
] as const;

/** Sends the request. Unless the clinic has it, the page stays with everything that was typed. */
export const bookDeferred =
  (KIV: Kiv): DeferredAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { deferredObject: request, bookDeferredApi } = state.global;
    const { selectedUser: person } = state.userSelect;
    const { data } = state.requestFields;
    // Validation comes last because it dispatches marks and shows a field; a second call during
    // sending must return before that.
    if (!data || bookDeferredApi.status === ApiStatus.pending || !dispatch(validateRequest())) return;
    if (!person) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("User is required.") });
      return;
    }
    if (isOffline(KIV)) return;
    // Read before the first wait, so that later saving and clearing concern the user who began
    // sending, even if the login changes meanwhile.
    const ownerid = KIV.getLoggedUserId();
    const settle = (status: ApiStatus, error: string | null = null) => dispatch(setBookDeferredApi({ status, error }));

    settle(ApiStatus.pending);
    const isForm = hasOwnForm(request);
    const relative = isForm ? await relativeFields(KIV, person.id) : {};
    // Without an own form the value is an empty object, which is truthy and passes; only a missing
    // result of `relativeFields` stops here.
    if (!relative) {
      settle(ApiStatus.rejected);
      return;
    }
    const { customFields, communicationFields, prescriptionPolicyFields } = data;
    const files = Object.values(customFields).flatMap((field) => documentsOf(state, field));
    // The keys are left out of the request only. A filled prescription field with one of those
    // names would still enter the payload, as the builder adds it afterwards. Upload fields become
    // "1" or "" by whether they have documents.
    const payload = buildDeferredRequestPayload(
      omitKeys(request, notSent),
      prescriptionPolicyFields,
      customFields,
      communicationFields,
      person,
      (field) => documentsOf(state, field).length > 0,
      KIV.config.getInstanceConfig("defaultPrefix"),
    );
    // While it is under way it is not stored: coming back must not send it again.
    const forget = () => {
      changeVisit(KIV, { request: undefined });
      forgetAnswers(KIV, { activityid: request.activityid, requestedFor: person.id });
    };
    forget();
    // Taken before sending and used again for `endRequest`, so both concern the same request even
    // if another is begun during the wait.
    const answered = pickKeys(answeredRequest(KIV), requestNumbers);
    const patient = KIV.isAdminLoggedIn() ? person.name : undefined;
    const sending = sendRequest(KIV, request, { answers: payload, requestedFor: person.id, patient, answered });
    // The callback reads the state when it is called, so it keeps what the form holds then, not
    // the snapshot from the start.
    const outcome = await untilSent(sending, () => keepRequest(KIV, getState(), ownerid), forget);
    if (outcome.kind !== "sent") {
      if (outcome.kind === "unanswered") dispatch(setUnanswered());
      const { left } = outcome;
      // Must precede `keepRequest` below, which reads the store afresh: what is `left` is then
      // stored instead of the whole request.
      if (left) dispatch(setDeferredObject({ deferredObject: left, summaryInfo: buildSummaryInfo(KIV, left) }));
      // Whoever has begun another request in the meantime goes on with that one, and nothing stays after a sign-out.
      if (!readVisit(KIV, "request", ownerid)) keepRequest(KIV, getState(), ownerid);
      // Ends the pending status, which would otherwise block every further attempt.
      settle(ApiStatus.rejected);
      tellOutcome(KIV, outcome);
      return;
    }
    forgetFiles(KIV, ownerid);
    if (KIV.isAdminLoggedIn()) endRequest(KIV, answered);
    if (isForm) {
      openOwnForm(KIV, request, relative);
    } else {
      let isAnyMissing = false;
      const reasons = new Set<string>();
      // Every file goes to every request id: two files and two other ids make six posts, one after
      // another. The set names a reason once, even if several requests report it.
      for (const id of [outcome.id, ...(outcome.otherIds ?? [])]) {
        const sent = await uploadAppRequestDocuments(KIV, files.map(documentUploadBody), id);
        isAnyMissing ||= sent.isAnyMissing;
        for (const reason of sent.reasons) reasons.add(reason);
      }
      const msg = [t("KIV Summary Upload Document Error: request"), ...reasons].join(" ");
      const missing: AlertOptions = { type: "warning", msg, ignoreTimeout: true };
      // The warning about missing files takes the place of the outcome's usual alert.
      goOnAfterRequest(KIV, isAnyMissing ? missing : alertOf(outcome), outcome.sender, person.id);
    }
    // Comes after the uploads, so the status stays pending and a repeated call returns early until
    // they are done.
    settle(ApiStatus.fulfilled);
  };
