import type { Kiv } from "../core/kiv.ts";
import { openUrlInThisWindow } from "../core/navigation/leave-page.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";

/**
 * Opens a new window for a URL that still has to be fetched. Browsers only allow new windows during a click, so an
 * empty window opens at once and shows the URL when `getUrl` resolves. If there is no URL, the window closes again.
 * Returns whether there was a URL.
 */
export async function openUrlWhenReady(
  KIV: Kiv,
  getUrl: () => Promise<string | undefined>,
  openOnPhone: (url: string) => void = KIV.bridge.openInSystem,
): Promise<boolean> {
  const newWindow = isMobileApp() ? undefined : window.open("", "_blank");
  if (newWindow) {
    // Prevents the other site from controlling the app's window.
    newWindow.opener = null;
    newWindow.document.body.textContent = t("Loading");
  }
  const url = await getUrl().catch((failure) => {
    newWindow?.close();
    throw failure;
  });
  if (!url) newWindow?.close();
  else if (newWindow) newWindow.location.replace(url);
  else if (isMobileApp()) openOnPhone(url);
  // Opens the URL in place of the app if the browser has blocked the new window. The back button returns to the app.
  else openUrlInThisWindow(url);
  return Boolean(url);
}
