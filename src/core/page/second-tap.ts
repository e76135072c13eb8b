/** Milliseconds within which a second tap still belongs to the first. */
export const SECOND_TAP = 400;
/** Pixels around the first tap within which the finger comes down again. */
const REACH = 40;

let lastTap: { x: number; y: number; at: number } | undefined;

window.addEventListener(
  "pointerdown",
  ({ clientX: x, clientY: y }) => {
    lastTap = { x, y, at: performance.now() };
  },
  { capture: true, passive: true },
);

/** Where a second tap would come down, while one may still follow. */
export function secondTapPlace(): Record<"left" | "top" | "width" | "height", number> | undefined {
  if (!lastTap || performance.now() - lastTap.at > SECOND_TAP) return undefined;
  return { left: lastTap.x - REACH, top: lastTap.y - REACH, width: 2 * REACH, height: 2 * REACH };
}

/** Whoever taps twice to open a dialog means neither to close it nor to press what has come up under the finger. */
export function shieldFromSecondTap(dialog: HTMLElement): void {
  const place = secondTapPlace();
  if (!place) return;
  const shield = document.createElement("div");
  const box = Object.entries(place).map(([side, pixels]) => `${side}: ${pixels}px`);
  shield.style.cssText = `position: fixed; z-index: 1000; ${box.join("; ")}`;
  dialog.append(shield);
  setTimeout(() => shield.remove(), SECOND_TAP);
}
