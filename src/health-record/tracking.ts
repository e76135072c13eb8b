import type { Kiv } from "../core/kiv.ts";
import { pageGlobals } from "../core/start/globals.ts";
import { isMobileApp } from "../utilities/browser.ts";

/** What patients do with documents, for clinics that count it in their phone app. Never which document. */
export function trackDocument(KIV: Kiv, action: "Download" | "Open" | "Save to Dropbox" | "Share"): void {
  if (!isMobileApp(true) || !pageGlobals().customerConfig?.googleAnalytics) return;
  KIV.bridge.analytics?.trackEvent("Dossier", action);
}
