import { SECOND_TAP } from "./second-tap.ts";

/** What one tap opens, ticks or chooses. The next one would undo it, or meet what has lain below a list. */
const SWITCHES = "[aria-expanded], [role=checkbox], [role=switch], [role=option], [type=checkbox], summary, label";
/** Pixels between two taps on the same thing. The next row of a list lies further away. */
const TREMBLE = 20;

/** A trembling finger taps twice and means once: what it has opened stays open, what it has ticked stays ticked. */
export function keepFirstTap(): void {
  let last = { x: 0, y: 0, at: 0, isOnSwitch: false };
  let isSecond = false;
  const begin = ({ clientX: x, clientY: y, timeStamp: at, target }: MouseEvent) => {
    isSecond = last.isOnSwitch && at - last.at < SECOND_TAP && Math.hypot(x - last.x, y - last.y) < TREMBLE;
    last = { x, y, at, isOnSwitch: isSecond || (target instanceof Element && target.closest(SWITCHES) !== null) };
  };
  const hear = (event: MouseEvent) => {
    if (event.type === "pointerdown") begin(event);
    // The click of a key counts no taps.
    if (!isSecond || (event.type === "click" && event.detail === 0)) return;
    event.stopImmediatePropagation();
    if (event.type === "click") event.preventDefault();
  };
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"] as const) {
    window.addEventListener(kind, hear, true);
  }
}
