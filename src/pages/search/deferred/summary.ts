/*
 * Runs the page on which a signed-in patient completes and sends a deferred request. It takes the
 * saved request, finds the patient and an earlier draft, and shows the form; the view's events
 * then update the state held in the closures of summaryRequest and save the form after each
 * change. On submit, the request goes to the platform or, if there is a form URL, the clinic's
 * form is opened. The saved request is deleted before sending and restored if sending fails, so it
 * must not be saved elsewhere in between.
 */
import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { User } from "../../../records/user.ts";
import { getBookingDraft, updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { findDeferredRequestDraft, omitPrefilledContacts } from "../../../scheduling/deferred/request-draft.ts";
import { findDeferredRequestPatientId } from "../../../scheduling/deferred/request-patient.ts";
import { saveDraftIfClosedWhileSending } from "../../../scheduling/deferred/save-draft-if-closed.ts";
import {
  type DeferredRequestResult,
  fetchPatientFormFields,
  formatShortServiceNames,
  getDeferredRequestAlert,
  leaveDeferredRequestPage,
  notifyDeferredRequestResult,
  notifyUnknownRequestResult,
  sendDeferredRequestToPlatform,
  sendRequestAndOpenClinicForm,
} from "../../../scheduling/deferred/send-request.ts";
import { deleteUnsentForm, saveUnsentForm } from "../../../scheduling/unsent-forms.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { getRequestedFields, type ServiceCustomFieldKeys } from "../../../shell/booking-form-fields/field-settings.ts";
import { addBookingFieldHelpers } from "../../../shell/booking-form-fields/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import { normalizePhone } from "../../../utilities/person-data.ts";
import { type RequestFormValues, SummaryDeferred } from "./summary-view.ts";

const PRESCRIPTION_FIELDS = [
  "prescription_code",
  "prescription_doctor",
  "prescription_priority",
  "prescription_summary",
] as const;

/** Returns the clinic's custom fields and the patient's contacts, as the platform expects them. */
function getFieldsToSend(KIV: Kiv, request: DeferredRequest, form: RequestFormValues): Record<string, unknown> {
  const fieldNames = getRequestedFields(KIV, request.res_custom_policy as ServiceCustomFieldKeys).map(({ key }) => key);
  // Leaves out fields that the form does not contain. A field that is present but empty is still
  // sent as an empty string.
  const customValues = fieldNames.filter((key) => form[key] !== undefined).map((key) => [key, form[key]]);
  const contactSettings = KIV.config.getInstanceConfig("addReservationAdditionalFields");
  // The communication entries carry the clinic's setting, not what was typed. With the setting 2,
  // the result has communication_phone 2 and the normalized number under phone.
  return {
    ...Object.fromEntries(customValues),
    ...(form.communication_phone !== undefined && {
      communication_phone: toIntegerOrZero(contactSettings?.communicationPhone),
      phone: normalizePhone(form.communication_phone, KIV.config.getInstanceConfig("defaultPrefix")),
    }),
    ...(form.communication_email !== undefined && {
      communication_email: toIntegerOrZero(contactSettings?.communicationEmail),
      email: form.communication_email,
    }),
  };
}

/**
 * Encodes the values but not the names. The value "A B" becomes "A%20B".
 */
const encodeValues = (fields: RequestFormValues): RequestFormValues =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, encodeURIComponent(value)]));

/** Shows the form in which a patient asks the clinic to arrange an appointment. */
export async function summaryRequest(KIV: Kiv, parameters: { userid?: Id } | null): Promise<void> {
  // The saved request is the precondition of this page. It is missing after a successful
  // submission, for example, and the user then returns to the search.
  const request = getBookingDraft(KIV, "request");
  if (!request) {
    KIV.changePage("search", null, { replace: true });
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "search", route: KIV.getCurrentRoute() } });
    return;
  }
  if (KIV.isAdminLoggedIn()) {
    // Redirects staff to the page "availabilities", because only that page lets them choose a patient.
    KIV.changePage("availabilities", "deferred", { replace: true });
    return;
  }
  const routeAtStart = KIV.getCurrentRoute();
  const draft = findDeferredRequestDraft(KIV, request);
  // A patient named in the route wins over the one in the draft. The lookup runs only if neither
  // is known.
  const initialPatientId = parameters?.userid ?? draft?.patientId ?? (await findDeferredRequestPatientId(KIV, request));
  // The user may have moved on during the lookup. Showing the form now would replace the page that
  // was opened since.
  if (KIV.getCurrentRoute() !== routeAtStart) return;

  const TM = addBookingFieldHelpers(KIV);
  // Removes the patient from the end of the route: "activity/thanks/user/5" becomes
  // "activity/thanks". This shorter route is used for the draft and as the way back.
  const route = routeAtStart?.replace(/\/user\/[^/]*$/, "") ?? "";
  // Read once at the start, because a result can arrive after the user has signed out, and the
  // form still belongs to this account.
  const ownerid = KIV.getLoggedUserId();
  const getFamily = (selectedId: Id | undefined) => {
    const family = User.getReservationUsersByPatient(KIV, selectedId);
    // Selects no patient if the prescription's owner is unknown, so that the user has to choose.
    if (selectedId === undefined) for (const familyMember of Object.values(family)) familyMember.selected = false;
    return family;
  };
  let patients = getFamily(initialPatientId);
  // Taken from the family rather than from the initial id, so it is undefined if that person is
  // not among the patients.
  let selectedPatientId: Id | undefined = User.getSelectedReservationUserid(patients);
  let isResultUnknown = draft?.isResultUnknown;
  // A draft for patient 3 that is opened for patient 20 sets this, because its values may describe
  // the wrong person. The flag survives in the draft as hadValuesBefore.
  let hasValuesOfOtherPatient =
    draft && (draft.hadValuesBefore || String(draft.patientId) !== String(selectedPatientId));
  // Counts submissions, so that an older one can tell after waiting that a newer one has replaced
  // it.
  let attempt = 0;
  let isSending = false;
  /** The part of the request that the clinic has not received yet. */
  let remainingRequest: DeferredRequest = request;

  // The shortened title is for display only. The request that is sent keeps its own title.
  const view = new SummaryDeferred(KIV, {
    deferredObject: { ...request, activityTitle: formatShortServiceNames(request) },
    reservationUsers: patients,
    formValues: draft?.values,
  });
  const saveForm = (form: RequestFormValues) => {
    // Contacts that were merely prefilled do not count as the patient's input.
    const answers = omitPrefilledContacts(KIV, form);
    const { activityid } = request;
    // The form counts as unfinished work only if something was entered. After an unknown result it
    // does not, because the clinic may already have the request.
    const isUnsent = !isResultUnknown && Object.values(answers).some(Boolean);
    const work = isUnsent ? ({ kind: "request", route } as const) : undefined;
    saveUnsentForm(
      KIV,
      "request",
      selectedPatientId,
      {
        activityid,
        patientId: selectedPatientId,
        values: answers,
        isResultUnknown,
        hadValuesBefore: hasValuesOfOtherPatient,
        work,
      },
      [],
      ownerid,
    );
  };
  const saveRequestAndForm = (answers: RequestFormValues) => {
    // Saves only what the clinic has not received, so that a later attempt does not send the rest
    // twice.
    updateBookingDraft(KIV, { request: remainingRequest }, ownerid);
    saveForm(answers);
  };
  const deleteRequestAndForm = () => {
    updateBookingDraft(KIV, { request: undefined });
    deleteUnsentForm(KIV, "request");
  };

  const customFields = request.res_custom_policy as ServiceCustomFieldKeys;
  // A value that consists of spaces counts as missing. Without compulsory fields the result is
  // true.
  const hasCompulsoryValues = (form: RequestFormValues) =>
    getRequestedFields(KIV, customFields).every(({ key, isCompulsory }) => !isCompulsory || form[key]?.trim());
  /**
   * Asks for a patient if none is selected. Otherwise warns if the values may have been entered for another patient.
   */
  const showPatientNotice = (form: RequestFormValues) => {
    const names = [...getRequestedFields(KIV, customFields).map(({ key }) => key), ...PRESCRIPTION_FIELDS];
    // Can only switch the flag off: once all these fields are empty, nothing of the other patient
    // is left. Values typed afterwards do not bring the warning back.
    hasValuesOfOtherPatient &&= names.some((name) => form[name]?.trim());
    const name = Object.values(patients).find(({ id }) => String(id) === String(selectedPatientId))?.name;
    const otherPatientNotice = hasValuesOfOtherPatient && name ? t("Kiv Answers Stay", [name]) : "";
    const missingPatientText = t(empty(request.user_idnumber) ? "User is required." : "Kiv Book For Prescribed");
    // The request for a patient takes precedence. Otherwise an empty text removes the previous
    // notice.
    view.showNotice("answers", selectedPatientId === undefined ? missingPatientText : otherPatientNotice);
  };
  /** Closes the alert about a missing or invalid value after the user has corrected the value. */
  let onFormChange = (_: RequestFormValues) => {};
  const closeAlertWhenFixed = (isFixed: (form: RequestFormValues) => boolean) => {
    // Remembers the alert on display, so this has to be called after the alert is shown. A newer
    // alert about something else then stays open when the value is corrected.
    const alertView = KIV.alertRegion.currentView;
    onFormChange = (form) => {
      if (KIV.alertRegion.currentView === alertView && isFixed(form)) KIV.execute("KIV:clearAlert");
    };
  };

  const isValid = (form: RequestFormValues): boolean => {
    // Checks the patient first, then the custom fields, then the prescription, and stops at the
    // first problem, so that only one is reported at a time.
    if (selectedPatientId === undefined) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("User is required.") });
      return false;
    }
    // A truthy result means that a custom field is invalid.
    if (TM.validateCustomReservationFields(customFields)) {
      closeAlertWhenFixed(hasCompulsoryValues);
      return false;
    }
    const errors = TM.validatePrescriptionFields(form);
    if (empty(errors)) return true;
    view.onFormDataInvalid(errors);
    closeAlertWhenFixed((answers) => empty(TM.validatePrescriptionFields(answers)));
    return false;
  };

  // Ends an attempt that went to the platform. Success leaves the page; any other result makes the
  // form usable again and restores what was deleted before sending.
  const handleResult = (result: DeferredRequestResult, form: RequestFormValues) => {
    // isSending stays true here, so another click on the page that is being left sends nothing.
    if (result.kind === "sent") {
      leaveDeferredRequestPage(KIV, getDeferredRequestAlert(result), result.requestContext);
      return;
    }
    isSending = false;
    // After a partial success only the missing part remains. Otherwise the request stays as it
    // was.
    remainingRequest = result.missingPart ?? remainingRequest;
    // Saves the request again, unless the user has started another request or has signed out.
    if (!getBookingDraft(KIV, "request", ownerid)) {
      // Has to be set before the form is saved, because the draft stores it. Once a result was
      // unknown, later failures do not reset this.
      isResultUnknown ||= result.kind === "unknown";
      saveRequestAndForm(form);
    }
    notifyDeferredRequestResult(KIV, result);
  };

  /**
   * Sends the request. Deletes the saved request in the meantime, because a user who returns to the page would send it
   * again.
   */
  const submit = async (form: RequestFormValues) => {
    // Ignores a second click while the first request is on its way.
    if (isSending) return;
    if (!isValid(form) || selectedPatientId === undefined || notifyIfOffline(KIV)) return;
    // Keeps the patient of this click, because the selection can change during the waiting below.
    const patientId = selectedPatientId;
    // Leaves out empty fields, because the search may already contain their values.
    const prescription = PRESCRIPTION_FIELDS.filter((name) => form[name]).map((name) => [name, form[name]]);
    // The prescription comes last and wins if a custom field has the same name.
    const answers = { ...getFieldsToSend(KIV, request, form), ...Object.fromEntries(prescription) };
    attempt += 1;
    const currentAttempt = attempt;

    // Without a form URL the platform receives the request directly. With one, the patient's data
    // is fetched first and the clinic's form is opened.
    if (empty(request.app_request_url)) {
      isSending = true;
      deleteRequestAndForm();
      const sending = sendDeferredRequestToPlatform(KIV, remainingRequest, { formValues: answers, patientId });
      // The two callbacks let the helper put back the request and the form, or delete them again,
      // while the result is pending.
      handleResult(
        await saveDraftIfClosedWhileSending(sending, () => saveRequestAndForm(form), deleteRequestAndForm),
        form,
      );
      return;
    }
    const familyMemberFields = await fetchPatientFormFields(KIV, patientId);
    // isSending is still false during the fetch, so a second click can start another attempt. If
    // attempt 1 returns after attempt 2 has begun, 1 differs from 2 and the older one ends here.
    // It also ends if the data is missing or the page is gone.
    if (!familyMemberFields || view.isDestroyed || currentAttempt !== attempt) return;
    isSending = true;
    deleteRequestAndForm();
    await sendRequestAndOpenClinicForm(KIV, remainingRequest, {
      formValues: answers,
      patientId,
      formFields: encodeValues({ ...form, ...familyMemberFields }),
    });
  };

  const showInsuranceWarning = async () => {
    const patient = Object.values(patients).find(({ id }) => String(id) === String(selectedPatientId));
    const { insuranceid, insuranceTitle } = request;
    const insurance = { insuranceid, title: String(insuranceTitle ?? ""), isChosen: true };
    const { getInsuranceWarning } = await import("../../../scheduling/insurance-warning.ts");
    const warningText = await getInsuranceWarning(KIV, patient, insurance);
    // The patient may have changed while the warning was determined. The text is shown only if it
    // still concerns the selected one, so a slow answer cannot replace a newer one.
    if (String(patient?.id) === String(selectedPatientId)) view.showNotice("insurance", warningText);
  };

  view.on("form:submit", (form: RequestFormValues) => void submit(form));
  view.on("form:changed", (form: RequestFormValues) => {
    // Comes before saving, because it may reset hasValuesOfOtherPatient, which is stored with the
    // form.
    showPatientNotice(form);
    saveForm(form);
    onFormChange(form);
  });
  view.on("user:selectByPatient", (id: Id) => {
    // Has to compare before the new id is assigned. Changing from 3 to 20 sets the flag, and
    // showPatientNotice clears it again if nothing has been entered.
    hasValuesOfOtherPatient ||= String(id) !== String(selectedPatientId);
    selectedPatientId = id;
    showPatientNotice(view.getFormValues());
    saveForm(view.getFormValues());
    showInsuranceWarning().catch(KIV.log);
  });
  view.listenTo(KIV, "data:changed", (data) => {
    if (data !== "family") return;
    // Reads the family again with the current selection, so that a newly added relative appears
    // without changing the chosen patient.
    patients = getFamily(selectedPatientId);
    // Selects no patient if the selected one was removed from the family on another device.
    selectedPatientId = User.getSelectedReservationUserid(patients);
    view.showPatients(patients);
    showPatientNotice(view.getFormValues());
  });
  view.on("addParent:click", () => {
    // Saves the form and the request before leaving, because the user returns here after adding
    // the relative and both are then read again.
    saveForm(view.getFormValues());
    updateBookingDraft(KIV, { request: remainingRequest });
    KIV.changePage("profile", "profile/family/new", { anchor: { page: "search", route } });
  });
  KIV.mainRegion.show(view, "never ages");
  // Needs the rendered page, because the notice is written into one of its elements.
  showPatientNotice(view.getFormValues());
  showInsuranceWarning().catch(KIV.log);
  KIV.trigger("showBack", true, () => view.changeSearch());
  // The saved form keeps the patient from here on. Without a patient in the route, the next visit
  // takes the id from that draft.
  if (parameters?.userid && selectedPatientId !== undefined) {
    // Removes the patient from the route. Otherwise a reload would undo a later choice of another patient.
    saveForm(view.getFormValues());
    KIV.navigate(route, { replace: true, trigger: false });
  }
  // Tells a returning user that the outcome of an earlier attempt is still unknown, before the
  // same request is sent once more.
  if (isResultUnknown) notifyUnknownRequestResult(KIV, request, { patientId: selectedPatientId });
}
