import type { Kiv } from "../kiv.ts";

/** To be called before a person's own language comes into force; at a kiosk also a visitor's. */
export function keepOwnLanguage(KIV: Kiv): void {
  const { localStorage } = KIV;
  if (localStorage.has("ownLanguage") || !(KIV.isKioskKiv() || KIV.isLoggedIn())) return;
  localStorage.set("ownLanguage", { lang: String(KIV.config.get("lang")), changedFor: localStorage.whose });
}

/** The device's own language, when it has to change from that of the person before. */
export function takeOwnLanguage({ config, localStorage }: Kiv): string | undefined {
  const own = localStorage.get("ownLanguage");
  if (!own || own.changedFor === localStorage.whose) return undefined;
  localStorage.unset("ownLanguage");
  return own.lang === config.get("lang") ? undefined : own.lang;
}
