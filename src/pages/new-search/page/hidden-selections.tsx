import { t } from "../../../translations/translator.ts";
import { hasMultipleServices } from "../criteria/criterion-helpers.ts";
import { getHiddenSelections } from "../criteria/wizard-state.ts";
import { useSearchState } from "../store/search-context.ts";

/**
 * Shows which doctor or location the user wants while its criterion is not on the page, and whether it is unavailable.
 */
export function HiddenSelections() {
  const hiddenSelections = getHiddenSelections(useSearchState((state) => state.criteria));
  const hasSeveralServices = useSearchState(({ multipleCart }) => hasMultipleServices(multipleCart));
  return hiddenSelections.map(({ name, title, isUnavailable }) => (
    <p key={name} className="new-search__wish" role="status">
      {isUnavailable
        ? t(hasSeveralServices ? "Kiv Search Several Doctors" : "Kiv Criterion Missed", [title])
        : t(name === "resources" ? "Kiv Search With Doctor" : "Kiv Search At Place", [title])}
    </p>
  ));
}
