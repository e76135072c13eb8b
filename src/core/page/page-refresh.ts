import type { Region, View } from "../../framework/index.ts";

/**
 * Fetches and shows current data in the background. A refresh keeps everything that the user has typed, chosen or
 * opened, blocks nothing, and reports no error. Resolves to false if it has failed and should be retried. If
 * `isLatest()` returns false, the response may be outdated and must not be shown.
 */
export type RefreshFunction = (isLatest: () => boolean) => Promise<boolean>;

/** How a page is refreshed: by a function, by its parts (`usePartRefresh`), or never, because its data do not change. */
export type PageRefreshMode = RefreshFunction | "by its parts" | "never ages";

export interface RefreshableRegion extends Omit<Region, "show"> {
  readonly refresh?: PageRefreshMode | undefined;
  readonly isAutoRefreshed?: boolean | undefined;
  /**
   * `isAutoRefreshed` also refreshes the page at regular intervals, for pages that staff leave open or on which a
   * patient waits for a result.
   */
  show(view: View, refresh: PageRefreshMode, isAutoRefreshed?: boolean): unknown;
}
