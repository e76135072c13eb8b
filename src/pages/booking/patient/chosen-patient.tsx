import { UiSpinner, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { PatientInsuranceWarningForSlot } from "./insurance-warning.tsx";
import { PatientAboveButton } from "./patient-above-button.tsx";

const lazyOperatorPatient = createLazyComponentLoader<object>(
  async () => (await import("./operator-patient.tsx")).OperatorPatientAboveButton,
);

/** Loaded on demand, because patients never need this code. */
function LazyOperatorPatientAboveButton() {
  const Patient = useLazyComponent(lazyOperatorPatient, true);
  return Patient && <Patient />;
}

/** Shows the patient's name above the book button, which stays visible while the page scrolls. */
export function ChosenPatientAboveButton() {
  const KIV = useKiv();
  const people = useAvailabilities((state) => state.usersList);
  const chosen = useAvailabilities((state) => state.bookingData.userid);
  if (KIV.isAdminLoggedIn()) return <LazyOperatorPatientAboveButton />;
  return (
    <PatientAboveButton people={people} chosenUserid={chosen}>
      <PatientInsuranceWarningForSlot />
    </PatientAboveButton>
  );
}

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
