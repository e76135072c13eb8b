import { extendPhrases, loadPhrases } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";

export interface DeviceLanguage {
  deviceLang: string | null;
  defaultLang: string;
}

function parseLanguage(browserLanguage: string): string {
  if (browserLanguage.includes("pt")) return browserLanguage.includes("br") ? "pt_BR" : "pt_PT";
  return browserLanguage.split("-")[0] ?? browserLanguage;
}

export function getDeviceLanguage(_KIV?: Kiv): DeviceLanguage {
  const browserLanguage = navigator.language || (navigator as { userLanguage?: string }).userLanguage;
  return { deviceLang: browserLanguage ? parseLanguage(browserLanguage.toLowerCase()) : null, defaultLang: "en" };
}

/**
 * Loads the translations of a phone app that starts offline, from its own files. Errors are ignored, because only a
 * dialog needs them.
 */
export async function loadRecoveryDeviceLang(KIV: Kiv): Promise<void> {
  const { deviceLang, defaultLang } = getDeviceLanguage(KIV);
  const translations = await loadPhrases({ lang: deviceLang ?? undefined, defaultLang }).catch(() => null);
  extendPhrases(translations);
}
