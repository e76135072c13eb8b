import type { InAppWindow } from "../../../../bridge/bridge.ts";
import type { Kiv } from "../../../../core/kiv.ts";

/**
 * Returns to the appointments when the payment window of the phone app is closed: by the patient, or because it opens
 * `closingUrl`. The list of appointments then fetches the result of the payment.
 */
export function showAppointmentsWhenClosed(KIV: Kiv, inAppWindow: InAppWindow, closingUrl: string): void {
  let isClosed = false;
  const closeAndReturn = () => {
    if (isClosed) return;
    isClosed = true;
    inAppWindow.close();
    KIV.changePage("reservations");
  };
  inAppWindow.addEventListener("exit", closeAndReturn);
  inAppWindow.addEventListener("loadstart", ({ url }) => {
    if (url?.includes(closingUrl)) closeAndReturn();
  });
}
