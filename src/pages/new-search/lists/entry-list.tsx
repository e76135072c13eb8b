import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { formattingMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { CRITERION_ADDRESS_AREA, CRITERION_LIST_HEIGHT, CRITERION_LOCALIZATION_AREA } from "../criteria/constants.ts";
import { MarkedText } from "./marked-text.tsx";
import type { Row } from "./rows.ts";
import "./lists.css";

const USUAL_HEIGHT = 48;

const canBePressed = (row: Row | undefined) => row !== undefined && row.kind !== "title";

interface EntryListProps {
  rows: Row[];
  /** Names the list for screen readers. */
  label: string;
  onPress: (row: Row) => void;
  /** Draws the filter's field above the list; its keys move in the list. */
  field?: (keys: FieldKeys) => React.ReactNode;
}

/** What makes a text field the head of the list, for the keyboard and for screen readers. */
export interface FieldKeys {
  role: "combobox";
  "aria-expanded": true;
  "aria-autocomplete": "list";
  "aria-controls": string;
  "aria-activedescendant": string | undefined;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** A list of answers, of any length: only the lines in view are drawn. */
export function EntryList({ rows, label, onPress, field }: EntryListProps) {
  const box = useRef<HTMLDivElement>(null);
  const id = useId();
  const [active, setActive] = useState(-1);
  const [drawn, setDrawn] = useState(rows);
  // With the new list itself: a key that is pressed as soon as it is seen moves in it.
  if (drawn !== rows) {
    setDrawn(rows);
    setActive(-1);
  }
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => box.current,
    estimateSize: () => USUAL_HEIGHT,
    overscan: 6,
    // Drawn at once, before the box has been measured.
    initialRect: { width: 0, height: CRITERION_LIST_HEIGHT },
  });

  // A new list begins at its answer, or at its top.
  useEffect(() => {
    const chosen = Math.max(
      rows.findIndex(({ isChosen }) => isChosen),
      0,
    );
    if (chosen > 0 || box.current?.scrollTop) list.scrollToIndex(chosen, { align: "start" });
  }, [rows, list]);

  const move = (step: 1 | -1) => {
    let next = active + step;
    while (next >= 0 && next < rows.length && !canBePressed(rows[next])) next += step;
    if (!canBePressed(rows[next])) return;
    setActive(next);
    list.scrollToIndex(next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const row = rows[active];
    if (event.key === "ArrowDown") move(1);
    else if (event.key === "ArrowUp") move(-1);
    else if (event.key === "Enter" && row) onPress(row);
    else return;
    event.preventDefault();
  };
  const lineId = (index: number) => `${id}-${index}`;
  const activeId = active < 0 ? undefined : lineId(active);

  return (
    <>
      {field?.({
        role: "combobox",
        "aria-expanded": true,
        "aria-autocomplete": "list",
        "aria-controls": id,
        "aria-activedescendant": activeId,
        onKeyDown,
      })}
      {rows.length === 0 && (
        <p className="criterion-list__none" role="status">
          {t("Kiv Criteria Search No Results")}
        </p>
      )}
      <div
        ref={box}
        id={id}
        className="criterion-list__box"
        role="listbox"
        aria-label={label}
        aria-activedescendant={activeId}
        tabIndex={0}
        onKeyDown={onKeyDown}
        data-e2eid="criterion-search-list"
      >
        <div className="criterion-list__all" role="presentation" style={{ height: list.getTotalSize() }}>
          {list.getVirtualItems().map(({ index, start, key }) => {
            const row = rows[index] as Row;
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the list takes the keys for all of its lines
              <div
                key={key}
                id={lineId(index)}
                ref={list.measureElement}
                data-index={index}
                className={`criterion-line criterion-line--${row.kind}`}
                role="option"
                aria-selected={row.isChosen}
                aria-disabled={row.kind === "title" || undefined}
                aria-setsize={rows.length}
                aria-posinset={index + 1}
                tabIndex={-1}
                data-active={index === active || undefined}
                data-e2eid={row.item.id}
                style={{ transform: `translateY(${start}px)` }}
                // The second tap of a double tap would choose whatever has just opened under the finger.
                onClick={({ detail }) => detail < 2 && canBePressed(row) && onPress(row)}
              >
                <Line row={row} />
              </div>
            );
          })}
        </div>
      </div>
    </>
  );
}

const places = [CRITERION_LOCALIZATION_AREA, CRITERION_ADDRESS_AREA];

function Line({ row: { kind, title, item, isChosen, note } }: { row: Row }) {
  const { bundle_setid, synonymsFiltered = [], filteredValue } = item;
  return (
    <>
      {places.includes(item.id) && <UiIcon name="LocationDotLight" color="primary" />}
      {!empty(bundle_setid) && <UiIcon name="ClipboardLight" color="primary" />}
      <span className="criterion-line__text">
        <span>{title}</span>
        {note && (
          // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted
          <span className="criterion-line__note" dangerouslySetInnerHTML={formattingMarkup(note)} />
        )}
        {synonymsFiltered.length > 0 && (
          <span className="criterion-line__names">
            {synonymsFiltered.map((name, position) => (
              <span key={name}>
                {position > 0 && ", "}
                <MarkedText text={name} highlight={filteredValue} />
              </span>
            ))}
          </span>
        )}
      </span>
      {isChosen && <UiIcon name="CheckSolid" color="primary" />}
      {kind === "group" && <UiIcon name="ChevronRightSolid" color="primary" size="medium" />}
    </>
  );
}
