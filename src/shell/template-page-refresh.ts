import type { Kiv } from "../core/kiv.ts";
import type { RefreshFunction } from "../core/page/page-refresh.ts";
import type { View } from "../framework/index.ts";

/** Focuses the same button or link after the page has been rendered again, so that keyboard users can continue. */
function restoreFocus(KIV: Kiv, previousElement: Element | null): void {
  if (!previousElement || previousElement.isConnected) return;
  const isSameElement = (part: Element) => part.cloneNode().isEqualNode(previousElement.cloneNode());
  const parts = KIV.mainRegion.currentView?.el.querySelectorAll<HTMLElement>(previousElement.localName) ?? [];
  [...parts].find(isSameElement)?.focus({ preventScroll: true });
}

/**
 * Creates the function that refreshes a template page. `fetchContent` resolves with the page's data, or undefined after
 * an error. `showContent` runs only if the data has changed or `isOutdated` returns true.
 */
export function createTemplatePageRefresh<Content>(
  KIV: Kiv,
  view: View,
  initialContent: Content,
  fetchContent: () => Promise<Content | undefined>,
  showContent: (content: Content) => void,
  /** Returns whether the page has to be rendered again even if its data is the same. */
  isOutdated = () => false,
): RefreshFunction {
  let shownJson = JSON.stringify(initialContent);
  // Does not refresh while a dialog is open, because its question may concern the current data.
  const isDialogOpen = () => KIV.dialogRegion.currentView !== undefined;
  return async (isLatest) => {
    const content = isDialogOpen() ? undefined : await fetchContent();
    if (view.isDestroyed || !isLatest()) return true;
    if (content === undefined || isDialogOpen()) return false;
    if (JSON.stringify(content) === shownJson && !isOutdated()) return true;
    shownJson = JSON.stringify(content);
    const focusedElement = document.activeElement;
    showContent(content);
    restoreFocus(KIV, focusedElement);
    return true;
  };
}
