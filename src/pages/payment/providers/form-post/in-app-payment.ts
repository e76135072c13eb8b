import type { InAppWindow } from "../../../../bridge/bridge.ts";

/**
 * Opens the next page when the payment window of the phone app is closed: by the patient, or because it opens a URL
 * that contains `closingUrl`.
 */
export function openPageWhenClosed(inAppWindow: InAppWindow, closingUrl: string, openNextPage: () => void): void {
  let isClosed = false;
  const closeAndContinue = () => {
    if (isClosed) return;
    isClosed = true;
    inAppWindow.close();
    openNextPage();
  };
  inAppWindow.addEventListener("exit", closeAndContinue);
  inAppWindow.addEventListener("loadstart", ({ url }) => {
    if (url?.includes(closingUrl)) closeAndContinue();
  });
}
