import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { CRITERION_ADDRESS_AREA, CRITERION_LOCALIZATION_AREA } from "../criteria/constants.ts";
import type { Criterion, Item, Selection } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { chooseNearby } from "../store/nearby.ts";
import { selectCriterion, selectedCombinedCriterion } from "../store/selection.ts";
import { EntryList } from "./entry-list.tsx";
import { FilterField } from "./filter-field.tsx";
import { answerList, type Row } from "./rows.ts";

interface CriterionSelectorProps {
  criterion: Criterion;
  /** The list can close: an answer was given, or is on its way. */
  onChosen?: () => void;
  /** What a choice does, when it is more than the question's answer. */
  choose?: (selection: Selection) => void;
  /** An operator wants to type an address. */
  onAddress?: () => void;
}

/** The possible answers to one question, which can be searched, and opened group by group. */
export function CriterionSelector({ criterion, onChosen, choose, onAddress }: CriterionSelectorProps) {
  const search = useSearch();
  const { settings } = search;
  const { name, labels, insideCombined } = criterion;
  const answers = useMemo(() => answerList(criterion, settings), [criterion, settings]);
  const [text, setText] = useState("");
  const [open, setOpen] = useState<Item[]>(() => answers.opened());
  const typed = useDeferredValue(text);
  const rows = useMemo(() => answers.rows(typed, open), [answers, typed, open]);
  const isBrowsing = text.trim() === "";

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list or answer opens its own group
  useEffect(() => setOpen(answers.opened()), [criterion.data, criterion.selected]);

  const answer =
    choose ??
    ((selection: Selection) =>
      insideCombined ? selectedCombinedCriterion(search, name, selection) : selectCriterion(search, name, selection));

  const press = ({ kind, item, selection }: Row) => {
    if (kind === "group") {
      setOpen([...open, item]);
      return;
    }
    if (!selection) return;
    if (item.id === CRITERION_LOCALIZATION_AREA) void chooseNearby(search, criterion, item, answer);
    else if (item.id === CRITERION_ADDRESS_AREA && onAddress) onAddress();
    else answer(selection);
    onChosen?.();
  };

  return (
    <div className="criterion-list" data-e2eid={`search-content-${name}`}>
      <EntryList
        rows={rows}
        label={t(labels.title)}
        onPress={press}
        field={(keys) => (
          <>
            {labels.inputPlaceholder && !insideCombined && (
              <FilterField {...keys} value={text} onChange={setText} placeholder={t(labels.inputPlaceholder)} />
            )}
            {open.length > 0 && isBrowsing && (
              <button type="button" className="criterion-list__back" onClick={() => setOpen(open.slice(0, -1))}>
                <UiIcon name="ChevronLeftSolid" color="primary" />
                {open.map((group) => group.title).join(": ")}
              </button>
            )}
          </>
        )}
      />
    </div>
  );
}
