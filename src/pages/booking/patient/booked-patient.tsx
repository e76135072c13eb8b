import type { PatientSearchRow } from "../../../kit/clinic/patient-search.ts";
import { UiSpinner, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { latePart } from "../../../kit/late-part.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName } from "../../../records/user-fields.ts";
import { PatientLine } from "../../../staff/patient-line.tsx";
import { empty } from "../../../utilities/emptiness.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";
import { AppointmentFor, BOOKED_PATIENT, watchHeight } from "./appointment-for.tsx";
import { TimePayerNotice } from "./payer-notice.tsx";

/** Names the patient above the button that books, because the button stays in sight while the page scrolls. */
export function BookedPatient() {
  const KIV = useKiv();
  const people = useAvailabilities((state) => state.usersList);
  const chosen = useAvailabilities((state) => state.bookingData.userid);
  const patient = useAvailabilities(({ bookingData, searchPatient }) =>
    empty(bookingData.userid) ? undefined : searchPatient.selectedUser?.raw,
  );
  if (!KIV.isAdminLoggedIn()) {
    return (
      <AppointmentFor people={people} chosen={chosen}>
        <TimePayerNotice />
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

export const PatientName = ({ patient }: { patient: PatientSearchRow["raw"] }) => (
  <PatientLine name={fullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
);

const operatorPatient = latePart<object>(async () => (await import("./operator-patient.tsx")).OperatorPatientSection);

/** For whom staff book. Patients have no use for its code. */
export function OperatorPatientSection() {
  const Section = useLatePart(operatorPatient, true);
  if (Section) return <Section />;
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      <UiSpinner />
    </UiTitledSection>
  );
}
