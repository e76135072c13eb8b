/*
 * Lays out the criteria area of the search page from the prescription flow and the state of the
 * search. SearchWizard picks the parts to show; while the prescription question is visible and the
 * code form is open, the form takes the place of the patient and the criteria. CriteriaCards turns
 * the visible criteria into cards and slips in the header of a prescription that has a code.
 */
import { CriterionView } from "../cards/criterion-view.tsx";
import { type PrescriptionFlow, visibleWizardCriteria } from "../criteria/wizard-state.ts";
import { PatientCriterion } from "../patient/patient-criterion.tsx";
import { PrescriptionCodeForm } from "../prescription/prescription-code-form.tsx";
import {
  PrescriptionCriterionHeader,
  PrescriptionSearchQuestion,
} from "../prescription/prescription-search-question.tsx";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { HiddenSelections } from "./hidden-selections.tsx";

/** Shows the criteria step by step. Each appears once all compulsory criteria before it have a selection. */
export function SearchWizard({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const { isInsuranceNRESelected, prescriptionFormSelectorVisible } = prescriptionFlow;
  // The hook stands to the left of `||` so that it runs on every render. The other way round, a
  // selected NRE insurance would skip it and change the order of hooks, which React forbids.
  const isFormOpen = useSearchState((state) => state.ui.prescriptionFormOpen) || isInsuranceNRESelected;
  const isPatientMissing = useSearchState(() => search.isWaitingForPatient());
  // An open form hides the criteria only together with the question. Without the question this is
  // `!(false && true)`, so the criteria and the form show together.
  const showsCriteria = !(prescriptionFormSelectorVisible && isFormOpen);
  return (
    <div className="new-search__criteria">
      {prescriptionFormSelectorVisible && <PrescriptionSearchQuestion />}
      {showsCriteria && search.settings.selectsPatientFirst && <PatientCriterion />}
      {showsCriteria && !isPatientMissing && <HiddenSelections />}
      {showsCriteria && !isPatientMissing && <CriteriaCards prescriptionFlow={prescriptionFlow} />}
      {isFormOpen && <PrescriptionCodeForm prescriptionFlow={prescriptionFlow} />}
    </div>
  );
}

/** Shows the criteria. The code of a prescription comes first, or second if the first criterion is the insurance. */
function CriteriaCards({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const criteria = useSearchState((state) => state.criteria);
  const { isInsuranceNRESelected, prescriptionCode } = prescriptionFlow;
  const cards = visibleWizardCriteria(criteria, isInsuranceNRESelected).map((criterion) => (
    <CriterionView key={criterion.name} criterion={criterion} />
  ));
  if (prescriptionCode) {
    const header = <PrescriptionCriterionHeader key="prescription" selectedTitle={prescriptionCode} />;
    // Inserts without removing anything: with the insurance first, [insurances, x] becomes
    // [insurances, header, x]. `map` has made a new array, so the criteria in the store stay
    // unchanged.
    cards.splice(criteria[0]?.name === "insurances" ? 1 : 0, 0, header);
  }
  return cards;
}
