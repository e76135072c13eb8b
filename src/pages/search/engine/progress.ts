import type { Kiv } from "../../../core/kiv.ts";

/** What the widgets of one search page report about themselves as a whole. */
export interface SearchProgress {
  startLoading(): void;
  stopLoading(): void;
  /** Keeps the search from starting while a kind of criterion lacks what it needs. */
  block(entitiesType: string, isBlocked: boolean): void;
  isBlocked(): boolean;
}

/** Most lists arrive sooner; hiding the page for them would only make it flicker. */
const MASK_DELAY = 300;

export function searchProgress(KIV: Kiv): SearchProgress {
  const blocked = new Map<string, boolean>();
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let focused: Element | null = null;
  let hasMask = false;

  const isAsked = (type: string) => type === "activities" || KIV.isSearchEntitiesVisible(type);

  return {
    startLoading() {
      if (waiting !== undefined || hasMask) return;
      waiting = setTimeout(() => {
        waiting = undefined;
        hasMask = true;
        focused = document.activeElement;
        KIV.TM.blockLoading();
      }, MASK_DELAY);
    },
    stopLoading() {
      clearTimeout(waiting);
      waiting = undefined;
      if (!hasMask) return;
      hasMask = false;
      KIV.TM.unblockLoading();
      // A hidden element loses the focus, and with it a keyboard user the place in the form.
      if (document.activeElement === document.body && focused instanceof HTMLElement) focused.focus();
    },
    block: (entitiesType, isBlocked) => void blocked.set(entitiesType, isBlocked),
    // What the chosen service has hidden cannot be answered, and is not asked for.
    isBlocked: () => [...blocked].some(([type, isBlocked]) => isBlocked && isAsked(type)),
  };
}
