/*
 * Lets staff find, load, change and check the patient of a booking. Two pieces of store state work
 * together: bookingData.userid says whom the form is for, and searchPatient.selectedUser holds the
 * loaded record. A patient from the URL or from the recent entry is fetched into the search state;
 * an effect in the section then passes the selected record on to the form. The notices compare
 * this patient with the prescription and insurance of the booking, and a bar above the book button
 * repeats the name and notes.
 */
import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import {
  getPatient,
  hasPatientFetchFailed,
  type PatientSearchRow,
  setSelectedUser,
  UNKNOWN_PATIENT_ERROR_CODE,
} from "../../../kit/clinic/patient-search.ts";
import { UiActionRow, UiButton, UiNotice, UiSpinner, UiText, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { shouldHidePatientContacts } from "../../../records/patient-contacts.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  type StoreThunk,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { deleteDraftsOfRegisteredPatient } from "../../../staff/new-patient-drafts.ts";
import { PatientNameAndAge } from "../../../staff/patient-name-and-age.tsx";
import { canOperatorUpdatePatient } from "../../../staff/staff-permissions.ts";
import { UsedPrescriptionNotice } from "../../../staff/used-prescription-notice.tsx";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { getLeadContact } from "../requests.ts";
import { isOtherPatientsPrescription, isPatientsPrescription } from "../rules.ts";
import { openProfileFromBooking } from "../saved-booking.ts";
import { useIsInsuranceChosen } from "./insurance-warning.tsx";
import { PATIENT_ABOVE_BUTTON_ELEMENT_ID, syncCssHeight } from "./patient-above-button.tsx";
import { assignPrescriptionToCurrentPatient, selectPatientAsStaff } from "./staff-patient.ts";
import { canChangePatient, StaffPatientChoice } from "./staff-patient-choice.tsx";
import { WebsiteRequestNotice } from "./website-request-notice.tsx";

/**
 * Loads a patient. Clears the patient if the clinic has no such record, but not after a network error: staff who had to
 * search again might choose somebody with the same name. Ignores late responses.
 */
const fetchPatientOrClear =
  (KIV: Kiv, id: Id): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // True when the form is already for this patient, as on the first load from the URL or on a
    // retry. The section can then show the failure itself. For a patient who is not yet in the
    // form, such as a recent one, the plain id is passed without this flag.
    const isErrorShownOnPage = String(getState().bookingData.userid ?? "") === String(id);
    const result = await dispatch(getPatient(KIV, isErrorShownOnPage ? { id, isErrorShownOnPage } : id));
    // A newer request replaces latestRequestId. If staff pick A and then B, a late failure for A
    // no longer matches and must not clear B.
    const isLatest = getState().searchPatient.patient.latestRequestId === result.meta.requestId;
    if (!isLatest || !getPatient.rejected.match(result) || result.error.code !== UNKNOWN_PATIENT_ERROR_CODE) return;
    // Clearing the patient also removes the section's failure notice, which needs a userid, so the
    // message has to be shown as an alert.
    if (isErrorShownOnPage) KIV.execute("KIV:alert", { type: "danger", msg: result.error.message });
    dispatch(selectPatientAsStaff(KIV, null));
  };

/**
 * Fetches the patient from the URL, or the name and phone number of a caller whom the front desk has saved as a
 * contact.
 */
function useFetchInitialPatient(
  userid: Id | null | undefined,
  isLoaded: boolean,
  fetchPatient: (id: Id) => Promise<void>,
) {
  const KIV = useKiv();
  // Starts as true unless a patient is already loaded, so that the spinner is there from the first
  // render and the search field does not flash up before the fetch begins.
  const [isLoading, setIsLoading] = useState(!isLoaded);
  const [contact, setContact] = useState("");

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, for the patient in the URL
  useEffect(() => {
    const findInitialPatient = async () => {
      if (isLoaded) return;
      const leadContactId = KIV.querystring.lead_contact_id;
      // A userid wins over a lead contact. The contact is looked up only if the form has no
      // patient yet.
      if (!empty(userid)) await fetchPatient(userid as Id);
      else if (leadContactId) {
        const { contact_fullname: name, contact_phone: phone } = await getLeadContact(KIV, leadContactId);
        // A name "Ann" and phone "555" give "Ann 555", and a phone alone gives "555". If both are
        // missing the text is empty, and the contact's id is then tried as a patient id.
        const text = `${name ? `${name} ` : ""}${phone ?? ""}`;
        if (text) setContact(text);
        else await fetchPatient(leadContactId);
      }
    };
    // The spinner has to end after a failure too, or staff could not reach the search. Errors are
    // logged and go no further.
    findInitialPatient()
      .catch(KIV.log)
      .finally(() => setIsLoading(false));
  }, []);
  return { isLoading, contact, clearContact: () => setContact("") };
}

/** Lets staff choose the patient of a booking. */
export function OperatorPatientSection() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const selectPatient = useStoreAction(selectPatientAsStaff);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const selectedPatient = useAvailabilities((state) => state.searchPatient.selectedUser);
  const isFetchingPatient = useAvailabilities((state) => state.searchPatient.patient.status === ApiStatus.pending);
  const hasLoadingFailed = useAvailabilities((state) => hasPatientFetchFailed(state.searchPatient));
  const isOtherPrescription = useAvailabilities((state) => isOtherPatientsPrescription(KIV, state));
  const fetchPatient = useStoreAction(fetchPatientOrClear);
  const openProfile = useStoreAction(openProfileFromBooking);
  const { isLoading, contact, clearContact } = useFetchInitialPatient(userid, selectedPatient !== null, fetchPatient);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when staff select a patient
  useEffect(() => {
    // Does nothing when the selection is cleared, so changePatient can set it to null without
    // starting another selection here. It also runs on mount if a patient is already selected.
    if (!selectedPatient) return;
    deleteDraftsOfRegisteredPatient(KIV, selectedPatient.raw);
    selectPatient(selectedPatient.raw.memberid ?? selectedPatient.memberid);
    clearContact();
  }, [selectedPatient]);

  // Taken from the form and not from selectedPatient, because the two can differ. After a network
  // error the userid stays while no record may be loaded, and the retry notice below depends on
  // that.
  const hasPatient = !empty(userid);
  const [isSearchFocused, setIsSearchFocused] = useState(false);
  const changePatient = () => {
    // Removes the focus from the clicked button, which disappears, so that the search field can get it.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // Stays true from here on, so the search field takes the focus when it appears in place of the
    // patient card. On the first visit it is false and the focus is left alone.
    setIsSearchFocused(true);
    // Saves the form with the patient's name, before the name is cleared.
    selectPatient(null);
    dispatch(setSelectedUser(null));
  };
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      {isLoading || (isFetchingPatient && hasPatient) ? (
        <UiSpinner />
      ) : (
        <>
          {selectedPatient && hasPatient && <PatientCard />}
          {isOtherPrescription && <OtherPatientsPrescriptionNotice />}
          <WebsiteRequestNotice />
          {selectedPatient && hasPatient && <OtherInsuranceNotice />}
          {hasLoadingFailed && hasPatient && (
            <UiNotice type="warning" customClass="qv-patient-notice">
              {t("KIV Searched Patient Not Loaded")}{" "}
              <UiButton type="text" onClick={() => void fetchPatient(userid ?? "")}>
                {t("Retry")}
              </UiButton>
            </UiNotice>
          )}
          {!hasPatient && (
            <StaffPatientChoice
              contact={contact}
              isFocused={isSearchFocused}
              onChooseRecent={fetchPatient}
              onRegister={() => openProfile("admin/profile/new")}
            />
          )}
          {hasPatient && canChangePatient(KIV) && (
            <UiActionRow icon="ClockRotateLeftLight" onClick={changePatient} e2eid="summary-change-user">
              {t("Change User")}
            </UiActionRow>
          )}
        </>
      )}
    </UiTitledSection>
  );
}

function OtherPatientsPrescriptionNotice() {
  const KIV = useKiv();
  const keepPrescription = useStoreAction(assignPrescriptionToCurrentPatient);
  // isPatientsPrescription has three outcomes, and undefined means that the owner cannot be told.
  // In that case staff get a notice with which they can keep the prescription for the current
  // patient; otherwise they get a plain warning.
  const isOwnerKnown = useAvailabilities((state) => isPatientsPrescription(KIV, state) !== undefined);
  if (!isOwnerKnown) return <UsedPrescriptionNotice onKeep={() => keepPrescription()} />;
  return (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Prescription Other Patient")}
    </UiNotice>
  );
}

/**
 * Warns that the slot is for another insurance than the patient's own. The search may have been for another patient, or
 * without a choice of insurance, which may cost more.
 */
function OtherInsuranceNotice() {
  const KIV = useKiv();
  const ownInsuranceid = useAvailabilities((state) => state.searchPatient.selectedUser?.raw.insuranceid);
  const [slot] = useAvailabilities((state) => state.selectedAvailabilities);
  const isPatientReplaced = !empty(getBookingDraft(KIV, "criteria")?.patient?.replacedPatientIds);
  // The hook has to stay first in this condition. Behind another operand it would be skipped in
  // some renders, which breaks React's rule that hooks run in the same order every time.
  const isInsuranceUnchosen =
    !useIsInsuranceChosen() && !empty(ownInsuranceid) && KIV.config.isSettingOn("preSelectLastBookedInsurance");
  const { insuranceid, insurance_title }: Partial<Availability> = slot ?? {};
  // The ids are compared as strings, so 7 and "7" count as the same insurance. If the patient has
  // no insurance on record and the slot has 7, the warning still appears after a patient was
  // replaced, but not merely because no insurance was chosen.
  if (
    !(isPatientReplaced || isInsuranceUnchosen) ||
    empty(insuranceid) ||
    String(insuranceid) === String(ownInsuranceid)
  )
    return null;
  if (!KIV.config.isSearchWidgetEnabled("insurances")) return null;
  return (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Insurance Other Patient", [insurance_title])}
    </UiNotice>
  );
}

/**
 * An empty birthday_formatted also falls back to birthday, which is why this uses || and not ??.
 */
const PatientNameWithBirthday = ({ patient }: { patient: PatientSearchRow["raw"] }) => (
  <PatientNameAndAge name={getFullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
);

/**
 * Shows the patient and the note above the book button. Staff may have written the note for another service, and its
 * field may be outside the window.
 */
export function OperatorPatientAboveButton() {
  // The selected record alone is not enough: without a userid in the form the bar stays away, even
  // if the search state still holds somebody.
  const patient = useAvailabilities(({ bookingData, searchPatient }) =>
    empty(bookingData.userid) ? undefined : searchPatient.selectedUser?.raw,
  );
  // Empty fields are dropped before joining, so "Fasting", "" and "Call first" become "Fasting ·
  // Call first" without a stray separator.
  const notes = useAvailabilities(({ bookingData }) =>
    Object.values(bookingData.summary ?? {})
      .flatMap(({ data }) => data || [])
      .join(" · "),
  );
  if (!patient) return null;
  return (
    <div ref={syncCssHeight} id={PATIENT_ABOVE_BUTTON_ELEMENT_ID} className="qv-booked-patient qv-staff-who">
      <PatientNameWithBirthday patient={patient} />
      {notes && <span className="qv-staff-note">{`${t("KIV Write Note For")}: ${notes}`}</span>}
    </div>
  );
}

function PatientCard() {
  const KIV = useKiv();
  const patient = useAvailabilities((state) => state.searchPatient.selectedUser?.raw);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const openProfile = useStoreAction(openProfileFromBooking);
  if (!patient) return null;
  // Without the right to update patients this is undefined. The row then gets no click handler,
  // and its icon changes from a pen to a plain one.
  const editPatient = canOperatorUpdatePatient(KIV)
    ? () => openProfile(`admin/profile/${encodePathSegment(userid)}`)
    : undefined;
  return (
    <div className="js-no-required-validation" data-e2eid="summary-patient">
      <UiActionRow icon={editPatient ? "PenSolid" : "UserDoctorLight"} onClick={editPatient}>
        <div className="qv-staff-who">
          <PatientNameWithBirthday patient={patient} />
        </div>
        {!empty(patient.idnumber) && <UiText color="text_light">{patient.idnumber}</UiText>}
        {!empty(patient.phone) && !shouldHidePatientContacts(KIV) && (
          <UiText color="text_light">{patient.phone}</UiText>
        )}
      </UiActionRow>
    </div>
  );
}
