/** The element that was pressed or focused last. Safari does not focus a button that is clicked. */
export const lastInteraction: { element?: Element } = {};

/** True if the user has not focused an element, so that the app may move the focus. */
export const canAppMoveFocus = (): boolean => document.activeElement?.matches("body, [data-focus-rests]") ?? true;

/** Moves the focus to the element at which the user continues to read, without scrolling. */
export function moveFocusTo(element: HTMLElement): void {
  // Does nothing while another page or window has the focus, for example the page around an embedded app.
  if (!document.hasFocus()) return;
  element.dataset.focusRests = "";
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}
