/** Milliseconds within which a second tap still belongs to the first. */
export const SECOND_TAP = 500;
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

type Place = Record<"left" | "top" | "width" | "height", number>;

/** Where a second tap would come down, as far as the window reaches. */
export function secondTapPlace(): Place | undefined {
  if (!lastTap) return undefined;
  const [left, top] = [Math.max(0, lastTap.x - REACH), Math.max(0, lastTap.y - REACH)];
  const width = Math.min(lastTap.x + REACH, window.innerWidth) - left;
  return { left, top, width, height: Math.min(lastTap.y + REACH, window.innerHeight) - top };
}

/** Puts a shield to its place in the window, from wherever its own position is counted. */
export function putAt({ left, top }: Place, shield: HTMLElement | null): void {
  if (!shield) return;
  shield.style.left = `${left}px`;
  shield.style.top = `${top}px`;
  const seen = shield.getBoundingClientRect();
  shield.style.left = `${2 * left - seen.left}px`;
  shield.style.top = `${2 * top - seen.top}px`;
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
export function shieldFromSecondTap(opened: HTMLElement, isPage = false): void {
  const place = secondTapPlace();
  if (!place) return;
  const shield = document.createElement("div");
  const box = Object.entries(place).map(([side, pixels]) => `${side}: ${pixels}px`);
  // Part of a page, so that it can be swiped there. A dialog is shielded beside itself, too.
  const position = isPage ? "absolute" : "fixed";
  // A browser marks a word on a double click, which next to an empty place is the whole page. A phone's browser may also
  // take the shield for its scroll anchor: a list that is drawn again meanwhile would jump.
  const looks = "z-index: 1000; user-select: none; -webkit-user-select: none; overflow-anchor: none";
  shield.style.cssText = `position: ${position}; ${looks}; ${box.join("; ")}`;
  opened.append(shield);
  if (isPage) putAt(place, shield);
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
