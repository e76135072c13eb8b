import { t } from "../phrases/translator.ts";

/** Answers whether the browser has taken it. */
export async function copyLink(link: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(link);
    return true;
  } catch {
    // Frames of other pages may not write there.
    window.prompt(t("Dossier Document Copy Link"), link);
    return false;
  }
}
