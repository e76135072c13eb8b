import { useEffect, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { getSuggestedInsurance } from "../../../scheduling/insurance-comparison.ts";
import { type AvailabilitiesState, useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

const isSearchingComparison = ({ comparedAvailabilities: { searchParams, firstStartDate } }: AvailabilitiesState) =>
  searchParams !== null && firstStartDate === null;

/**
 * True if the list was shown before the search with the other insurance has finished. The page then reserves space
 * above the list. Otherwise the slots would move, and the patient could tap the wrong one.
 */
export function useHasComparisonBannerPlaceholder(): boolean {
  const isSearching = useAvailabilities(isSearchingComparison);
  const [hasSearched, setHasSearched] = useState(false);
  useEffect(() => {
    if (isSearching) setHasSearched(true);
  }, [isSearching]);
  return isSearching || hasSearched;
}

/**
 * Fills the reserved space above the list until the other insurance's slots are known, or says that there is no offer.
 */
export function ComparisonBannerPlaceholder() {
  const isSearching = useAvailabilities(isSearchingComparison);
  const name = useAvailabilities(
    (state) => getSuggestedInsurance(state.availabilities.rawResponse).insurance_comparison_insurance_title,
  );
  return (
    <section className="qv-comparison" aria-label={t("Kiv Might Interested")} aria-busy={isSearching}>
      <span className="qv-comparison__tag">{t("Kiv Might Interested")}</span>
      <p className="qv-comparison__heading">
        {t("Kiv Compare Insurance With Insurance")} <strong>{name}</strong>:
      </p>
      <div className="qv-comparison__row">
        <UiIcon name="CalendarLight" size="ml" />
        <span>{t(isSearching ? "Kiv Compare Insurance Looking" : "Kiv Compare Insurance Nothing")}</span>
      </div>
    </section>
  );
}
