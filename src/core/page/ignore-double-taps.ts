import { DOUBLE_TAP_MS } from "./double-tap-blocker.ts";

/** Elements that a second tap would close or clear again. */
const TOGGLE_SELECTOR = "[aria-expanded], [role=checkbox], [role=switch], [type=checkbox], summary, label";
const LIST_OPTION_SELECTOR = "[role=option]";
/** Longest distance between the two taps of a double tap. The next row of a list is further away. */
const MAX_DISTANCE_PX = 20;

/**
 * Ignores the second of two quick taps on a toggle. Otherwise a trembling finger would open a list and close it at
 * once.
 */
export function ignoreDoubleTapsOnToggles(): void {
  let lastTap = { x: 0, y: 0, timestampMs: 0, isOnToggle: false, isOnListOption: false };
  let isDoubleTap = false;
  let isAfterListChoice = false;
  const classifyTap = ({ clientX: x, clientY: y, timeStamp: timestampMs, target }: MouseEvent) => {
    const isInside = (selector: string) => target instanceof Element && target.closest(selector) !== null;
    const isOnListOption = isInside(LIST_OPTION_SELECTOR);
    const isCloseToLastTap =
      timestampMs - lastTap.timestampMs < DOUBLE_TAP_MS && Math.hypot(x - lastTap.x, y - lastTap.y) < MAX_DISTANCE_PX;
    // Does not ignore a quick tap on a list option, because users choose an option as soon as the list has opened under
    // the finger.
    isDoubleTap = isCloseToLastTap && lastTap.isOnToggle && !isOnListOption;
    isAfterListChoice = isCloseToLastTap && lastTap.isOnListOption;
    lastTap = {
      x,
      y,
      timestampMs,
      isOnToggle: isDoubleTap || (isInside(TOGGLE_SELECTOR) && !isOnListOption),
      isOnListOption,
    };
  };
  const cancelSecondTap = (event: MouseEvent) => {
    if (event.type === "pointerdown") classifyTap(event);
    const isClick = event.type === "click";
    // Never cancels clicks by the keyboard, which have `detail` 0. Cancels a second tap after a choice from a list,
    // because the list has closed and the tap would hit the field or button below it.
    const isKeyboardClick = isClick && event.detail === 0;
    if (isKeyboardClick || !(isDoubleTap || (isClick && isAfterListChoice && event.detail > 1))) return;
    event.stopImmediatePropagation();
    if (isClick) event.preventDefault();
  };
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"] as const) {
    window.addEventListener(kind, cancelSecondTap, true);
  }
}
