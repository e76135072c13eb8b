import type { Kiv } from "../../core/kiv.ts";
import { getOpeningOrCurrentRoute } from "../../core/navigation/page-route.ts";

/** Returns the clinic's languages. `label` contains HTML from the clinic's settings. */
export const getLanguageChoices = (KIV: Kiv, languages: Record<string, string> = KIV.config.get("langs") ?? {}) =>
  Object.entries(languages).map(([code, label]) => ({ code, label, current: code === KIV.config.get("lang") }));

/** Restarts the app in another language on the same page. The back button then leads to the previous page. */
export function switchLanguage(KIV: Kiv, code: string): void {
  const { page, route } = getOpeningOrCurrentRoute(KIV);
  KIV.changePage(page, route, { language: code, replace: true });
}

export const canChooseLanguage = (KIV: Kiv): boolean => !KIV.config.isSettingOn("disableKivLanguageChoice", true);

export const showLazyLanguageDialog = (KIV: Kiv): Promise<void> =>
  KIV.retryLoad(() => import("./language-dialog.ts")).then(
    ({ showLanguageDialog }) => showLanguageDialog(KIV),
    KIV.log,
  );
