/**
 * The reason why another attempt to pay a payment request cannot succeed. The result page shows this reason, because
 * the request's record does not contain it.
 */
let latestRefusal: { key: string; reason: string } | undefined;

/** `key` comes from `buildPaymentKey`. */
export function setFinalRefusal(key: string, reason: string): void {
  latestRefusal = { key, reason };
}

/**
 * Returns the reason, or undefined if there is none for this payment. Deletes the reason, so that the result page
 * offers another attempt when it opens again. The clinic may accept the payment by then.
 */
export function takeFinalRefusal(key: string): string | undefined {
  const reason = latestRefusal?.key === key ? latestRefusal.reason : undefined;
  latestRefusal = undefined;
  return reason;
}
