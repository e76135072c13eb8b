import type { Kiv } from "../kiv.ts";

/** To be called before a person's own language comes into force; at a kiosk also a visitor's. */
export function keepOwnLanguage(KIV: Kiv): void {
  const { localStorage } = KIV;
  if (!(KIV.isKioskKiv() || KIV.isLoggedIn())) return;
  const lang = localStorage.get("ownLanguage")?.lang ?? String(KIV.config.get("lang"));
  localStorage.set("ownLanguage", { lang, changedFor: localStorage.whose });
}

/** The device's own language, when it has to change from that of the person before. */
export function takeOwnLanguage(KIV: Kiv): string | undefined {
  const { config, localStorage } = KIV;
  const own = localStorage.get("ownLanguage");
  if (!own || own.changedFor === localStorage.whose) return undefined;
  // It may be that of the next one, too.
  if (KIV.getLoggedUserDataField("language") === config.get("lang")) {
    keepOwnLanguage(KIV);
    return undefined;
  }
  localStorage.unset("ownLanguage");
  return own.lang === config.get("lang") ? undefined : own.lang;
}
