/** Marks where the focus only waits for the person to go on. */
const RESTING = "data-focus-rests";

/** True while nobody uses anything, so that a part of the page may take the focus. */
export function isFocusFree(): boolean {
  const { activeElement: focused } = document;
  return !focused || focused === document.body || focused.hasAttribute(RESTING);
}

/** Puts the focus where the person goes on reading. */
export function restFocus(element: HTMLElement): void {
  // A frame must not take the focus from the page around it.
  if (!document.hasFocus()) return;
  element.setAttribute(RESTING, "");
  if (!element.hasAttribute("tabindex")) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}
