import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../translations/translator.ts";
import { copyText } from "../../../utilities/copy-text.ts";

/** Returns a link to this search. Leaves out other parameters of the URL, because they may contain a session. */
function getSearchLink(KIV: Kiv): string {
  const { origin, pathname } = window.location;
  const clinic = new URLSearchParams({ dbName: KIV.getDbName() });
  return `${origin}${pathname}?${clinic}#${KIV.getCurrentRoute() ?? ""}`;
}

export async function copySearchLink(KIV: Kiv): Promise<void> {
  const isCopied = await copyText(getSearchLink(KIV), t("Kiv Copy Link"));
  if (isCopied) KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Link Copied") });
}
