import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { copyText } from "../../../utilities/copy-text.ts";

/** The address of this clinic's app and of the search; what else the page's address holds may be a session. */
function searchLink(KIV: Kiv): string {
  const { origin, pathname } = window.location;
  const clinic = new URLSearchParams({ dbName: KIV.getDbName() });
  return `${origin}${pathname}?${clinic}#${KIV.getCurrentRoute() ?? ""}`;
}

export async function copySearchLink(KIV: Kiv): Promise<void> {
  const isCopied = await copyText(searchLink(KIV), t("Kiv Copy Link"));
  if (isCopied) KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Link Copied") });
}
