import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../requests/requests.ts";

/**
 * The time until an alert explains the slow start. Also the time between two attempts if the platform does not respond.
 */
const RESPONSE_WAIT_MS = 10_000;

/**
 * Sends a request of the start until the platform responds. The user is told why the start takes so long, and can retry
 * at once.
 */
export async function retryUntilResponse(
  KIV: Kiv,
  sendRequest: () => Promise<ResponseEnvelope>,
): Promise<ResponseEnvelope> {
  let isAlertShown = false;
  const timer = setTimeout(() => {
    isAlertShown = true;
    KIV.execute("KIV:alert", { type: "info", msg: t("Start Slow") });
  }, RESPONSE_WAIT_MS);
  try {
    let response = await sendRequest();
    clearTimeout(timer);
    let endWait = () => {};
    const retry = () => {
      isAlertShown = false;
      endWait();
    };
    while (response.exception === NO_RESPONSE_EXCEPTION) {
      // Shows the alert now if the request has failed before the timer, for example on an offline phone.
      if (!isAlertShown) showStartError(KIV, navigator.onLine ? response.msg : t("Network Down"), { retry });
      isAlertShown = true;
      await new Promise<void>((resolve) => {
        endWait = resolve;
        setTimeout(resolve, RESPONSE_WAIT_MS);
      });
      response = await sendRequest();
    }
    return response;
  } finally {
    clearTimeout(timer);
    if (isAlertShown) KIV.execute("KIV:clearAlert");
  }
}

/** Replaces the loading mask by an error. By default the error has a button that reloads the page. */
export function showStartError(
  KIV: Kiv,
  msg = t("Something Went Wrong"),
  retryOptions: Pick<AlertOptions, "showReloadPage" | "retry"> = { showReloadPage: true },
): void {
  KIV.mainRegion.reset();
  KIV.TM.unblockLoading();
  KIV.execute("KIV:alert:danger", { msg, hideCloseAlertButton: true, ...retryOptions });
  // Hides the launcher's own spinner, which would cover the error.
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
}
