/** What was pressed or got the focus last. Safari gives no focus to a button that is clicked. */
export const lastUsed: { part?: Element } = {};

/** True while nobody uses anything, so that a part of the page may take the focus. */
export const isFocusFree = (): boolean => document.activeElement?.matches("body, [data-focus-rests]") ?? true;

/** Puts the focus where the person goes on reading. */
export function restFocus(element: HTMLElement): void {
  // A frame must not take the focus from the page around it.
  if (!document.hasFocus()) return;
  element.dataset.focusRests = "";
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}
