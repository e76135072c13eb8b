import { loadWhenIdle } from "../../kit/lazy-component.ts";
import { isImageType } from "../document.ts";

/**
 * Loads the viewer's code in the background. Call this on pages from which a document of this type can be opened.
 * `loadPage` loads the code of the viewer's own page.
 */
export function preloadViewer(type: string | undefined, loadPage?: () => Promise<unknown>): void {
  loadWhenIdle(() =>
    Promise.all([
      loadPage?.(),
      isImageType(type) ? undefined : import("./open-pdf.ts").then((code) => code.prepareWorker()),
    ]),
  );
}
