import { t } from "../../../translations/translator.ts";
import { hasMultipleServices } from "../criteria/criterion-helpers.ts";
import { getHiddenSelections } from "../criteria/wizard-state.ts";
import { useSearchState } from "../store/search-context.ts";

/**
 * Shows the doctor or location that the user wants while the page does not show its criterion, or if it is not
 * available.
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
