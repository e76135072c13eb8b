import type { InAppWindow } from "../../../../bridge/bridge.ts";
import { PAYMENT_RESULT_PARAMETER } from "../../../../core/session/payment-return.ts";

/** Part of the URLs to which providers return the patient. */
const RETURN_URL_PART = `${PAYMENT_RESULT_PARAMETER}=`;

/**
 * Opens the next page when the payment window of the phone app is closed: by the patient, or because the provider
 * returns to the app's website or opens `closingUrl`.
 */
export function openPageWhenClosed(
  inAppWindow: InAppWindow,
  openNextPage: () => void,
  closingUrl = RETURN_URL_PART,
): void {
  let isClosed = false;
  const closeAndContinue = () => {
    if (isClosed) return;
    isClosed = true;
    inAppWindow.close();
    openNextPage();
  };
  inAppWindow.addEventListener("exit", closeAndContinue);
  inAppWindow.addEventListener("loadstart", ({ url }) => {
    if (url?.includes(RETURN_URL_PART) || url?.includes(closingUrl)) closeAndContinue();
  });
}
