import { t } from "../../translations/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";

const RETRY_BUTTON_NUMBER = 2;

/**
 * Opens a dialog which says that the device is offline. With `retry`, the dialog says that the device is online again
 * and offers to try again.
 */
export function disconnectAlertInformation(KIV: Kiv, retry?: (() => void) | null): void {
  assertApp(KIV);
  const dialog = retry
    ? {
        message: t("User Back Online Message"),
        title: t("User Back Online Title"),
        buttons: [t("Cancel"), t("Retry")],
      }
    : { message: t("User Offline Message"), title: t("User Offline Title"), buttons: [t("OK")] };
  setTimeout(async () => {
    const pressedButton = await KIV.bridge.dialogs.confirm(dialog);
    if (retry && pressedButton === RETRY_BUTTON_NUMBER) setTimeout(retry);
  });
}

export const createOfflineAlert = (): AlertOptions => ({ type: "danger", msg: t("Network Down"), untilOnline: true });

/**
 * Returns whether the device is offline, and notifies the user if it is. Call this before sending a change. In a
 * browser, the alert is replaced when the device is online again, and then says that nothing was sent.
 */
export function notifyIfOffline(KIV: Kiv, notDoneText = t("Kiv Change Not Made"), subject?: string): boolean {
  const isPhone = isMobileApp();
  if (isPhone ? KIV.state.networkReachability : navigator.onLine) return false;
  if (isPhone) disconnectAlertInformation(KIV);
  else KIV.execute("KIV:alert", { ...createOfflineAlert(), untilOnline: notDoneText, subject });
  return true;
}
