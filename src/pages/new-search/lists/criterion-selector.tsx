import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { UiButton, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { CRITERION_ADDRESS_AREA, CRITERION_LOCALIZATION_AREA } from "../criteria/constants.ts";
import type { Criterion, CriterionItem, CriterionSelection } from "../criteria/criterion-types.ts";
import { retryCriterion } from "../store/fetch-lists.ts";
import { useSearch } from "../store/search-context.ts";
import { openAddressInput, selectCriterion, selectedCombinedCriterion } from "../store/select-criterion.ts";
import { selectNearDevice } from "../store/select-near-device.ts";
import { createCombinedRows, createCriterionListModel, type ListRow } from "./criterion-list.ts";
import { FilterField } from "./filter-field.tsx";
import { VirtualItemList } from "./virtual-item-list.tsx";

interface CriterionSelectorProps {
  criterion: Criterion;
  /** Called when the list can close, because the user has clicked an item. */
  onChosen?: () => void;
  /** Replaces the normal selection, for example to add the item to a cart. */
  onSelect?: (selection: CriterionSelection) => void;
  /** Called when an operator selects "address" in the list of locations. */
  onEnterAddress?: () => void;
}

/**
 * Shows the items of a criterion, with a text filter and groups that can be opened. A combined criterion shows one of
 * its two lists at a time, but the filter searches both.
 */
export function CriterionSelector({ criterion, onChosen, onSelect, onEnterAddress }: CriterionSelectorProps) {
  const search = useSearch();
  const { settings } = search;
  const { labels, combinedCriteria } = criterion;
  const [tabIndex, setTabIndex] = useState(0);
  const shownCriterion = combinedCriteria[tabIndex] ?? criterion;
  const criterionList = useMemo(() => createCriterionListModel(shownCriterion, settings), [shownCriterion, settings]);
  const [text, setText] = useState("");
  const [openGroups, setOpenGroups] = useState<CriterionItem[]>(() => criterionList.getInitialGroups());
  /**
   * The criterion whose results are shown alone and in full, after a click on "more" in the results of a combined
   * criterion.
   */
  const [expandedCriterion, setExpandedCriterion] = useState<Criterion>();
  const deferredText = useDeferredValue(text);
  const isBrowsing = deferredText.trim() === "";
  const rows = useMemo(
    () =>
      isBrowsing || combinedCriteria.length === 0
        ? criterionList.getRows(deferredText, openGroups)
        : createCombinedRows(combinedCriteria, settings, deferredText, expandedCriterion),
    [criterionList, deferredText, openGroups, isBrowsing, combinedCriteria, settings, expandedCriterion],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list or selection opens its own groups
  useEffect(
    () => setOpenGroups(criterionList.getInitialGroups()),
    [shownCriterion.data, shownCriterion.selected, shownCriterion.name],
  );

  const changeText = (nextText: string) => {
    setText(nextText);
    setExpandedCriterion(undefined);
  };

  const handleRowClick = ({ kind, item, selection, criterion: rowCriterion = shownCriterion }: ListRow) => {
    if (kind === "group") {
      if (isBrowsing) setOpenGroups([...openGroups, item]);
      else setExpandedCriterion(rowCriterion);
      return;
    }
    if (!selection) return;
    const select = (selectedItem: CriterionSelection) => {
      if (onSelect) onSelect(selectedItem);
      else if (rowCriterion.insideCombined) selectedCombinedCriterion(search, rowCriterion.name, selectedItem);
      else selectCriterion(search, rowCriterion.name, selectedItem);
    };
    if (item.id === CRITERION_LOCALIZATION_AREA) void selectNearDevice(search, rowCriterion, item, select);
    else if (item.id === CRITERION_ADDRESS_AREA && onEnterAddress) onEnterAddress();
    else if (item.id === CRITERION_ADDRESS_AREA && rowCriterion.insideCombined)
      openAddressInput(search, rowCriterion.name);
    else select(selection);
    onChosen?.();
  };

  // The other list of a combined criterion can be used even if this one could not be loaded.
  const { error } = (isBrowsing ? [shownCriterion] : combinedCriteria).find((one) => one.error) ?? {};

  const backButton = expandedCriterion
    ? {
        id: undefined,
        label: t("Kiv Search Combined Results", [t(expandedCriterion.labels.name), deferredText]),
        go: () => setExpandedCriterion(undefined),
      }
    : isBrowsing && openGroups.length > 0
      ? {
          id: `id-${openGroups.at(-1)?.id}`,
          label: openGroups.map(({ title }) => title).join(": "),
          go: () => setOpenGroups(openGroups.slice(0, -1)),
        }
      : undefined;

  return (
    <div className="criterion-list" data-e2eid={`search-content-${criterion.name}`}>
      <VirtualItemList
        rows={rows}
        label={t(shownCriterion.labels.title)}
        onRowClick={handleRowClick}
        emptyContent={
          error && (
            <>
              <span>{t(error)}</span>
              <UiButton type="light" size="small" onClick={() => retryCriterion(search, criterion.name)}>
                {t("Retry")}
              </UiButton>
            </>
          )
        }
        renderFilterField={(comboboxProps) => (
          <>
            {labels.inputPlaceholder && (
              <FilterField
                {...comboboxProps}
                value={text}
                onChange={changeText}
                placeholder={t(labels.inputPlaceholder)}
              />
            )}
            {isBrowsing && combinedCriteria.length > 0 && (
              <div className="criterion-tabs">
                {combinedCriteria.map((one, index) => (
                  <button
                    key={one.name}
                    type="button"
                    aria-pressed={index === tabIndex}
                    onClick={() => setTabIndex(index)}
                  >
                    <UiIcon name={one.icon[0] ?? ""} color="primary" />
                    {t(one.labels.name)}
                  </button>
                ))}
              </div>
            )}
            {backButton && (
              <button type="button" className="criterion-list__back" onClick={backButton.go} data-e2eid={backButton.id}>
                <UiIcon name="ChevronLeftSolid" color="primary" />
                <span>{backButton.label}</span>
              </button>
            )}
          </>
        )}
      />
    </div>
  );
}
