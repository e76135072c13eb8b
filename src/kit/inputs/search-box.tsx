import { Children, cloneElement, isValidElement, type ReactNode, useEffect, useRef, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiDivider } from "../display/divider.tsx";
import { UiHighlightText } from "../display/highlight-text.tsx";
import { returnFocus } from "../elements.ts";
import { UiPopover } from "../overlays/popover.tsx";
import type { ClickOutsideProps } from "../with-click-outside.tsx";
import { LEAST_LETTERS, PORTION, SEARCH_DELAY, SearchRow } from "./search-row.tsx";

interface UiSearchBoxProps extends ClickOutsideProps {
  onSearch?: (text: string) => void;
  placeholder?: string;
  loading?: boolean;
  /** The results, each a component such as `UiSearchResultItem`. */
  children?: ReactNode;
}

export function UiSearchBox(props: UiSearchBoxProps) {
  const { onSearch, placeholder = "", loading, children, open = false, onClick: toggle, hocRef } = props;
  const [text, setText] = useState("");
  const [row, setRow] = useState<HTMLDivElement | null>(null);
  const [drawn, setDrawn] = useState(PORTION);
  const armed = useRef(false);
  const [search] = useState(() => onSearch);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const items = Children.toArray(children);

  useEffect(() => () => clearTimeout(timer.current), []);

  // A search starts with the page drawing its loading state and ends with new items: the list closes on the first and
  // opens on the second.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only new items move the list
  useEffect(() => {
    setDrawn(PORTION);
    if (!items.length) {
      if (open) toggle?.();
      armed.current = true;
    } else if (armed.current) {
      toggle?.();
      if (!open) armed.current = false;
    }
  }, [children]);

  const change = (next: string) => {
    setText(next);
    if (next && next.length < LEAST_LETTERS) return;
    if (next) armed.current = true;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => search?.(next), SEARCH_DELAY);
  };

  const choose = (item: UiSearchResultItemProps) => (id: string | undefined) => {
    item.onClick?.(id);
    if (!open) return;
    returnFocus(row?.querySelector("input"));
    toggle?.();
    armed.current = false;
  };

  return (
    <div
      ref={hocRef}
      className="ui-search"
      onScrollCapture={({ target }) => {
        const list = target as HTMLElement;
        if (list.scrollTop + 2 * list.clientHeight > list.scrollHeight) setDrawn((count) => count + PORTION);
      }}
    >
      <SearchRow
        rowRef={setRow}
        loading={loading}
        placeholder={placeholder}
        aria-label={placeholder || t("Search")}
        value={text}
        onChange={(event) => change(event.target.value)}
        onClick={() => items.length > 0 && !open && toggle?.()}
      />
      <UiPopover open={open && !!text} anchorEl={row} sameWidthOfAnchor maxHeight="180px">
        {items.slice(0, drawn).map((item, index) => {
          if (!isValidElement<UiSearchResultItemProps>(item) || typeof item.type === "string") return null;
          return (
            <div key={item.key}>
              {cloneElement(item, { searchedString: text, onClick: choose(item.props) })}
              {index < items.length - 1 && <UiDivider />}
            </div>
          );
        })}
      </UiPopover>
    </div>
  );
}

interface UiSearchResultItemProps {
  firstRow?: string;
  secondRow?: string;
  memberid?: string;
  searchedString?: string;
  onClick?: (memberid: string | undefined) => void;
}

export function UiSearchResultItem(props: UiSearchResultItemProps) {
  const { firstRow, secondRow, memberid, searchedString = "", onClick } = props;
  return (
    <button type="button" className="ui-search__result" onClick={() => onClick?.(memberid)}>
      {firstRow && (
        <UiHighlightText toHighlight={firstRow} highlightText={searchedString} size="medium" weight="bold" />
      )}
      {secondRow && <UiHighlightText toHighlight={secondRow} highlightText={searchedString} color="text_light" />}
    </button>
  );
}
