import { debounce } from "underscore";
import type { Kiv } from "../kiv.ts";

const DEBOUNCE_MS = 100;

/** A drop-down list in the classic search has opened or closed. `height` is the height of the list. */
interface DropdownChange {
  action: "opened" | "closed";
  height: number;
}

/** Reports the app's height to the parent page whenever it changes. */
export function reportFrameHeightChanges(KIV: Kiv): void {
  // Fixes the page's minimum height, because the page would otherwise grow with the frame, and the frame with the page.
  // After a reload the frame may already be higher than the screen.
  const minHeight = Math.min(window.innerHeight, window.screen.height);
  document.documentElement.style.setProperty("--window-height", `${minHeight}px`);
  const reportHeight = debounce(() => KIV.TM.resizeFrameForSearch(), DEBOUNCE_MS);
  new MutationObserver(reportHeight).observe(document.body, { childList: true, subtree: true });
  let { innerWidth: width, innerHeight: height } = window;
  let overflowHeight = 0;
  // Also observes the size, because a turned phone or a loaded image changes the height without changing an element.
  new ResizeObserver(() => {
    const previousOverflow = overflowHeight;
    overflowHeight = Math.max(0, document.body.offsetHeight - window.innerHeight);
    // Ignores a new height that only follows the frame's height, otherwise the frame would grow forever. Reports the
    // height if the page overflows by a new amount, because its content has then changed.
    const followsFrame =
      window.innerHeight !== height &&
      window.innerWidth === width &&
      (overflowHeight === 0 || overflowHeight === previousOverflow);
    ({ innerWidth: width, innerHeight: height } = window);
    if (!followsFrame) reportHeight();
  }).observe(document.body);

  const reportListHeight = debounce(({ action, height }: DropdownChange) => {
    // Unlocks the height before setting it for this list, because the closing of another list may not have been
    // reported.
    if (action === "opened") KIV.TM.oldResizeThisFrame(height, true, true);
    // Reports the height of the page without the list.
    else KIV.TM.oldResizeThisFrame(0, false, true);
  }, DEBOUNCE_MS);
  document.body.addEventListener("hotdog-change", (event) =>
    reportListHeight((event as CustomEvent<DropdownChange>).detail),
  );
}
