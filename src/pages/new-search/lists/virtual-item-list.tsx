import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { sanitizeToFormatting } from "../../../kit/sanitize-html.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { CRITERION_ADDRESS_AREA, CRITERION_LIST_HEIGHT, CRITERION_LOCALIZATION_AREA } from "../criteria/constants.ts";
import type { ListRow } from "./criterion-list.ts";
import { MarkedText } from "./marked-text.tsx";
import "./lists.css";

const ESTIMATED_ROW_HEIGHT_PX = 48;

const isClickableRow = (row: ListRow | undefined) => row !== undefined && row.kind !== "title";

interface VirtualItemListProps {
  rows: ListRow[];
  /** The accessible name of the list. */
  label: string;
  onRowClick: (row: ListRow) => void;
  /** Renders the text filter above the list. The arrow keys move through the list while the filter has the focus. */
  renderFilterField?: (comboboxProps: ComboboxProps) => React.ReactNode;
  /** Shown if there are no rows. The default says that nothing was found. */
  emptyContent?: React.ReactNode;
}

/** The attributes that connect a text field to the list, for the keyboard and for screen readers. */
export interface ComboboxProps {
  role: "combobox";
  "aria-expanded": true;
  "aria-autocomplete": "list";
  "aria-controls": string;
  "aria-activedescendant": string | undefined;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** Shows a list of items of any length. Only the visible rows are rendered. */
export function VirtualItemList({ rows, label, onRowClick, renderFilterField, emptyContent }: VirtualItemListProps) {
  const listElement = useRef<HTMLDivElement>(null);
  const id = useId();
  const [activeIndex, setActiveIndex] = useState(-1);
  const [previousRows, setPreviousRows] = useState(rows);
  // Resets the active row while rendering, so that a key pressed right afterwards already moves in the new list.
  if (previousRows !== rows) {
    setPreviousRows(rows);
    setActiveIndex(-1);
  }
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => listElement.current,
    estimateSize: () => ESTIMATED_ROW_HEIGHT_PX,
    overscan: 6,
    // Renders the first rows before the list has been measured.
    initialRect: { width: 0, height: CRITERION_LIST_HEIGHT },
  });

  // Scrolls a new list to its selected item, or to the top.
  useEffect(() => {
    const selectedIndex = Math.max(
      rows.findIndex(({ isSelected }) => isSelected),
      0,
    );
    if (selectedIndex > 0 || listElement.current?.scrollTop)
      virtualizer.scrollToIndex(selectedIndex, { align: "start" });
  }, [rows, virtualizer]);

  const moveActiveRow = (step: 1 | -1) => {
    let next = activeIndex + step;
    while (next >= 0 && next < rows.length && !isClickableRow(rows[next])) next += step;
    if (!isClickableRow(rows[next])) return;
    setActiveIndex(next);
    virtualizer.scrollToIndex(next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const row = rows[activeIndex];
    if (event.key === "ArrowDown") moveActiveRow(1);
    else if (event.key === "ArrowUp") moveActiveRow(-1);
    else if (event.key === "Enter" && row) onRowClick(row);
    else return;
    event.preventDefault();
  };
  const getRowId = (index: number) => `${id}-${index}`;
  const activeId = activeIndex < 0 ? undefined : getRowId(activeIndex);

  return (
    <>
      {renderFilterField?.({
        role: "combobox",
        "aria-expanded": true,
        "aria-autocomplete": "list",
        "aria-controls": id,
        "aria-activedescendant": activeId,
        onKeyDown,
      })}
      {rows.length === 0 && (
        <div className="criterion-list__none" role="status">
          {emptyContent ?? <span>{t("Kiv Criteria Search No Results")}</span>}
        </div>
      )}
      <div
        ref={listElement}
        id={id}
        className="criterion-list__box"
        role="listbox"
        aria-label={label}
        aria-activedescendant={activeId}
        tabIndex={0}
        onKeyDown={onKeyDown}
        data-e2eid="criterion-search-list"
      >
        <div className="criterion-list__all" role="presentation" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start, key }) => {
            const row = rows[index] as ListRow;
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys for all of its items
              <div
                key={key}
                id={getRowId(index)}
                ref={virtualizer.measureElement}
                data-index={index}
                className={`criterion-line criterion-line--${row.kind}`}
                role="option"
                aria-selected={row.isSelected}
                aria-disabled={row.kind === "title" || undefined}
                aria-setsize={rows.length}
                aria-posinset={index + 1}
                tabIndex={-1}
                data-active={index === activeIndex || undefined}
                data-e2eid={row.item.id}
                style={{ transform: `translateY(${start}px)` }}
                // Ignores the second click of a double click. It would select an item of the group that has just
                // opened.
                onClick={({ detail }) => detail < 2 && isClickableRow(row) && onRowClick(row)}
              >
                <RowContent row={row} />
              </div>
            );
          })}
        </div>
      </div>
    </>
  );
}

const NEARBY_ITEM_IDS = [CRITERION_LOCALIZATION_AREA, CRITERION_ADDRESS_AREA];

function RowContent({ row: { kind, title, item, isSelected, note } }: { row: ListRow }) {
  const { bundle_setid, synonymsFiltered = [], filteredValue } = item;
  return (
    <>
      {NEARBY_ITEM_IDS.includes(item.id) && <UiIcon name="LocationDotLight" color="primary" />}
      {!empty(bundle_setid) && <UiIcon name="ClipboardLight" color="primary" />}
      <span className="criterion-line__text">
        <span>{title}</span>
        {note && (
          // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
          <span className="criterion-line__note" dangerouslySetInnerHTML={sanitizeToFormatting(note)} />
        )}
        {synonymsFiltered.length > 0 && (
          <span className="criterion-line__names">
            {synonymsFiltered.map((name, index) => (
              <span key={name}>
                {index > 0 && <span>, </span>}
                <MarkedText text={name} highlight={filteredValue} />
              </span>
            ))}
          </span>
        )}
      </span>
      {isSelected && <UiIcon name="CheckSolid" color="primary" />}
      {kind === "group" && <UiIcon name="ChevronRightSolid" color="primary" size="medium" />}
    </>
  );
}
