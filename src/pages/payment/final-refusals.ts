/**
 * The reason why another attempt to pay a payment request cannot succeed. The result page shows this reason, because
 * the request's record does not contain it.
 */
let latestRefusal: { key: string; reason: string } | undefined;

/** `key` comes from `buildPaymentKey`. */
export function setFinalRefusal(key: string, reason: string): void {
  latestRefusal = { key, reason };
}

/** Returns the reason once and then deletes it, because the clinic may accept the next attempt. */
export function takeFinalRefusal(key: string): string | undefined {
  const reason = latestRefusal?.key === key ? latestRefusal.reason : undefined;
  latestRefusal = undefined;
  return reason;
}
