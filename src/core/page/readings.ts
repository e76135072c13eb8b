import type { Region, View } from "../../screen/index.ts";

/**
 * Shows what is true now, behind whatever stands there: it takes away nothing that somebody has typed, chosen or opened,
 * shows no mask, and says nothing of a failure. Answers whether it has worked; otherwise it is asked again. Once it is not
 * the latest any more, its answer may be older than a change that stands there, and is not shown.
 */
export type Reading = (isLatest: () => boolean) => Promise<boolean>;

/** What a page says of itself: how it is read anew, that its parts say it (`useReading`), or that nothing on it ages. */
export type PageReading = Reading | "by its parts" | "never ages";

/** Where pages stand. */
export interface PageRegion extends Omit<Region, "show"> {
  readonly reading?: PageReading | undefined;
  readonly isWatched?: boolean | undefined;
  /** A watched page is read without being touched: staff leave it open, or somebody waits there for an answer. */
  show(view: View, reading: PageReading, isWatched?: boolean): unknown;
}
