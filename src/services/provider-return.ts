import type { Kiv } from "../core/kiv.ts";
import { PAYMENT_RESULT_PARAMETER } from "../core/session/payment-return.ts";
import { Pollinger } from "../utilities/poller.ts";
import { findPendingPayment, savePendingPayment, savePendingPaymentResult } from "./pending-payments.ts";

/**
 * Polls the platform until the clinic knows about a payment, and then calls `onFinished`. The patient may return from
 * the payment provider before that. After the timeout nothing happens, and the page still shows the payment as
 * unconfirmed. Returns a function that stops the polling. Call it when the page closes.
 */
export function pollPayment<Answer>(
  KIV: Kiv,
  fetchRecord: () => Promise<Answer>,
  isFinished: (record: Answer) => boolean,
  onFinished: (record: Answer) => void,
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

/** Script for the parent page of the app's frame, whose URL contains the same result. */
const REMOVE_PAYMENT_RESULT_SCRIPT = `const here = new URL(location); here.searchParams.delete("${PAYMENT_RESULT_PARAMETER}"); history.replaceState(history.state, "", here);`;

/**
 * Reads the payment's result from the URL with which the provider has returned to the app, and updates the pending
 * payment. Removes the result from the URL, so that a reload or another payment does not use it again. Returns "paid",
 * "unpaid" or undefined.
 */
export function takePaymentResult(KIV: Kiv, key?: string): string | undefined {
  const [, result, paymentKeyOfUrl = ""] =
    /^(paid|unpaid)\/(.+)/.exec(String(KIV.querystring[PAYMENT_RESULT_PARAMETER] ?? "")) ?? [];
  if (!result || (key !== undefined && key !== paymentKeyOfUrl)) return undefined;
  delete KIV.querystring[PAYMENT_RESULT_PARAMETER];
  const url = new URL(window.location.href);
  url.searchParams.delete(PAYMENT_RESULT_PARAMETER);
  window.history.replaceState(window.history.state, "", url);
  KIV.sendMessageToParentFrame({ fn: "evalFunction", value: REMOVE_PAYMENT_RESULT_SCRIPT });
  if (findPendingPayment(KIV, paymentKeyOfUrl)) savePendingPaymentResult(KIV, paymentKeyOfUrl, result === "paid");
  // Saves the payment if it is missing. Browsers may use a separate storage for a frame after the return from the
  // provider.
  else if (result === "paid") savePendingPayment(KIV, paymentKeyOfUrl, "provider");
  return result;
}
