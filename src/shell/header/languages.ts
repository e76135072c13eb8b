import type { Kiv } from "../../core/kiv.ts";
import { askedPlace } from "../../core/navigation/page-route.ts";

/** The languages that the clinic offers; their labels are the clinic's own markup. */
export const offeredLanguages = (KIV: Kiv, languages: Record<string, string> = KIV.config.get("langs") ?? {}) =>
  Object.entries(languages).map(([code, label]) => ({ code, label, current: code === KIV.config.get("lang") }));

/** Opens the same page in the other language, for which the app starts anew. The way back leads to the page before it. */
export function switchLanguage(KIV: Kiv, code: string): void {
  const { page, route } = askedPlace(KIV);
  KIV.changePage(page, route, { language: code, replace: true });
}

export const offersLanguages = (KIV: Kiv): boolean => !KIV.config.isSettingOn("disableKivLanguageChoice", true);

export const chooseLanguage = (KIV: Kiv): Promise<void> =>
  KIV.retryLoad(() => import("./language-dialog.ts")).then(({ askForLanguage }) => askForLanguage(KIV), KIV.log);
