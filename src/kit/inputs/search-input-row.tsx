import type { ComponentProps, Ref } from "react";
import { UiIcon } from "../display/icon.tsx";
import "../overlays/popover.css";

/**
 * The search starts after a pause in typing, and only with three or more characters, because shorter texts match too
 * many patients.
 */
export const SEARCH_DELAY_MS = 400;
export const MIN_SEARCH_LENGTH = 3;
/** Number of rows that are rendered at first, and each time the user scrolls to the end. */
export const RESULT_BATCH_SIZE = 50;

interface SearchInputRowProps extends ComponentProps<"input"> {
  rowRef: Ref<HTMLDivElement>;
  loading?: boolean;
}

/** A search input with a magnifying glass, and a spinner while the search is running. */
export const SearchInputRow = ({ rowRef, loading, ...inputProps }: SearchInputRowProps) => (
  <div ref={rowRef} className="ui-search__row">
    <span className="ui-search__icon">
      <UiIcon name="MagnifyingGlassLight" color="primary" size="small" />
    </span>
    <input type="text" className="ui-search__field" autoComplete="off" {...inputProps} />
    <span className="ui-search__icon" role="status">
      {loading && <UiIcon name="SpinnerThirdSolid" color="primary" rotate />}
    </span>
  </div>
);
