import { t } from "../../phrases/translator.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { NO_ANSWER } from "../requests/requests.ts";

/** Milliseconds that somebody watches a spinner without a word. */
const PATIENCE = 10_000;

/** The platform's first answer. Whoever has to wait is told why, and need not do anything: the app goes on trying. */
export async function untilHeard(KIV: Kiv, ask: () => Promise<ResponseEnvelope>): Promise<ResponseEnvelope> {
  let isTold = false;
  const timer = setTimeout(() => {
    isTold = true;
    KIV.execute("KIV:alert", { type: "info", msg: t("Start Slow") });
  }, PATIENCE);
  try {
    let answer = await ask();
    clearTimeout(timer);
    let goOn = () => {};
    const tryAgain = () => {
      isTold = false;
      goOn();
    };
    while (answer.exception === NO_ANSWER) {
      // A phone without coverage fails at once.
      if (!isTold) showFailedStart(KIV, navigator.onLine ? answer.msg : t("Network Down"), { tryAgain });
      isTold = true;
      await new Promise<void>((resolve) => {
        goOn = resolve;
        setTimeout(resolve, PATIENCE);
      });
      answer = await ask();
    }
    return answer;
  } finally {
    clearTimeout(timer);
    if (isTold) KIV.execute("KIV:clearAlert");
  }
}

/** A start that cannot go on must say so in place of its spinner, and offer to try again. There is nothing else to see. */
export function showFailedStart(
  KIV: Kiv,
  msg = t("Something Went Wrong"),
  wayOn: Pick<AlertOptions, "showReloadPage" | "tryAgain"> = { showReloadPage: true },
): void {
  KIV.mainRegion.reset();
  KIV.TM.unblockLoading();
  KIV.execute("KIV:alert:danger", { msg, hideCloseAlertButton: true, ...wayOn });
  // The launcher would go on covering the message with its own spinner.
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
}
