import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { openWishes } from "../criteria/wizard.ts";
import { useSearch, useSearchState } from "../store/context.ts";

/** With whom or where the person wants to book, until a question shows it, and when the other answers rule it out. */
export function OpenWishes() {
  const { settings } = useSearch();
  const { criteria, originalQuery } = useSearchState((state) => state);
  // Where the patient was last time is only a suggestion, which nobody misses.
  const isSuggestedPlace = settings.lastArea !== undefined && empty(originalQuery.querystring.areaid);
  const wishes = openWishes(criteria).filter(
    ({ name, isLost }) => name === "resources" || !isLost || !isSuggestedPlace,
  );
  return wishes.map(({ name, title, isLost }) => (
    <p key={name} className="new-search__wish" role="status">
      {isLost
        ? t("Kiv Criterion Missed", [title])
        : t(name === "resources" ? "Kiv Search With Doctor" : "Kiv Search At Place", [title])}
    </p>
  ));
}
