import { debounce } from "underscore";
import type { Kiv } from "../kiv.ts";

const PAUSE = 100;

/** A list that opens over the page's end or closes again, told by the classic search's widgets. */
interface ListChange {
  action: "opened" | "closed";
  height: number;
}

/** Keeps an embedding page informed of how tall the app is. */
export function watchFrameHeight(KIV: Kiv): void {
  const tell = debounce(() => KIV.TM.resizeFrameForSearch(), PAUSE);
  new MutationObserver(tell).observe(document.body, { childList: true, subtree: true });
  let { innerWidth: width, innerHeight: height } = window;
  let hidden = 0;
  // A phone that is turned, or a picture that comes late, changes no element.
  new ResizeObserver(() => {
    const before = hidden;
    hidden = Math.max(0, document.body.offsetHeight - window.innerHeight);
    // What takes its height from the frame would grow with it for ever. Whatever else has arrived in the very moment in
    // which the frame grew is cut off by a further piece.
    const followsFrame =
      window.innerHeight !== height && window.innerWidth === width && (hidden === 0 || hidden === before);
    ({ innerWidth: width, innerHeight: height } = window);
    if (!followsFrame) tell();
  }).observe(document.body);

  const tellList = debounce(({ action, height }: ListChange) => {
    // In the place of a list that has just closed, of which nobody may have heard.
    if (action === "opened") KIV.TM.oldResizeThisFrame(height, true, true);
    // The list hangs over the page and never was part of its height, so nothing is to be taken off again.
    else KIV.TM.oldResizeThisFrame(0, false, true);
  }, PAUSE);
  document.body.addEventListener("hotdog-change", (event) => tellList((event as CustomEvent<ListChange>).detail));
}
