import type { MouseEvent, ReactNode } from "react";
import { isNewWindowClick } from "../../utilities/page-elements.ts";
import { UiIcon } from "../display/icon.tsx";
import { useInfiniteScroll } from "../use-infinite-scroll.ts";
import "./list-item.css";

interface UiListItemProps {
  title: string;
  /** Smaller lines of text below the title. */
  lines?: readonly (string | undefined)[];
  picture?: ReactNode;
  /** Route that a click opens. Without a route, the item is plain text. */
  route?: string;
  onOpen?: () => void;
  /** `data-` attributes for scripts of clinics: what the item opens, and the id. */
  navigate?: string;
  id?: unknown;
}

/** A doctor, clinic location or other item of the clinic's catalogue. A click opens its page. */
export function UiListItem({ title, lines = [], picture, route, onOpen, navigate, id }: UiListItemProps) {
  const handleClick = (event: MouseEvent) => {
    if (!onOpen || isNewWindowClick(event)) return;
    event.preventDefault();
    onOpen();
  };
  const RowTag = route === undefined ? "div" : "a";
  const linkProps = route === undefined ? {} : { href: `#${route}`, onClick: handleClick };
  return (
    <RowTag
      className="ui-entry"
      {...linkProps}
      data-navigate={navigate}
      data-id={id === undefined ? undefined : String(id)}
    >
      {picture}
      <span className="ui-entry__texts">
        <span className="ui-entry__title">{title}</span>
        {lines.map(
          (line, index) =>
            line && (
              // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change their order
              <span key={index} className="ui-entry__line">
                {line}
              </span>
            ),
        )}
      </span>
      {route !== undefined && <UiIcon name="ChevronRightSolid" color="primary" size="medium" />}
    </RowTag>
  );
}

/** More rows than a phone's screen can show. */
const BATCH_SIZE = 15;

interface UiInfiniteListProps<Item> {
  items: readonly Item[];
  row: (item: Item) => ReactNode;
  getKey: (item: Item) => unknown;
  id?: string;
  label?: string;
  /** Height in pixels to fill at once, so that the list can return to its previous scroll position. */
  height?: number;
}

/** A list of any length that renders more rows while the user scrolls. */
export function UiInfiniteList<Item>({ items, row, getKey, id, label, height = 0 }: UiInfiniteListProps<Item>) {
  const { visibleItems, isComplete, endRef } = useInfiniteScroll(items, BATCH_SIZE, height);
  return (
    <>
      <ul className="ui-entries" id={id} aria-label={label}>
        {visibleItems.map((item) => (
          <li key={String(getKey(item))}>{row(item)}</li>
        ))}
      </ul>
      {!isComplete && <div ref={endRef} className="ui-entries__end" />}
    </>
  );
}
