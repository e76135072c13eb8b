import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";

/** The address of this clinic's app and of the search; what else the page's address holds may be a session. */
function searchLink(KIV: Kiv): string {
  const { origin, pathname } = window.location;
  const clinic = new URLSearchParams({ dbName: KIV.getDbName() });
  return `${origin}${pathname}?${clinic}#${KIV.getCurrentRoute() ?? ""}`;
}

export async function copySearchLink(KIV: Kiv): Promise<void> {
  const link = searchLink(KIV);
  try {
    await navigator.clipboard.writeText(link);
    KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Link Copied") });
  } catch {
    // Frames of other pages may not write there.
    window.prompt(t("Kiv Copy Link"), link);
  }
}
