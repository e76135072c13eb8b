import { t } from "../../phrases/translator.ts";
import { pause } from "../../utilities/pending.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { NO_ANSWER } from "../requests/requests.ts";

/** Milliseconds that somebody watches a spinner without a word. */
const PATIENCE = 10_000;

/** The platform's first answer. Whoever has to wait long is told why, and need not do anything: the app goes on trying. */
export async function untilHeard(KIV: Kiv, ask: () => Promise<ResponseEnvelope>): Promise<ResponseEnvelope> {
  let isTold = false;
  const timer = setTimeout(() => {
    isTold = true;
    KIV.execute("KIV:alert", { type: "info", msg: t("Start Slow") });
  }, PATIENCE);
  try {
    let answer = await ask();
    clearTimeout(timer);
    while (isTold && answer.exception === NO_ANSWER) {
      await pause(PATIENCE);
      answer = await ask();
    }
    return answer;
  } finally {
    // A phone without a network fails at once, and says so by itself.
    clearTimeout(timer);
    if (isTold) KIV.execute("KIV:clearAlert");
  }
}

/** A start that cannot go on must say so in place of its spinner, and offer to try again. */
export function showFailedStart(KIV: Kiv, msg = t("Something Went Wrong"), showReloadPage = true): void {
  KIV.mainRegion.reset();
  KIV.TM.unblockLoading();
  KIV.execute("KIV:alert:danger", { msg, ...(showReloadPage && { showReloadPage }) });
  // The launcher would go on covering the message with its own spinner.
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
}
