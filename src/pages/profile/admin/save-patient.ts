/*
 * Saves an existing or a new patient for staff and then leaves the page with that patient. Both
 * kinds of save hand callbacks to a shared helper, which send the record and handle the outcome.
 * After a success, the stored booking details are updated before the page changes. If the platform
 * refuses an edit because of duplicates, the patients concerned are returned to the caller, so
 * that staff can decide.
 */
import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute } from "../../../core/navigation/return-route.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { getCreatedPersonId, getResponseItems, type Id } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user.ts";
import { addBirthdayToNameForStaff, getFullName } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { toUserRecord } from "../form/form-values.ts";
import type { FormHandle, FormValues } from "../form/types.ts";
import { patientDataChange, treatSavedAsOk } from "../profile-changes.ts";
import { goBackToAnchorPageWithUserID } from "../return-page.ts";
import { saveUserChanges, sendUserRecord, showSaveError } from "../save-profile.ts";
import { parseEmptyData } from "../validation/index.ts";
import { createNewPatientChangeOptions, newPatientChange } from "./new-patient-change.ts";
import { comparePatientData, fetchPatientsByIds, type PatientWithSameData } from "./patients-with-same-data.ts";

/**
 * Returns to the page that needed a patient, and selects the patient there. Opens the list of patients if no page
 * needed one.
 */
export function returnWithPatient(KIV: Kiv, userid: Id | undefined, alert?: AlertOptions): void {
  const isFromPatientsPage = KIV.getLastPage() === "patients";
  // Without a patient or an alert there is nothing new to show, so this simply goes back.
  // Cancelling an edit is such a case, as it passes an id but no alert. With both, the next branch
  // opens the patient.
  if (isFromPatientsPage && (empty(userid) || !alert)) {
    KIV.goToLastPage(alert);
  } else if (isFromPatientsPage || ["", "patients"].includes(getReturnRoute(KIV).page)) {
    // Opens the list of patients, because staff came from there, or because no page waits for a patient, such as after
    // a sign-in.
    const route = usesNewerPage(KIV, "patients") ? `user/${encodePathSegment(userid)}` : `query/userid=${userid}`;
    // Without an id, the second form of the route would read "query/userid=undefined", so null is
    // passed instead.
    KIV.changePage("patients", empty(userid) ? null : route, { alert });
  } else {
    goBackToAnchorPageWithUserID(KIV, userid, alert);
  }
}

function updateBookingPatientAndReturn(KIV: Kiv, patient: UserFields, alert: AlertOptions): void {
  const { id } = patient;
  // Replaces the details only if some are stored already. The id is written under three names: id,
  // userid and memberid.
  if (KIV.localStorage.has("patientBookingDetails")) {
    KIV.localStorage.set("patientBookingDetails", { ...patient, userid: id, memberid: id });
  }
  // Converts null to undefined, because the parameter does not accept null.
  returnWithPatient(KIV, id ?? undefined, alert);
}

/**
 * Saves the changed data and leaves the page. Resolves with the patients who have the same data, if the platform
 * refuses duplicates.
 */
export async function saveUserByAdmin(
  KIV: Kiv,
  patient: UserFields,
  data: FormValues,
  form: FormHandle,
): Promise<PatientWithSameData[] | undefined> {
  // The patient with the new values. The name in messages, the booking details and the comparison
  // with duplicates all have to use these instead of the loaded ones.
  const updatedPatient = { ...patient, ...toUserRecord(data) };
  const record = KIV.request("user:entity:new").set(patient);
  // Set only when the platform names duplicates. In all other cases it stays undefined, and the
  // caller has no patients to show.
  let patientsWithSameData: Promise<PatientWithSameData[] | undefined> | undefined;
  await saveUserChanges(KIV, patientDataChange, {
    userid: patient.id ?? "",
    subjectName: addBirthdayToNameForStaff(KIV, getFullName(updatedPatient).trim(), updatedPatient.birthday),
    data,
    form,
    send: (requestContext) => sendUserRecord(KIV, record, parseEmptyData(data), form, false, requestContext),
    openNextPage: (alert) => updateBookingPatientAndReturn(KIV, updatedPatient, alert),
    onRefused({ exception, return: returnValue }, requestContext) {
      const duplicates =
        exception === "VELQUIN_USER_DUPLICATE" ? getResponseItems(returnValue as { user_id: Id }[] | undefined) : [];
      // Covers refusals for other reasons as well as a duplicate error that names nobody, since
      // there would be no patient to compare with.
      if (duplicates.length === 0) return false;
      patientsWithSameData = fetchPatientsByIds(
        KIV,
        duplicates.map(({ user_id }) => user_id),
      ).then((patients) => {
        // One patient who cannot be fetched is enough for undefined. The caller then gets no list,
        // so this message is what tells staff about the refusal.
        if (!patients) requestContext.notify({ type: "danger", msg: t("KIV Update User Failed") });
        return patients?.map((user) => comparePatientData(user, updatedPatient));
      });
      // Returns while the patients are still being fetched, because this callback is not
      // asynchronous.
      return true;
    },
  });
  // An async function resolves a returned promise first, so the caller receives the finished list
  // and not a promise.
  return patientsWithSameData;
}

/** Registers a new patient. `similarPatientIds` are the ids of similar patients who existed before the registration. */
export async function registerPatient(
  KIV: Kiv,
  data: FormValues,
  form: FormHandle,
  similarPatientIds: string[],
): Promise<void> {
  const patientData = toUserRecord(data);
  await submitChange(KIV, newPatientChange, {
    ...createNewPatientChangeOptions(KIV, patientData, similarPatientIds),
    // If an earlier attempt without response has registered the patient, updates that record.
    async send(requestContext, existingId) {
      const record = KIV.request("user:entity:new");
      if (existingId) record.set({ id: existingId });
      const response = treatSavedAsOk(
        await sendUserRecord(KIV, record, parseEmptyData(data), form, false, requestContext),
      );
      // The id is known already when a record is updated, so it replaces the return value of that
      // response. A failed update keeps its response unchanged.
      return existingId && response?.result === "OK" ? { ...response, return: existingId } : response;
    },
    // Prefers the id that the change tracker supplies, and reads it from the response only if
    // there is none. The form is marked as saved before the page changes. Any state other than
    // "made" keeps staff on the form and shows the error there.
    show({ state, response, currentRecord }, alert, requestContext) {
      if (state === "made") {
        form.markSaved();
        updateBookingPatientAndReturn(
          KIV,
          { ...patientData, id: currentRecord ?? (response && getCreatedPersonId(response)) },
          alert,
        );
      } else showSaveError(form, { state, response }, alert, requestContext);
    },
  });
}
