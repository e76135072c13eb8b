import type { InAppWindow } from "../../../../bridge/bridge.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { PAYMENT_RESULT_PARAMETER } from "../../../../core/session/payment-return.ts";
import { savePaymentResult } from "../../../../services/payment-result.ts";
import { parseQueryString } from "../../../../utilities/query.ts";

/** Part of the URLs to which providers return the patient. */
const RETURN_URL_PART = `${PAYMENT_RESULT_PARAMETER}=`;

/**
 * Opens the next page when the payment window of the phone app is closed: by the patient, or because the provider
 * returns to the app's website or opens `closingUrl`.
 */
export function openPageWhenClosed(
  KIV: Kiv,
  inAppWindow: InAppWindow,
  openNextPage: () => void,
  closingUrl = RETURN_URL_PART,
): void {
  let isClosed = false;
  const closeAndContinue = (url = "") => {
    if (isClosed) return;
    isClosed = true;
    // Saves the result before the next page opens. Otherwise that page would offer another payment until the clinic
    // knows about this one.
    savePaymentResult(KIV, parseQueryString(url.split(/[?#]/)[1] ?? "")[PAYMENT_RESULT_PARAMETER]);
    inAppWindow.close();
    openNextPage();
  };
  inAppWindow.addEventListener("exit", () => closeAndContinue());
  inAppWindow.addEventListener("loadstart", ({ url }) => {
    if (url?.includes(RETURN_URL_PART) || url?.includes(closingUrl)) closeAndContinue(url);
  });
}
