import type { Kiv } from "../core/kiv.ts";
import type { View } from "../screen/index.ts";

/**
 * For a classic page whose content ages: whoever looks at it again after a while sees what is true now. `read` resolves
 * with what the page then shows, and with nothing when it cannot be had; `show` runs only where something has changed.
 */
export function keepFresh<Content>(
  KIV: Kiv,
  view: View,
  known: Content,
  read: () => Promise<Content | undefined>,
  show: (content: Content) => void,
): void {
  let shown = JSON.stringify(known);
  const look = async () => {
    const content = await read().catch(() => undefined);
    // An open question is about what stands there.
    const isLeft = view.isDestroyed || KIV.dialogRegion.currentView;
    if (content === undefined || isLeft || JSON.stringify(content) === shown) return;
    shown = JSON.stringify(content);
    show(content);
  };
  view.listenTo(KIV, "data:aged", look);
}
