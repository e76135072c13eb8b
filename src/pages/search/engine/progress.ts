import type { Kiv } from "../../../core/kiv.ts";

/** What the widgets of one search page report about themselves as a whole. */
export interface SearchProgress {
  startLoading(): void;
  stopLoading(): void;
  /** Keeps the search from starting while a kind of criterion lacks what it needs. */
  block(entitiesType: string, isBlocked: boolean): void;
  isBlocked(): boolean;
}

/** Most lists arrive sooner, and would only make the page flicker. */
const PATIENCE = 300;

export function searchProgress(KIV: Kiv): SearchProgress {
  const blocked = new Map<string, boolean>();
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let isShown = false;
  const show = (isWaiting: boolean) => {
    isShown = isWaiting;
    KIV.searchAppLayout?.showWaiting(isWaiting);
  };

  const isAsked = (type: string) => type === "activities" || KIV.isSearchEntitiesVisible(type);

  return {
    startLoading() {
      // A choice that was made by itself asks for the next lists.
      if (isShown) show(true);
      else waiting ??= setTimeout(show, PATIENCE, true);
    },
    stopLoading() {
      clearTimeout(waiting);
      waiting = undefined;
      if (isShown) show(false);
    },
    block: (entitiesType, isBlocked) => void blocked.set(entitiesType, isBlocked),
    // What the chosen service has hidden cannot be answered, and is not asked for.
    isBlocked: () => [...blocked].some(([type, isBlocked]) => isBlocked && isAsked(type)),
  };
}
