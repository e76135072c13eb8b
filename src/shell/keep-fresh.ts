import type { Kiv } from "../core/kiv.ts";
import type { Reading } from "../core/page/readings.ts";
import type { View } from "../screen/index.ts";

/** Whoever goes through a page with the keyboard goes on at the same button once it is drawn anew. */
function giveFocusBack(KIV: Kiv, used: Element | null): void {
  if (!used || used.isConnected) return;
  const isSame = (part: Element) => part.cloneNode().isEqualNode(used.cloneNode());
  const parts = KIV.mainRegion.currentView?.el.querySelectorAll<HTMLElement>(used.localName) ?? [];
  [...parts].find(isSame)?.focus({ preventScroll: true });
}

/**
 * How a classic page is read anew. `read` resolves with what the page then shows, and with nothing when it cannot be had;
 * `show` runs only where something has changed.
 */
export function keepFresh<Content>(
  KIV: Kiv,
  view: View,
  known: Content,
  read: () => Promise<Content | undefined>,
  show: (content: Content) => void,
  /** Whether something else is missing on the page than what is read. */
  isBehind = () => false,
): Reading {
  let shown = JSON.stringify(known);
  // An open question is about what stands there.
  const isAsking = () => KIV.dialogRegion.currentView !== undefined;
  return async (isLatest) => {
    const content = isAsking() ? undefined : await read();
    if (view.isDestroyed || !isLatest()) return true;
    if (content === undefined || isAsking()) return false;
    if (JSON.stringify(content) === shown && !isBehind()) return true;
    shown = JSON.stringify(content);
    const used = document.activeElement;
    show(content);
    giveFocusBack(KIV, used);
    return true;
  };
}
