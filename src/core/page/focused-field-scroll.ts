/**
 * If the window shrinks by more than this, the keyboard has opened. Browser bars, which also come and go, are lower.
 */
const MIN_KEYBOARD_HEIGHT_PX = 120;
/** Distance from the field's edge to the points that are tested. */
const EDGE_OFFSET_PX = 4;

/** Scrolls the focused text field into view after the phone was turned or its keyboard has opened. */
function scrollToFocusedField(): void {
  const field = document.activeElement;
  if (!field?.matches("input:not([type=checkbox], [type=radio]), textarea")) return;
  const { left, top, bottom, width } = field.getBoundingClientRect();
  // `elementFromPoint` returns nothing outside the window, and the header where it covers the field.
  const isVisibleAt = (y: number) => document.elementFromPoint(left + width / 2, y) === field;
  if (!isVisibleAt(top + EDGE_OFFSET_PX) || !isVisibleAt(bottom - EDGE_OFFSET_PX))
    field.scrollIntoView({ block: "center" });
}

export function keepFocusedFieldVisible(): void {
  let { innerWidth, innerHeight } = window;
  window.addEventListener("resize", () => {
    const hasKeyboardOpened = innerHeight - window.innerHeight > MIN_KEYBOARD_HEIGHT_PX;
    // Waits until the page has been drawn in its new size.
    if (hasKeyboardOpened || innerWidth !== window.innerWidth) {
      requestAnimationFrame(() => requestAnimationFrame(scrollToFocusedField));
    }
    ({ innerWidth, innerHeight } = window);
  });
}
