/*
 * Sends a request for an appointment that the clinic answers later, together with its files.
 * bookDeferred checks the form, removes the saved copy, sends the request and then either restores
 * that copy or moves on. After success, a request with a clinic form opens that form, while others
 * get their files uploaded before the page is left. The sending status in the store spans the
 * whole run and keeps a second one from starting.
 */
import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { Id } from "../../../core/platform-data.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { fetchUncheckedResponse } from "../../../core/requests/unchecked-response.ts";
import { createUploadBody } from "../../../kit/clinic/documents-slice.ts";
import { getBookingDraft, updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { saveDraftIfClosedWhileSending } from "../../../scheduling/deferred/save-draft-if-closed.ts";
import {
  fetchPatientFormFields,
  getDeferredRequestAlert,
  leaveDeferredRequestPage,
  notifyDeferredRequestResult,
  openClinicForm,
  sendDeferredRequestToPlatform,
} from "../../../scheduling/deferred/send-request.ts";
import { hasClinicForm as usesClinicForm } from "../../../scheduling/deferred/start-request.ts";
import { deleteUnsentForm } from "../../../scheduling/unsent-forms.ts";
import {
  deleteAnsweredWebsiteRequest,
  getWebsiteRequestOfBooking,
  WEBSITE_REQUEST_ID_PARAMETERS,
} from "../../../staff/website-request.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { omitKeys, pickKeys } from "../../../utilities/record-keys.ts";
import { getDocumentsOfField, isValueMissing, scrollToFieldAndFocus } from "../validation.ts";
import { buildDeferredRequestPayload } from "./payload.ts";
import { saveRequestForm } from "./request-form.ts";
import {
  buildSummaryInfo,
  type DeferredThunk,
  type FieldSet,
  setCommunicationFieldsErrors,
  setCustomFieldsErrors,
  setPrescriptionPolicyFieldsErrors,
  setRequestAndSummary,
  setResultUnknown,
  setSendingStatus,
} from "./store.ts";

/** Shows errors at missing fields. Returns true if the request is complete. */
const validateRequestForm = (): DeferredThunk<boolean> => (dispatch, getState) => {
  // One snapshot serves all three groups, so they are judged by the same values.
  const state = getState();
  const { data } = state.requestFields;
  if (!data) return false;
  const getMissingFieldIds = (fields: FieldSet) =>
    Object.values(fields).flatMap((field) => (isValueMissing(state, field) ? [field.id] : []));
  const missingContacts = getMissingFieldIds(data.communicationFields);
  const missingCustomFields = getMissingFieldIds(data.customFields);
  const missingPrescriptionFields = getMissingFieldIds(data.prescriptionPolicyFields);
  // All three groups are dispatched before the result is returned, so the user sees every missing
  // field at once and not just the first.
  dispatch(setCommunicationFieldsErrors(missingContacts));
  dispatch(setCustomFieldsErrors(missingCustomFields));
  dispatch(setPrescriptionPolicyFieldsErrors(missingPrescriptionFields));
  // The order of the groups decides where the page scrolls. If an email address and a custom field
  // are both missing, the email address gets the focus, because contacts come first.
  const [firstMissing] = [...missingContacts, ...missingCustomFields, ...missingPrescriptionFields];
  if (firstMissing) scrollToFieldAndFocus(firstMissing);
  return !firstMissing;
};

const postAppRequestDocument = (KIV: Kiv, document: object, requestid: Id) =>
  fetchUncheckedResponse(KIV, {
    searchPath: `apprequest/${encodePathSegment(requestid)}/downloads`,
    ajax: {
      options: { method: "POST" },
      data: { ...document },
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
    },
  });

/** Uploads all files, one after another. Returns whether any is missing, and the platform's reasons. */
export async function uploadAppRequestDocuments(
  KIV: Kiv,
  documents: readonly object[],
  requestid: Id | undefined,
): Promise<{ isAnyMissing: boolean; reasons: string[] }> {
  // Without an id there is nothing to attach files to, so any file counts as missing. An empty
  // list is still a success.
  if (requestid === undefined) return { isAnyMissing: documents.length > 0, reasons: [] };
  let isAnyMissing = false;
  const reasons: string[] = [];
  for (const document of documents) {
    // A failed call becomes undefined, so the loop goes on with the next file. That file counts as
    // missing, but adds no reason.
    const response = await postAppRequestDocument(KIV, document, requestid).catch(() => undefined);
    if (response?.result === "OK") continue;
    isAnyMissing = true;
    if (response?.msg) reasons.push(response.msg);
  }
  return { isAnyMissing, reasons };
}

/**
 * Fields that are not sent with the form: those that only the app needs, and the prescription of the search, which may
 * belong to another patient.
 */
const OMITTED_FIELDS = [
  "res_custom_survey_field",
  "others",
  "lang",
  "app_request_email",
  "originInsuranceid",
  "prescription_code",
  "prescription_priority",
  "user_idnumber",
] as const;

/** Sends the request. If that fails, the page stays open with all values. */
export const bookDeferred =
  (KIV: Kiv): DeferredThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // This snapshot is taken before the first wait. Edits made while the request is being sent do
    // not reach the payload or the files, whereas the saving code below calls getState again to
    // get the current values.
    const state = getState();
    const { deferredObject: request, bookDeferredApi, phoneCallId } = state.global;
    const { selectedUser: patient } = state.userSelect;
    const { data } = state.requestFields;
    // Validation comes last because it marks fields and scrolls, which must not happen while a
    // request is already under way.
    if (!data || bookDeferredApi.status === ApiStatus.pending || !dispatch(validateRequestForm())) return;
    if (!patient) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("User is required.") });
      return;
    }
    // These checks run before the status becomes pending, so leaving here needs no reset.
    if (notifyIfOffline(KIV)) return;
    // The id is kept now because the user may sign out during the waits below, and a failed
    // request must still be saved under its owner.
    const ownerid = KIV.getLoggedUserId();
    const setStatus = (status: ApiStatus, error: string | null = null) => dispatch(setSendingStatus({ status, error }));

    setStatus(ApiStatus.pending);
    const hasClinicForm = usesClinicForm(request);
    // The empty object stands for a request without a clinic form and passes the next check. Only
    // a falsy result of the fetch stops the sending, and the saved request has not been deleted by
    // then.
    const familyMemberFields = hasClinicForm ? await fetchPatientFormFields(KIV, patient.id) : {};
    if (!familyMemberFields) {
      setStatus(ApiStatus.rejected);
      return;
    }
    const { customFields, communicationFields, prescriptionPolicyFields } = data;
    // The files are collected separately, since the payload builder is only told whether a field
    // has any.
    const files = Object.values(customFields).flatMap((field) => getDocumentsOfField(state, field));
    const payload = buildDeferredRequestPayload(
      omitKeys(request, OMITTED_FIELDS),
      prescriptionPolicyFields,
      customFields,
      communicationFields,
      patient,
      (field) => getDocumentsOfField(state, field).length > 0,
      KIV.config.getInstanceConfig("defaultPrefix"),
    );
    // Deletes the saved request while it is being sent, so that a return to this page does not send it again.
    const deleteSavedRequest = () => {
      updateBookingDraft(KIV, { request: undefined });
      deleteUnsentForm(KIV, "request", patient.id);
    };
    deleteSavedRequest();
    const websiteRequest = pickKeys(getWebsiteRequestOfBooking(KIV), WEBSITE_REQUEST_ID_PARAMETERS);
    const patientName = KIV.isAdminLoggedIn() ? patient.name : undefined;
    const sendingPromise = sendDeferredRequestToPlatform(KIV, request, {
      formValues: payload,
      patientId: patient.id,
      patient: patientName,
      websiteRequest,
    });
    // Sending has already begun when its promise is passed in. The first callback marks the result
    // as unknown before it calls getState, so that the saved form carries the mark.
    const sendResult = await saveDraftIfClosedWhileSending(
      sendingPromise,
      () => {
        dispatch(setResultUnknown());
        saveRequestForm(KIV, getState(), ownerid);
      },
      deleteSavedRequest,
    );
    if (sendResult.kind !== "sent") {
      if (sendResult.kind === "unknown") dispatch(setResultUnknown());
      // If a part of the request remains, it replaces the request on the page along with its
      // summary. This has to happen before the form is saved, or the copy would still hold the
      // whole request.
      const { missingPart: remainingRequest } = sendResult;
      if (remainingRequest)
        dispatch(
          setRequestAndSummary({
            deferredObject: remainingRequest,
            summaryInfo: buildSummaryInfo(KIV, remainingRequest),
          }),
        );
      // Saves the failed request, unless the user has started another one in the same phone call or has signed out.
      if (KIV.localStorage.get("phoneCallId") !== phoneCallId || !getBookingDraft(KIV, "request", ownerid))
        saveRequestForm(KIV, getState(), ownerid);
      // Leaving the pending status is what allows the user to try again.
      setStatus(ApiStatus.rejected);
      notifyDeferredRequestResult(KIV, sendResult);
      return;
    }
    if (KIV.isAdminLoggedIn()) deleteAnsweredWebsiteRequest(KIV, websiteRequest);
    // Files are not uploaded on this path. The clinic form gets the request and the patient's
    // fields fetched earlier.
    if (hasClinicForm) {
      openClinicForm(KIV, request, familyMemberFields);
    } else {
      let isAnyMissing = false;
      // A set shows a reason once, even if several files were refused for it.
      const reasons = new Set<string>();
      // Every request that was created gets all the files: two files and one further id make four
      // uploads.
      for (const id of [sendResult.id, ...(sendResult.otherIds ?? [])]) {
        const uploadResult = await uploadAppRequestDocuments(KIV, files.map(createUploadBody), id);
        // The upload is awaited in a statement of its own. Inside this assignment it would be
        // skipped as soon as one file was missing.
        isAnyMissing ||= uploadResult.isAnyMissing;
        for (const reason of uploadResult.reasons) reasons.add(reason);
      }
      const msg = [t("KIV Summary Upload Document Error: request"), ...reasons].join(" ");
      const missingFilesAlert: AlertOptions = { type: "warning", msg, ignoreTimeout: true };
      // The request itself has been accepted by now, so missing files lead to a warning in place
      // of the usual message and not to a rejected status.
      leaveDeferredRequestPage(
        KIV,
        isAnyMissing ? missingFilesAlert : getDeferredRequestAlert(sendResult),
        sendResult.requestContext,
        patient.id,
      );
    }
    // The status stays pending during the uploads, so the request cannot be sent twice in that
    // time.
    setStatus(ApiStatus.fulfilled);
  };
