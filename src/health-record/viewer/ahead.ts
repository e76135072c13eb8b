import { loadWhenIdle } from "../../kit/late-part.ts";
import { isPicture } from "../document.ts";

/**
 * For the pages from which a document of this type is opened: its viewer comes while they are read. `loadPage` loads the
 * code of the viewer's own page.
 */
export function loadViewerAhead(type: string | undefined, loadPage?: () => Promise<unknown>): void {
  loadWhenIdle(() =>
    Promise.all([loadPage?.(), isPicture(type) ? undefined : import("./open-pdf.ts").then((code) => code.prepare())]),
  );
}
