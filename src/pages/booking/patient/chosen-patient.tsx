import type { PatientSearchRow } from "../../../kit/clinic/patient-search.ts";
import { UiSpinner, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { PatientNameAndAge } from "../../../staff/patient-name-and-age.tsx";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { PatientInsuranceWarningForSlot } from "./insurance-warning.tsx";
import { PATIENT_ABOVE_BUTTON_ELEMENT_ID, PatientAboveButton, syncCssHeight } from "./patient-above-button.tsx";

/** Shows the patient's name above the book button, which stays visible while the page scrolls. */
export function ChosenPatientAboveButton() {
  const KIV = useKiv();
  const people = useAvailabilities((state) => state.usersList);
  const chosen = useAvailabilities((state) => state.bookingData.userid);
  const patient = useAvailabilities(({ bookingData, searchPatient }) =>
    empty(bookingData.userid) ? undefined : searchPatient.selectedUser?.raw,
  );
  if (!KIV.isAdminLoggedIn()) {
    return (
      <PatientAboveButton people={people} chosenUserid={chosen}>
        <PatientInsuranceWarningForSlot />
      </PatientAboveButton>
    );
  }
  if (!patient) return null;
  return (
    <div ref={syncCssHeight} id={PATIENT_ABOVE_BUTTON_ELEMENT_ID} className="qv-booked-patient qv-staff-who">
      <PatientNameWithBirthday patient={patient} />
    </div>
  );
}

export const PatientNameWithBirthday = ({ patient }: { patient: PatientSearchRow["raw"] }) => (
  <PatientNameAndAge name={getFullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
);

const lazyOperatorSection = createLazyComponentLoader<object>(
  async () => (await import("./operator-patient.tsx")).OperatorPatientSection,
);

/** Lets staff choose the patient. Loaded on demand, because patients never need this code. */
export function LazyOperatorPatientSection() {
  const Section = useLazyComponent(lazyOperatorSection, true);
  if (Section) return <Section />;
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      <UiSpinner />
    </UiTitledSection>
  );
}
