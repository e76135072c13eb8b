import { isPicture } from "../document.ts";

const whenIdle = (load: () => void) =>
  window.requestIdleCallback ? window.requestIdleCallback(load) : setTimeout(load);

/**
 * For the pages from which a document of this type is opened: its viewer comes while they are read. `loadPage` loads the
 * code of the viewer's own page.
 */
export function loadViewerAhead(type: string | undefined, loadPage?: () => Promise<unknown>): void {
  whenIdle(() => {
    const parts = [loadPage?.(), isPicture(type) ? undefined : import("./open-pdf.ts").then((code) => code.prepare())];
    // What does not come now is asked for again when the document is opened.
    Promise.all(parts).catch(() => {});
  });
}
