import type { Kiv } from "../kiv.ts";

/**
 * Saves the device's language. Call this before the app changes to a user's own language, or to that of a kiosk
 * visitor.
 */
export function saveLanguageToRestore(KIV: Kiv): void {
  const { localStorage } = KIV;
  if (!(KIV.isKioskKiv() || KIV.isLoggedIn())) return;
  const lang = localStorage.get("languageBeforeChange")?.lang ?? String(KIV.config.get("lang"));
  localStorage.set("languageBeforeChange", { lang, changedFor: localStorage.ownerKey });
}

/**
 * Returns the device's language if the app must switch back to it, because the app still has the language of a previous
 * user. Otherwise returns undefined.
 */
export function takeLanguageToRestore(KIV: Kiv): string | undefined {
  const { config, localStorage } = KIV;
  const previous = localStorage.get("languageBeforeChange");
  if (!previous || previous.changedFor === localStorage.ownerKey) return undefined;
  // Keeps the current language if it is also the language of the new user.
  if (KIV.getLoggedUserDataField("language") === config.get("lang")) {
    saveLanguageToRestore(KIV);
    return undefined;
  }
  localStorage.unset("languageBeforeChange");
  return previous.lang === config.get("lang") ? undefined : previous.lang;
}
