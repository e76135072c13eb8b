import { useLayoutEffect } from "react";
import type { Kiv } from "../core/kiv.ts";

interface ListPlace {
  /** Pixels. */
  y: number;
  typed: string;
}

/**
 * Notes where a list stands as one of its entries is opened. The note belongs to this step of the browser's history, so
 * that every way back finds it and a new visit does not.
 */
export function keepListPlace(KIV: Kiv, typed = ""): void {
  const listPlace: ListPlace = { y: KIV.TM.getScrollPosition(), typed };
  window.history.replaceState({ ...window.history.state, listPlace }, "");
}

export const keptListPlace = (): ListPlace => window.history.state?.listPlace ?? { y: 0, typed: "" };

/** Goes on where the page's list stood. The list has drawn that much by then. */
export function useKeptPlace(KIV: Kiv): void {
  useLayoutEffect(() => {
    const { y } = keptListPlace();
    if (y > 0) KIV.TM.setScrollPosition(y);
  }, [KIV]);
}
