import { useState } from "react";
import { UiCard, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { Criterion, Selection } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { selectCriterion } from "../store/selection.ts";

/** A question with its answer; a press opens the list of possible answers. */
export function CriterionCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const [isOpen, setOpen] = useState(false);
  const { name, labels, icon, selectedTitle, data, hasFetched, cart } = criterion;
  const choose = (selection: Selection) => {
    selectCriterion(search, name, selection);
    setOpen(false);
  };
  const answers = (data ?? []).flatMap((item): Selection[] =>
    item.subData?.length ? item.subData.map((subItem) => ({ item, subItem })) : [item],
  );
  return (
    <UiCard padding="medium">
      <button type="button" aria-expanded={isOpen} aria-busy={!hasFetched} onClick={() => setOpen(!isOpen)}>
        {icon.map((glyph) => (
          <UiIcon key={glyph} name={glyph} />
        ))}
        {t(labels.title)} <b>{cart.map(({ title }) => title).join(", ") || selectedTitle}</b>
      </button>
      {isOpen && (
        <ul>
          {answers.map((answer) => {
            const { id, title } = "subItem" in answer ? answer.subItem : answer;
            return (
              <li key={id + title}>
                <button type="button" onClick={() => choose(answer)}>
                  {title}
                </button>
              </li>
            );
          })}
        </ul>
      )}
    </UiCard>
  );
}
