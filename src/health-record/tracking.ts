import type { Kiv } from "../core/kiv.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { isMobileApp } from "../utilities/browser.ts";

/**
 * Sends an analytics event, if the clinic uses analytics in its phone app. The event does not say which document it
 * was.
 */
export function trackDocumentAction(KIV: Kiv, action: "Download" | "Open" | "Save to Dropbox" | "Share"): void {
  if (!isMobileApp(true) || !getPageGlobals().customerConfig?.googleAnalytics) return;
  KIV.bridge.analytics?.trackEvent("Dossier", action);
}
