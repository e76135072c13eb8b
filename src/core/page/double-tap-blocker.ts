/** Longest time between the two taps of a double tap. */
export const DOUBLE_TAP_MS = 500;
/** The longest distance between the two taps of a double tap. */
const TAP_RADIUS_PX = 40;

let lastTap: { x: number; y: number } | undefined;

window.addEventListener(
  "pointerdown",
  ({ clientX: x, clientY: y }) => {
    lastTap = { x, y };
  },
  { capture: true, passive: true },
);

type Rectangle = Record<"left" | "top" | "width" | "height", number>;

/** Returns the area of the window in which the second tap of a double tap would land. */
export function getDoubleTapArea(): Rectangle | undefined {
  if (!lastTap) return undefined;
  const [left, top] = [Math.max(0, lastTap.x - TAP_RADIUS_PX), Math.max(0, lastTap.y - TAP_RADIUS_PX)];
  const width = Math.min(lastTap.x + TAP_RADIUS_PX, window.innerWidth) - left;
  return { left, top, width, height: Math.min(lastTap.y + TAP_RADIUS_PX, window.innerHeight) - top };
}

/** Moves a blocker to its position in the window, whatever its offset parent is. */
export function positionBlocker({ left, top }: Rectangle, blocker: HTMLElement | null): void {
  if (!blocker) return;
  blocker.style.left = `${left}px`;
  blocker.style.top = `${top}px`;
  const actualPosition = blocker.getBoundingClientRect();
  blocker.style.left = `${2 * left - actualPosition.left}px`;
  blocker.style.top = `${2 * top - actualPosition.top}px`;
}

/**
 * Runs the callback when the second tap of a double tap can no longer follow. Starts the timer in the next animation
 * frame, because a slow phone may draw the new page late. Returns a function that cancels the callback.
 */
export function runAfterDoubleTap(callback: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(callback, DOUBLE_TAP_MS);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/**
 * Ignores the second tap after a dialog or a page has opened. Otherwise it would close the dialog, or press a button
 * that has appeared under the finger.
 */
export function blockDoubleTap(openedElement: HTMLElement, isPage = false): void {
  const tapArea = getDoubleTapArea();
  if (!tapArea) return;
  const blocker = document.createElement("div");
  const boxStyles = Object.entries(tapArea).map(([side, pixels]) => `${side}: ${pixels}px`);
  // On a page the blocker scrolls with the content, so that the user can still swipe. A dialog's blocker also covers
  // the backdrop.
  const position = isPage ? "absolute" : "fixed";
  // Stops a double click on an empty place from selecting the whole page. Also stops a phone's browser from using the
  // blocker as its scroll anchor, because a list that is rendered again would then jump.
  const layerStyles = "z-index: 1000; user-select: none; -webkit-user-select: none; overflow-anchor: none";
  blocker.style.cssText = `position: ${position}; ${layerStyles}; ${boxStyles.join("; ")}`;
  openedElement.append(blocker);
  if (isPage) positionBlocker(tapArea, blocker);
  runAfterDoubleTap(() => blocker.remove());
}

/**
 * Runs a change that may move the page up, and then ignores taps for a moment, because they would hit something else.
 * Scrolling still works.
 */
export function changeLayoutAndBlockTaps(changeLayout: () => void): void {
  const page = document.getElementById("main-region");
  const getTop = () => page?.getBoundingClientRect().top;
  const previousTop = getTop();
  changeLayout();
  if (!page || getTop() === previousTop) return;
  page.style.pointerEvents = "none";
  runAfterDoubleTap(() => page.style.removeProperty("pointer-events"));
}
