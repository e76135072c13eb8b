import { extendPhrases, loadPhrases } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";

export interface DeviceLanguage {
  deviceLang: string | null;
  defaultLang: string;
}

function languageOf(setting: string): string {
  if (setting.includes("pt")) return setting.includes("br") ? "pt_BR" : "pt_PT";
  return setting.split("-")[0] ?? setting;
}

export function getDeviceLanguage(_KIV?: Kiv): DeviceLanguage {
  const setting = navigator.language || (navigator as { userLanguage?: string }).userLanguage;
  return { deviceLang: setting ? languageOf(setting.toLowerCase()) : null, defaultLang: "en" };
}

/** The phrases of a phone app that starts offline, from its own files. They are wanted for a dialog, so nothing fails. */
export async function loadRecoveryDeviceLang(KIV: Kiv): Promise<void> {
  const { deviceLang, defaultLang } = getDeviceLanguage(KIV);
  const phrases = await loadPhrases({ lang: deviceLang ?? undefined, defaultLang }).catch(() => null);
  extendPhrases(phrases);
}
