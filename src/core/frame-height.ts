import { debounce } from "underscore";
import type { Kiv } from "./kiv.ts";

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

  const tellList = debounce(({ action, height }: ListChange) => {
    KIV.TM.oldResizeThisFrame(action === "closed" ? -height : height, action === "opened", action === "closed");
  }, PAUSE);
  document.body.addEventListener("hotdog-change", (event) => tellList((event as CustomEvent<ListChange>).detail));
}
