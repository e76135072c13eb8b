import type { Kiv } from "../core/kiv.ts";
import { PAYMENT_RESULT_PARAMETER } from "../core/session/payment-return.ts";
import { Pollinger } from "../utilities/poller.ts";
import { findPendingPayment, savePendingPayment, savePendingPaymentResult } from "./pending-payments.ts";

/**
 * Fetches a payment's record again and again until `isFinished` accepts it, and then calls `onFinished`. The patient
 * may return from the payment provider before the clinic knows about the payment. After the timeout or a failed
 * request, `onFinished` is not called, and the page still shows the payment as unconfirmed. Returns a function that
 * stops the polling. Call it when the page closes.
 */
export function pollPayment<PaymentRecord>(
  KIV: Kiv,
  fetchRecord: () => Promise<PaymentRecord>,
  isFinished: (record: PaymentRecord) => boolean,
  onFinished: (record: PaymentRecord) => void,
): () => void {
  let isStopped = false;
  const poller = Pollinger({
    pollingFunction: fetchRecord,
    stopFunction: (record) => !isStopped && isFinished(record),
    timeout: 5000,
    maxExecutionTime: KIV.constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
  });
  poller.run().then(onFinished, () => {});
  return () => {
    isStopped = true;
    poller.halt();
  };
}

/**
 * Removes the payment's result from the URL of the parent page, if the app runs in a frame. That URL contains the same
 * parameter.
 */
const REMOVE_RESULT_FROM_URL_SCRIPT = `const here = new URL(location); here.searchParams.delete("${PAYMENT_RESULT_PARAMETER}"); history.replaceState(history.state, "", here);`;

/**
 * Saves the result from a return URL's parameter, such as "paid/reservation/7201". With `key`, ignores the results of
 * other payments. Returns "paid" or "unpaid", or undefined if there is no such result.
 */
export function savePaymentResult(KIV: Kiv, parameter: string | undefined, key?: string): string | undefined {
  const [, result, paymentKeyOfUrl = ""] = /^(paid|unpaid)\/(.+)/.exec(String(parameter ?? "")) ?? [];
  if (!result || (key !== undefined && key !== paymentKeyOfUrl)) return undefined;
  if (findPendingPayment(KIV, paymentKeyOfUrl)) savePendingPaymentResult(KIV, paymentKeyOfUrl, result === "paid");
  // Saves the payment as pending if the browser has no record of it. In a frame, browsers may use a separate storage
  // after the return from the provider.
  else if (result === "paid") savePendingPayment(KIV, paymentKeyOfUrl, "provider");
  return result;
}

/**
 * Saves the payment's result from the URL with which the provider has returned to the app, as `savePaymentResult` does.
 * Removes the result from the URL, so that it is not used again after a reload.
 */
export function savePaymentResultFromUrl(KIV: Kiv, key?: string): string | undefined {
  const result = savePaymentResult(KIV, KIV.querystring[PAYMENT_RESULT_PARAMETER], key);
  if (!result) return undefined;
  delete KIV.querystring[PAYMENT_RESULT_PARAMETER];
  const url = new URL(window.location.href);
  url.searchParams.delete(PAYMENT_RESULT_PARAMETER);
  window.history.replaceState(window.history.state, "", url);
  KIV.sendMessageToParentFrame({ fn: "evalFunction", value: REMOVE_RESULT_FROM_URL_SCRIPT });
  return result;
}
