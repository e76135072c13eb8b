import type { MouseEvent, ReactNode } from "react";
import { isForNewWindow } from "../../utilities/page-elements.ts";
import { UiIcon } from "../display/icon.tsx";
import { usePortions } from "../use-portions.ts";
import "./entry-row.css";

interface UiEntryRowProps {
  title: string;
  /** Smaller lines below the title. */
  lines?: readonly (string | undefined)[];
  picture?: ReactNode;
  /** Route that the row leads to; without one it only tells. */
  route?: string;
  onOpen?: () => void;
  /** For clinics' own scripts: what the row opens, and its id. */
  navigate?: string;
  id?: unknown;
}

/** A doctor, a place or another entry of the clinic's catalogue, which opens on a tap. */
export function UiEntryRow({ title, lines = [], picture, route, onOpen, navigate, id }: UiEntryRowProps) {
  const open = (event: MouseEvent) => {
    if (!onOpen || isForNewWindow(event)) return;
    event.preventDefault();
    onOpen();
  };
  const Row = route === undefined ? "div" : "a";
  const link = route === undefined ? {} : { href: `#${route}`, onClick: open };
  return (
    <Row className="ui-entry" {...link} data-navigate={navigate} data-id={id === undefined ? undefined : String(id)}>
      {picture}
      <span className="ui-entry__texts">
        <span className="ui-entry__title">{title}</span>
        {lines.map(
          (line, position) =>
            line && (
              // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change places
              <span key={position} className="ui-entry__line">
                {line}
              </span>
            ),
        )}
      </span>
      {route !== undefined && <UiIcon name="ChevronRightSolid" color="primary" size="medium" />}
    </Row>
  );
}

/** More than a phone shows at once. */
const PORTION = 15;

interface UiEntryListProps<Item> {
  items: readonly Item[];
  row: (item: Item) => ReactNode;
  keyOf: (item: Item) => unknown;
  id?: string;
  label?: string;
  /** Pixels that are to be filled at once, for a list that stood further down before. */
  height?: number;
}

/** Rows of any number, of which only those near the screen are drawn. */
export function UiEntryList<Item>({ items, row, keyOf, id, label, height = 0 }: UiEntryListProps<Item>) {
  const { drawn, isWhole, endRef } = usePortions(items, PORTION, height);
  return (
    <>
      <ul className="ui-entries" id={id} aria-label={label}>
        {drawn.map((item) => (
          <li key={String(keyOf(item))}>{row(item)}</li>
        ))}
      </ul>
      {!isWhole && <div ref={endRef} className="ui-entries__end" />}
    </>
  );
}
