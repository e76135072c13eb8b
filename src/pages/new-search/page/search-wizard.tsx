import { CriterionCard } from "../cards/criterion-card.tsx";
import { type PrescriptionFlow, visibleWizardCriteria } from "../criteria/wizard.ts";
import { useSearch, useSearchState } from "../store/context.ts";

/** One question after the other: each appears once those before it that need an answer have one. */
export function SearchWizard({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const criteria = useSearchState((state) => state.criteria);
  const isPatientMissing = useSearchState(() => search.isWaitingForPatient());
  const asked = visibleWizardCriteria(criteria, prescriptionFlow.isInsuranceNRESelected);
  if (isPatientMissing) return null;
  return (
    <div className="new-search__criteria">
      {asked.map((criterion) => (
        <CriterionCard key={criterion.name} criterion={criterion} />
      ))}
    </div>
  );
}
