import type { ComponentProps, Ref } from "react";
import { UiIcon } from "../display/icon.tsx";
import "../overlays/popover.css";

/** A search waits until the typing rests, and for a text that does not fit half of the clinic. */
export const SEARCH_DELAY = 400;
export const LEAST_LETTERS = 3;
/** Rows drawn at once; the next ones follow as the user scrolls to the end. */
export const PORTION = 50;

interface SearchRowProps extends ComponentProps<"input"> {
  rowRef: Ref<HTMLDivElement>;
  loading?: boolean;
}

/** The input of a search between its magnifying glass and the sign that it is under way. */
export const SearchRow = ({ rowRef, loading, ...input }: SearchRowProps) => (
  <div ref={rowRef} className="ui-search__row">
    <span className="ui-search__icon">
      <UiIcon name="MagnifyingGlassLight" color="primary" size="small" />
    </span>
    <input type="text" className="ui-search__field" autoComplete="off" {...input} />
    <span className="ui-search__icon" role="status">
      {loading && <UiIcon name="SpinnerThirdSolid" color="primary" rotate />}
    </span>
  </div>
);
