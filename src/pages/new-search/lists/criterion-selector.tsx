import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { CRITERION_ADDRESS_AREA, CRITERION_LOCALIZATION_AREA } from "../criteria/constants.ts";
import type { Criterion, Item, Selection } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { chooseNearby } from "../store/nearby.ts";
import { askForAddress, selectCriterion, selectedCombinedCriterion } from "../store/selection.ts";
import { EntryList } from "./entry-list.tsx";
import { FilterField } from "./filter-field.tsx";
import { answerList, combinedRows, type Row } from "./rows.ts";

interface CriterionSelectorProps {
  criterion: Criterion;
  /** The list can close: an answer was given, or is on its way. */
  onChosen?: () => void;
  /** What a choice does, when it is more than the question's answer. */
  choose?: (selection: Selection) => void;
  /** An operator wants to type an address. */
  onAddress?: () => void;
}

/**
 * The possible answers to a question, which can be searched, and opened group by group. The box for two questions shows
 * one of them at a time, and searches both.
 */
export function CriterionSelector({ criterion, onChosen, choose, onAddress }: CriterionSelectorProps) {
  const search = useSearch();
  const { settings } = search;
  const { labels, combinedCriteria } = criterion;
  const [tab, setTab] = useState(0);
  const shown = combinedCriteria[tab] ?? criterion;
  const answers = useMemo(() => answerList(shown, settings), [shown, settings]);
  const [text, setText] = useState("");
  const [open, setOpen] = useState<Item[]>(() => answers.opened());
  /** The one of two questions whose finds are all shown. */
  const [whole, setWhole] = useState<Criterion>();
  const typed = useDeferredValue(text);
  const isBrowsing = typed.trim() === "";
  const rows = useMemo(
    () =>
      isBrowsing || combinedCriteria.length === 0
        ? answers.rows(typed, open)
        : combinedRows(combinedCriteria, settings, typed, whole),
    [answers, typed, open, isBrowsing, combinedCriteria, settings, whole],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list or answer opens its own group
  useEffect(() => setOpen(answers.opened()), [shown.data, shown.selected, shown.name]);

  const change = (next: string) => {
    setText(next);
    setWhole(undefined);
  };

  const press = ({ kind, item, selection, of = shown }: Row) => {
    if (kind === "group") {
      if (isBrowsing) setOpen([...open, item]);
      else setWhole(of);
      return;
    }
    if (!selection) return;
    const answer = (chosen: Selection) => {
      if (choose) choose(chosen);
      else if (of.insideCombined) selectedCombinedCriterion(search, of.name, chosen);
      else selectCriterion(search, of.name, chosen);
    };
    if (item.id === CRITERION_LOCALIZATION_AREA) void chooseNearby(search, of, item, answer);
    else if (item.id === CRITERION_ADDRESS_AREA && onAddress) onAddress();
    else if (item.id === CRITERION_ADDRESS_AREA && of.insideCombined) askForAddress(search, of.name);
    else answer(selection);
    onChosen?.();
  };

  const back = whole
    ? {
        id: undefined,
        label: t("Kiv Search Combined Results", [t(whole.labels.name), typed]),
        go: () => setWhole(undefined),
      }
    : isBrowsing && open.length > 0
      ? {
          id: `id-${open.at(-1)?.id}`,
          label: open.map(({ title }) => title).join(": "),
          go: () => setOpen(open.slice(0, -1)),
        }
      : undefined;

  return (
    <div className="criterion-list" data-e2eid={`search-content-${criterion.name}`}>
      <EntryList
        rows={rows}
        label={t(shown.labels.title)}
        onPress={press}
        field={(keys) => (
          <>
            {labels.inputPlaceholder && (
              <FilterField {...keys} value={text} onChange={change} placeholder={t(labels.inputPlaceholder)} />
            )}
            {isBrowsing && combinedCriteria.length > 0 && (
              <div className="criterion-tabs">
                {combinedCriteria.map((one, index) => (
                  <button key={one.name} type="button" aria-pressed={index === tab} onClick={() => setTab(index)}>
                    <UiIcon name={one.icon[0] ?? ""} color="primary" />
                    {t(one.labels.name)}
                  </button>
                ))}
              </div>
            )}
            {back && (
              <button type="button" className="criterion-list__back" onClick={back.go} data-e2eid={back.id}>
                <UiIcon name="ChevronLeftSolid" color="primary" />
                {back.label}
              </button>
            )}
          </>
        )}
      />
    </div>
  );
}
