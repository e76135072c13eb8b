import { useState } from "react";
import { UiCard, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { type Criterion, isPair, type Selection } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { selectCriterion, selectedCombinedCriterion } from "../store/selection.ts";

const answersTo = ({ data }: Criterion): Selection[] =>
  (data ?? []).flatMap((item): Selection[] =>
    item.subData?.length ? item.subData.map((subItem) => ({ item, subItem })) : [item],
  );

/** A question with its answer; a press opens the list of possible answers. */
export function CriterionCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const [isOpen, setOpen] = useState(false);
  const { name, labels, icon, selectedTitle, hasFetched, cart, combinedCriteria } = criterion;
  const isCombined = name === COMBINED_CRITERION;
  return (
    <UiCard padding="medium">
      <button type="button" aria-expanded={isOpen} aria-busy={!hasFetched} onClick={() => setOpen(!isOpen)}>
        {icon.map((glyph) => (
          <UiIcon key={glyph} name={glyph} />
        ))}
        {t(labels.title)} <b>{cart.map(({ title }) => title).join(", ") || selectedTitle}</b>
      </button>
      {isOpen &&
        (isCombined ? combinedCriteria : [criterion]).map((asked) => (
          <ul key={asked.name}>
            {answersTo(asked).map((answer) => {
              const { id, title } = isPair(answer) ? answer.subItem : answer;
              const choose = () => {
                if (isCombined) selectedCombinedCriterion(search, asked.name, answer);
                else selectCriterion(search, name, answer);
                setOpen(false);
              };
              return (
                <li key={id + title}>
                  <button type="button" onClick={choose}>
                    {title}
                  </button>
                </li>
              );
            })}
          </ul>
        ))}
    </UiCard>
  );
}
