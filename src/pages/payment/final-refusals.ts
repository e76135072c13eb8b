/** Why a request has just been refused for good, which its record does not tell: for the page that it leads to. */
let latest: { key: string; reason: string } | undefined;

/** `key` is that of `paymentKey`. */
export function noteFinalRefusal(key: string, reason: string): void {
  latest = { key, reason };
}

/** It holds once: the clinic may take the payment by the next time. */
export function takeFinalRefusal(key: string): string | undefined {
  const reason = latest?.key === key ? latest.reason : undefined;
  latest = undefined;
  return reason;
}
