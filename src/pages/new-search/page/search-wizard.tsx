import { QuestionCard } from "../cards/question-card.tsx";
import { type PrescriptionFlow, visibleWizardCriteria } from "../criteria/wizard.ts";
import { PatientCriterion } from "../patient/patient-criterion.tsx";
import { PrescriptionCodeForm } from "../prescription/code-form.tsx";
import { PrescriptionCriterionHeader, PrescriptionSearchQuestion } from "../prescription/question.tsx";
import { useSearch, useSearchState } from "../store/context.ts";
import { OpenWishes } from "./open-wishes.tsx";

/** One question after the other: each appears once those before it that need an answer have one. */
export function SearchWizard({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const { isInsuranceNRESelected, prescriptionFormSelectorVisible } = prescriptionFlow;
  const isFormOpen = useSearchState((state) => state.ui.prescriptionFormOpen) || isInsuranceNRESelected;
  const isPatientMissing = useSearchState(() => search.isWaitingForPatient());
  const asksCriteria = !(prescriptionFormSelectorVisible && isFormOpen);
  return (
    <div className="new-search__criteria">
      {prescriptionFormSelectorVisible && <PrescriptionSearchQuestion />}
      {asksCriteria && search.settings.selectsPatientFirst && <PatientCriterion />}
      {asksCriteria && !isPatientMissing && <OpenWishes />}
      {asksCriteria && !isPatientMissing && <Questions prescriptionFlow={prescriptionFlow} />}
      {isFormOpen && <PrescriptionCodeForm prescriptionFlow={prescriptionFlow} />}
    </div>
  );
}

/** A prescription stands first, or after the insurance that it belongs to. */
function Questions({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const criteria = useSearchState((state) => state.criteria);
  const { isInsuranceNRESelected, prescriptionCode } = prescriptionFlow;
  const cards = visibleWizardCriteria(criteria, isInsuranceNRESelected).map((criterion) => (
    <QuestionCard key={criterion.name} criterion={criterion} />
  ));
  if (prescriptionCode) {
    const header = <PrescriptionCriterionHeader key="prescription" selectedTitle={prescriptionCode} />;
    cards.splice(criteria[0]?.name === "insurances" ? 1 : 0, 0, header);
  }
  return cards;
}
