import type { Kiv } from "../core/kiv.ts";
import type { Reading } from "../core/page/readings.ts";
import type { View } from "../screen/index.ts";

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
): Reading {
  let shown = JSON.stringify(known);
  // An open question is about what stands there.
  const isAsking = () => KIV.dialogRegion.currentView !== undefined;
  return async () => {
    const content = isAsking() ? undefined : await read();
    if (view.isDestroyed) return true;
    if (content === undefined || isAsking()) return false;
    if (JSON.stringify(content) === shown) return true;
    shown = JSON.stringify(content);
    show(content);
    return true;
  };
}
