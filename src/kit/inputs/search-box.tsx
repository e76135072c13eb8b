/*
 * Searches while the user types, and lists the results in a popover anchored to the input row. A
 * long enough text goes to `onSearch` after a pause; the caller then passes the results as
 * `children`, and their arrival can open the list. The open state belongs to the caller and is
 * changed through `onClick`, while a ref remembers whether the next results should open the list.
 * Rows are added in batches as the user scrolls, and a click on a row runs the row's own handler
 * before the list closes.
 */
import { Children, cloneElement, isValidElement, type ReactNode, useEffect, useRef, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiDivider } from "../display/divider.tsx";
import { UiHighlightText } from "../display/highlight-text.tsx";
import { focusForKeyboardUser } from "../element-props.ts";
import { UiPopover } from "../overlays/popover.tsx";
import type { DropdownStateProps } from "../with-click-outside.tsx";
import { MIN_SEARCH_LENGTH, RESULT_BATCH_SIZE, SEARCH_DELAY_MS, SearchInputRow } from "./search-input-row.tsx";

interface UiSearchBoxProps extends DropdownStateProps {
  onSearch?: (text: string) => void;
  placeholder?: string;
  loading?: boolean;
  /** The results: components such as `UiSearchResultItem`. */
  children?: ReactNode;
}

export function UiSearchBox(props: UiSearchBoxProps) {
  const { onSearch, placeholder = "", loading, children, open = false, onClick: toggle, hocRef } = props;
  const [text, setText] = useState("");
  const [rowElement, setRowElement] = useState<HTMLDivElement | null>(null);
  const [visibleCount, setVisibleCount] = useState(RESULT_BATCH_SIZE);
  const shouldOpenOnResults = useRef(false);
  // Keeps the `onSearch` of the first render and ignores later ones, so the callback must not
  // depend on values from later renders.
  const [search] = useState(() => onSearch);
  const searchTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const items = Children.toArray(children);

  useEffect(() => () => clearTimeout(searchTimer.current), []);

  // Closes the list when a search begins (the page then passes no items), and opens it when the new items arrive.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the items change
  useEffect(() => {
    setVisibleCount(RESULT_BATCH_SIZE);
    if (!items.length) {
      if (open) toggle?.();
      // Also runs on mount without results, so the first items to arrive open the list.
      shouldOpenOnResults.current = true;
    } else if (shouldOpenOnResults.current) {
      toggle?.();
      if (!open) shouldOpenOnResults.current = false;
    }
  }, [children]);

  const change = (newText: string) => {
    setText(newText);
    // One or two characters only update the input: "ab" schedules no search, but "abc" does. An
    // emptied input also continues, and its search gets the empty text.
    if (newText && newText.length < MIN_SEARCH_LENGTH) return;
    if (newText) shouldOpenOnResults.current = true;
    clearTimeout(searchTimer.current);
    searchTimer.current = setTimeout(() => search?.(newText), SEARCH_DELAY_MS);
  };

  // The cloned item gets this handler in place of its own `onClick`, so the original has to be
  // called here.
  const createSelectHandler = (item: UiSearchResultItemProps) => (id: string | undefined) => {
    item.onClick?.(id);
    if (!open) return;
    focusForKeyboardUser(rowElement?.querySelector("input"));
    toggle?.();
    shouldOpenOnResults.current = false;
  };

  return (
    <div
      ref={hocRef}
      className="ui-search"
      onScrollCapture={({ target }) => {
        const list = target as HTMLElement;
        // True when less than one list height remains below the visible part: with 180 px visible
        // of 2000 px, as soon as `scrollTop` exceeds 1640.
        if (list.scrollTop + 2 * list.clientHeight > list.scrollHeight)
          setVisibleCount((count) => count + RESULT_BATCH_SIZE);
      }}
    >
      <SearchInputRow
        rowRef={setRowElement}
        loading={loading}
        placeholder={placeholder}
        aria-label={placeholder || t("Search")}
        value={text}
        onChange={(event) => change(event.target.value)}
        onClick={() => items.length > 0 && !open && toggle?.()}
      />
      <UiPopover open={open && !!text} anchorEl={rowElement} sameWidthOfAnchor maxHeight="180px">
        {items.slice(0, visibleCount).map((item, index) => {
          // Skips plain text and HTML elements, which could not use `searchedString` or a click
          // handler that expects a `memberid`.
          if (!isValidElement<UiSearchResultItemProps>(item) || typeof item.type === "string") return null;
          return (
            <div key={item.key}>
              {cloneElement(item, { searchedString: text, onClick: createSelectHandler(item.props) })}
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
  /**
   * Set by `UiSearchBox` to the typed text, which replaces a value given by the caller.
   */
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
