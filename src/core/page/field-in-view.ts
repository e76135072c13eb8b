/** Pixels. A browser's own bars come and go while one scrolls, and are lower. */
const LEAST_KEYBOARD = 120;
/** Pixels from a field's edge to where it is met for certain. */
const INSIDE = 4;

/** What somebody is writing stays before their eyes when the phone is turned or its keyboard takes half of the window. */
function revealField(): void {
  const field = document.activeElement;
  if (!field?.matches("input:not([type=checkbox], [type=radio]), textarea")) return;
  const { left, top, bottom, width } = field.getBoundingClientRect();
  // Nothing is met beyond the window's edge, and a bar where it lies over the field.
  const isSeenAt = (y: number) => document.elementFromPoint(left + width / 2, y) === field;
  if (!isSeenAt(top + INSIDE) || !isSeenAt(bottom - INSIDE)) field.scrollIntoView({ block: "center" });
}

export function keepFieldInView(): void {
  let { innerWidth, innerHeight } = window;
  window.addEventListener("resize", () => {
    const isKeyboardUp = innerHeight - window.innerHeight > LEAST_KEYBOARD;
    // Once the page has been drawn in its new shape.
    if (isKeyboardUp || innerWidth !== window.innerWidth) {
      requestAnimationFrame(() => requestAnimationFrame(revealField));
    }
    ({ innerWidth, innerHeight } = window);
  });
}
