import { useEffect, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { otherInsuranceIn } from "../../../visit/comparison.ts";
import { type AvailabilitiesState, useAvailabilities } from "../../../visit/store/index.ts";

const isLooking = ({ comparedAvailabilities: { searchParams, firstStartDate } }: AvailabilitiesState) =>
  searchParams !== null && firstStartDate === null;

/**
 * Whether the list was shown before the other insurance was searched. Its offer then has a place kept above the list, as
 * free times that moved under the patient's finger would get the wrong one chosen.
 */
export function useReservedRoom(): boolean {
  const isWaiting = useAvailabilities(isLooking);
  const [hasWaited, setHasWaited] = useState(false);
  useEffect(() => {
    if (isWaiting) setHasWaited(true);
  }, [isWaiting]);
  return isWaiting || hasWaited;
}

/** Stands in that place until there is an offer, or for the lack of one. */
export function AwaitedComparison() {
  const isWaiting = useAvailabilities(isLooking);
  const name = useAvailabilities(
    (state) => otherInsuranceIn(state.availabilities.rawResponse).insurance_comparison_insurance_title,
  );
  return (
    <section className="qv-comparison" aria-label={t("Kiv Might Interested")} aria-busy={isWaiting}>
      <span className="qv-comparison__tag">{t("Kiv Might Interested")}</span>
      <p className="qv-comparison__heading">
        {t("Kiv Compare Insurance With Insurance")} <strong>{name}</strong>:
      </p>
      <div className="qv-comparison__row">
        <UiIcon name="CalendarLight" size="ml" />
        {t(isWaiting ? "Kiv Compare Insurance Looking" : "Kiv Compare Insurance Nothing")}
      </div>
    </section>
  );
}
