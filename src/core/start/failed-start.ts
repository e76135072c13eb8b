import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";

/** A start that cannot go on must say so in place of its spinner, and offer to try again. */
export function showFailedStart(KIV: Kiv, msg = t("Something Went Wrong"), showReloadPage = true): void {
  KIV.mainRegion.reset();
  KIV.TM.unblockLoading();
  KIV.execute("KIV:alert:danger", { msg, ...(showReloadPage && { showReloadPage }) });
  // The launcher would go on covering the message with its own spinner.
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
}
