import { t } from "../../phrases/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";

const SECOND_BUTTON = 2;

/** Tells that the network is gone; with `retry`, that it is back and what can be done about it. */
export function disconnectAlertInformation(KIV: Kiv, retry?: (() => void) | null): void {
  requireApp(KIV);
  const dialog = retry
    ? {
        message: t("User Back Online Message"),
        title: t("User Back Online Title"),
        buttons: [t("Cancel"), t("Retry")],
      }
    : { message: t("User Offline Message"), title: t("User Offline Title"), buttons: [t("OK")] };
  setTimeout(async () => {
    const pressed = await KIV.bridge.dialogs.confirm(dialog);
    if (retry && pressed === SECOND_BUTTON) setTimeout(retry);
  });
}

export const offlineAlert = (): AlertOptions => ({ type: "danger", msg: t("Network Down"), untilOnline: true });

/**
 * Tells the patient, and answers, whether there is no connection: nothing must be sent then. Whoever has put the device
 * away meanwhile reads afterwards that nothing was done.
 */
export function isOffline(KIV: Kiv, notDone = t("Kiv Change Not Made"), matter?: string): boolean {
  const isPhone = isMobileApp();
  if (isPhone ? KIV.state.networkReachability : navigator.onLine) return false;
  if (isPhone) disconnectAlertInformation(KIV);
  else KIV.execute("KIV:alert", { ...offlineAlert(), untilOnline: notDone, matter });
  return true;
}
