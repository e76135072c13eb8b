/** Milliseconds within which a second tap still belongs to the first. */
const SECOND_TAP = 500;
/** Pixels around the first tap within which the finger comes down again. */
const REACH = 40;

let lastTap: { x: number; y: number } | undefined;

window.addEventListener(
  "pointerdown",
  ({ clientX: x, clientY: y }) => {
    lastTap = { x, y };
  },
  { capture: true, passive: true },
);

/** Where a second tap would come down. */
export function secondTapPlace(): Record<"left" | "top" | "width" | "height", number> | undefined {
  return lastTap && { left: lastTap.x - REACH, top: lastTap.y - REACH, width: 2 * REACH, height: 2 * REACH };
}

/**
 * Runs once a tap on what has just come up is meant for it. The time counts from when it is drawn, for which a slow phone
 * may need longer than two taps take. Answers how to call it off.
 */
export function afterSecondTap(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(run, SECOND_TAP);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** Whoever taps twice to open a dialog or a page means neither to close it nor to press what has come up under the finger. */
export function shieldFromSecondTap(opened: HTMLElement): void {
  const place = secondTapPlace();
  if (!place) return;
  const shield = document.createElement("div");
  const box = Object.entries(place).map(([side, pixels]) => `${side}: ${pixels}px`);
  // A browser marks a word on a double click, which next to an empty place is the whole page.
  shield.style.cssText = `position: fixed; z-index: 1000; user-select: none; -webkit-user-select: none; ${box.join("; ")}`;
  opened.append(shield);
  afterSecondTap(() => shield.remove());
}

/** When the page moves up by itself, a tap that was already on its way would meet something else. Swiping goes on. */
export function shieldFromMove(run: () => void): void {
  const page = document.getElementById("main-region");
  const top = () => page?.getBoundingClientRect().top;
  const before = top();
  run();
  if (!page || top() === before) return;
  page.style.pointerEvents = "none";
  afterSecondTap(() => page.style.removeProperty("pointer-events"));
}
