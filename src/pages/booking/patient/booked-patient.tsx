/*
 * Shows who the appointment is for, with separate paths for patients and staff. Patients get
 * AppointmentFor with their family list and an insurance warning, while staff get the row selected
 * in the patient search. The section in which staff choose comes through a dynamic import and
 * replaces a spinner once it has loaded.
 */
import type { PatientSearchRow } from "../../../kit/clinic/patient-search.ts";
import { UiSpinner, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { createLazyComponent } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { PatientLine } from "../../../staff/patient-line.tsx";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AppointmentFor, BOOKED_PATIENT, watchHeight } from "./appointment-for.tsx";
import { SlotInsuranceWarning } from "./insurance-notice.tsx";

/** Names the patient above the button that books, because the button stays in sight while the page scrolls. */
export function BookedPatient() {
  const KIV = useKiv();
  const people = useAvailabilities((state) => state.usersList);
  const chosen = useAvailabilities((state) => state.bookingData.userid);
  // An empty userid wins over a row that is still selected in the search, so staff see no name
  // until a patient is set for the booking.
  const patient = useAvailabilities(({ bookingData, searchPatient }) =>
    empty(bookingData.userid) ? undefined : searchPatient.selectedUser?.raw,
  );
  if (!KIV.isAdminLoggedIn()) {
    return (
      <AppointmentFor people={people} chosen={chosen}>
        <SlotInsuranceWarning />
      </AppointmentFor>
    );
  }
  if (!patient) return null;
  return (
    <div ref={watchHeight} id={BOOKED_PATIENT} className="qv-booked-patient qv-staff-who">
      <PatientName patient={patient} />
    </div>
  );
}

/**
 * An empty formatted birthday also falls back to the raw one, because || skips empty strings as
 * well as missing values.
 */
export const PatientName = ({ patient }: { patient: PatientSearchRow["raw"] }) => (
  <PatientLine name={getFullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
);

/**
 * Created once at module level, so that renders share one loader instead of making a new one each
 * time.
 */
const lazyOperatorSection = createLazyComponent<object>(
  async () => (await import("./operator-patient.tsx")).OperatorPatientSection,
);

/** Lets staff choose the patient. Loaded on demand, because patients never need this code. */
export function OperatorPatientSection() {
  const Section = useLazyComponent(lazyOperatorSection, true);
  if (Section) return <Section />;
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      <UiSpinner />
    </UiTitledSection>
  );
}
