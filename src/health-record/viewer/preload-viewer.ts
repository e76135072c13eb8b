import { loadWhenIdle } from "../../kit/lazy-component.ts";
import { isWebImageType } from "../document.ts";

/**
 * Loads the code that shows a document of this type in the background, so that the document opens quickly. `loadPage`
 * imports the page that contains the viewer.
 */
export function preloadViewer(type: string | undefined, loadPage?: () => Promise<unknown>): void {
  loadWhenIdle(() =>
    Promise.all([
      loadPage?.(),
      isWebImageType(type) ? undefined : import("./open-pdf.ts").then((code) => code.preloadPdfWorker()),
    ]),
  );
}
