import { t } from "../../../phrases/translator.ts";
import { hasSeveralServices } from "../criteria/keys.ts";
import { openWishes } from "../criteria/wizard.ts";
import { useSearchState } from "../store/context.ts";

/** With whom or where the person wants to book, until a question shows it, and when the other answers rule it out. */
export function OpenWishes() {
  const wishes = openWishes(useSearchState((state) => state.criteria));
  const isSeveral = useSearchState(({ multipleCart }) => hasSeveralServices(multipleCart));
  return wishes.map(({ name, title, isLost }) => (
    <p key={name} className="new-search__wish" role="status">
      {isLost
        ? t(isSeveral ? "Kiv Search Several Doctors" : "Kiv Criterion Missed", [title])
        : t(name === "resources" ? "Kiv Search With Doctor" : "Kiv Search At Place", [title])}
    </p>
  ));
}
