import { SECOND_TAP } from "./second-tap.ts";

/** What one tap opens or ticks, and the next one closes or clears. */
const SWITCHES = "[aria-expanded], [role=checkbox], [role=switch], [type=checkbox], summary, label";
const ENTRY = "[role=option]";
/** Pixels between two taps on the same thing. The next row of a list lies further away. */
const TREMBLE = 20;

/** A trembling finger taps twice and means once: what it has opened stays open, what it has ticked stays ticked. */
export function keepFirstTap(): void {
  let last = { x: 0, y: 0, at: 0, isOnSwitch: false, isOnEntry: false };
  let isSecond = false;
  let isAfterChoice = false;
  const begin = ({ clientX: x, clientY: y, timeStamp: at, target }: MouseEvent) => {
    const isOn = (kind: string) => target instanceof Element && target.closest(kind) !== null;
    const isOnEntry = isOn(ENTRY);
    const isSoon = at - last.at < SECOND_TAP && Math.hypot(x - last.x, y - last.y) < TREMBLE;
    // Whoever knows a list may choose at once what has opened under the finger.
    isSecond = isSoon && last.isOnSwitch && !isOnEntry;
    isAfterChoice = isSoon && last.isOnEntry;
    last = { x, y, at, isOnSwitch: isSecond || (isOn(SWITCHES) && !isOnEntry), isOnEntry };
  };
  const hear = (event: MouseEvent) => {
    if (event.type === "pointerdown") begin(event);
    const isClick = event.type === "click";
    // The click of a key counts no taps. A list that has closed leaves another question, or a button, under the finger.
    const isMeant = isClick && event.detail === 0;
    if (isMeant || !(isSecond || (isClick && isAfterChoice && event.detail > 1))) return;
    event.stopImmediatePropagation();
    if (isClick) event.preventDefault();
  };
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"] as const) {
    window.addEventListener(kind, hear, true);
  }
}
