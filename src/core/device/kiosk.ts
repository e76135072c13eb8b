import type { Kiv } from "../kiv.ts";
import { readItem, removeItem, writeItem } from "../session/web-storage.ts";

/** Until somebody chooses another language, the kiosk's own is the one in force. */
const LANGUAGE = "KIV-kiosk-language";

/** To be called before another language comes into force. */
export function keepKioskLanguage(KIV: Kiv): void {
  const isFirstChoice = KIV.isKioskKiv() && !readItem("sessionStorage", LANGUAGE);
  if (isFirstChoice) writeItem("sessionStorage", LANGUAGE, String(KIV.config.get("lang")));
}

/** The language for the next person, when it has to change for them. */
export function takeKioskLanguage(KIV: Kiv): string | undefined {
  const language = readItem("sessionStorage", LANGUAGE);
  removeItem("sessionStorage", LANGUAGE);
  return language && language !== KIV.config.get("lang") ? language : undefined;
}
