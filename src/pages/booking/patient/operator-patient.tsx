import { useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient, isPatientMissing, setSelectedUser, UNKNOWN_PATIENT } from "../../../kit/clinic/patient-search.ts";
import { UiActionRow, UiButton, UiNotice, UiSpinner, UiText, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { hidesContacts } from "../../../records/patient-contacts.ts";
import { EarlierPrescription } from "../../../staff/earlier-prescription.tsx";
import { forgetFoundPatient } from "../../../staff/new-patient.ts";
import { canOperatorUpdatePatient } from "../../../staff/rights.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import type { Availability } from "../../../visit/slot.ts";
import {
  type StoreAction,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { leaveForProfile } from "../kept-booking.ts";
import { getLeadContact } from "../requests.ts";
import { isPrescribedByRecord, isPrescriptionOfOther } from "../rules.ts";
import { PatientName } from "./booked-patient.tsx";
import { mayChangePatient, PatientChoice } from "./patient-choice.tsx";
import { useIsPayerChosen } from "./payer-notice.tsx";
import { RequestNotice } from "./request-notice.tsx";
import { bookWithPrescription, selectStaffsPatient } from "./staffs-choice.ts";

/**
 * A patient whom nobody knows is not booked for. One who could not be loaded stays, to be asked for again: staff who had
 * to search anew might take a namesake. An answer that comes late changes nothing.
 */
const findPatient =
  (KIV: Kiv, id: Id): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const isToldOnPage = String(getState().bookingData.userid ?? "") === String(id);
    const outcome = await dispatch(getPatient(KIV, isToldOnPage ? { id, isToldOnPage } : id));
    const isLatest = getState().searchPatient.patient.latest === outcome.meta.requestId;
    if (!isLatest || !getPatient.rejected.match(outcome) || outcome.error.code !== UNKNOWN_PATIENT) return;
    if (isToldOnPage) KIV.execute("KIV:alert", { type: "danger", msg: outcome.error.message });
    dispatch(selectStaffsPatient(KIV, null));
  };

/** Finds whom the page's address names: a patient, or a caller whom the front desk has noted down. */
function useFirstPatient(userid: Id | null | undefined, isKnown: boolean, fetchPatient: (id: Id) => Promise<void>) {
  const KIV = useKiv();
  const [isLoading, setLoading] = useState(!isKnown);
  const [contact, setContact] = useState("");

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the patient whom the page opens with
  useEffect(() => {
    const find = async () => {
      if (isKnown) return;
      const lead = KIV.querystring.lead_contact_id;
      if (!empty(userid)) await fetchPatient(userid as Id);
      else if (lead) {
        const { contact_fullname: name, contact_phone: phone } = await getLeadContact(KIV, lead);
        const text = `${name ? `${name} ` : ""}${phone ?? ""}`;
        if (text) setContact(text);
        else await fetchPatient(lead);
      }
    };
    find()
      .catch(KIV.log)
      .finally(() => setLoading(false));
  }, []);
  return { isLoading, contact, clearContact: () => setContact("") };
}

/** For whom a back-office user books. */
export function OperatorPatientSection() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const select = useStoreAction(selectStaffsPatient);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const selected = useAvailabilities((state) => state.searchPatient.selectedUser);
  const isFetching = useAvailabilities((state) => state.searchPatient.patient.status === ApiStatus.pending);
  const isMissing = useAvailabilities((state) => isPatientMissing(state.searchPatient));
  const isOthersPrescription = useAvailabilities((state) => isPrescriptionOfOther(KIV, state));
  const fetchPatient = useStoreAction(findPatient);
  const leave = useStoreAction(leaveForProfile);
  const { isLoading, contact, clearContact } = useFirstPatient(userid, selected !== null, fetchPatient);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the booking follows the patient who is chosen
  useEffect(() => {
    if (!selected) return;
    forgetFoundPatient(KIV, selected.raw);
    select(selected.raw.memberid ?? selected.memberid);
    clearContact();
  }, [selected]);

  const hasPatient = !empty(userid);
  const [looksForNext, setLooksForNext] = useState(false);
  const change = () => {
    // The pressed button goes, and the next patient can be typed at once.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    setLooksForNext(true);
    dispatch(setSelectedUser(null));
    select(null);
  };
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      {isLoading || isFetching ? (
        <UiSpinner />
      ) : (
        <>
          {selected && hasPatient && <PatientCard />}
          {isOthersPrescription && <PrescriptionNotice />}
          <RequestNotice />
          {selected && hasPatient && <InsuranceNotice />}
          {isMissing && hasPatient && (
            <UiNotice type="warning" customClass="qv-patient-notice">
              {t("KIV Searched Patient Not Loaded")}{" "}
              <UiButton type="text" onClick={() => void fetchPatient(userid ?? "")}>
                {t("Retry")}
              </UiButton>
            </UiNotice>
          )}
          {!hasPatient && (
            <PatientChoice
              contact={contact}
              isNext={looksForNext}
              onRecent={fetchPatient}
              onRegister={() => leave("admin/profile/new")}
            />
          )}
          {hasPatient && mayChangePatient(KIV) && (
            <UiActionRow icon="ClockRotateLeftLight" onClick={change} e2eid="summary-change-user">
              {t("Change User")}
            </UiActionRow>
          )}
        </>
      )}
    </UiTitledSection>
  );
}

function PrescriptionNotice() {
  const KIV = useKiv();
  const keep = useStoreAction(bookWithPrescription);
  const isKnown = useAvailabilities((state) => isPrescribedByRecord(KIV, state) !== undefined);
  if (!isKnown) return <EarlierPrescription onKeep={() => keep()} />;
  return (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Prescription Other Patient")}
    </UiNotice>
  );
}

/**
 * Times that were found for one patient may be those of an insurance that the next one does not have, and those that were
 * found before anybody had said who pays are dearer than with the patient's own.
 */
function InsuranceNotice() {
  const KIV = useKiv();
  const own = useAvailabilities((state) => state.searchPatient.selectedUser?.raw.insuranceid);
  const [slot] = useAvailabilities((state) => state.selectedAvailabilities);
  const isReplaced = !empty(readVisit(KIV, "answers")?.patient?.inPlaceOf);
  const isOpen = !useIsPayerChosen() && !empty(own) && KIV.config.isSettingOn("preSelectLastBookedInsurance");
  const { insuranceid, insurance_title }: Partial<Availability> = slot ?? {};
  if (!(isReplaced || isOpen) || empty(insuranceid) || String(insuranceid) === String(own)) return null;
  if (!KIV.config.isSearchWidgetEnabled("insurances")) return null;
  return (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Insurance Other Patient", [insurance_title])}
    </UiNotice>
  );
}

function PatientCard() {
  const KIV = useKiv();
  const patient = useAvailabilities((state) => state.searchPatient.selectedUser?.raw);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const leave = useStoreAction(leaveForProfile);
  if (!patient) return null;
  const edit = canOperatorUpdatePatient(KIV) ? () => leave(`admin/profile/${pathSegment(userid)}`) : undefined;
  return (
    <div className="js-no-required-validation" data-e2eid="summary-patient">
      <UiActionRow icon={edit ? "PenSolid" : "UserDoctorLight"} onClick={edit}>
        <div className="qv-staff-who">
          <PatientName patient={patient} />
        </div>
        {!empty(patient.idnumber) && <UiText color="text_light">{patient.idnumber}</UiText>}
        {!empty(patient.phone) && !hidesContacts(KIV) && <UiText color="text_light">{patient.phone}</UiText>}
      </UiActionRow>
    </div>
  );
}
