import type { Kiv } from "../core/kiv.ts";
import { Pollinger } from "../utilities/poller.ts";
import { PAID_FROM_FRAME, rememberUnderWay } from "./payments-under-way.ts";

/**
 * Whoever comes back from a provider may be here before the clinic has heard of the payment. Asks until it has, and
 * then calls `arrive`; when the time is up the page goes on saying that the payment is not confirmed. Answers with how
 * to end it, for a page that is left.
 */
export function awaitPayment<Answer>(
  KIV: Kiv,
  read: () => Promise<Answer>,
  hasArrived: (answer: Answer) => boolean,
  arrive: () => void,
): () => void {
  let isLeft = false;
  const poller = Pollinger({
    pollingFunction: read,
    stopFunction: (answer) => !isLeft && hasArrived(answer),
    timeout: 5000,
    maxExecutionTime: KIV.constants.PAYMENT_MAX_MINUTES_TIMEOUT * 60_000,
  });
  poller.run().then(arrive, () => {});
  return () => {
    isLeft = true;
    poller.halt();
  };
}

/** What the address tells holds once: neither a reload nor the way back from another payment may repeat it. */
export function takeOverFromFrame(KIV: Kiv, key: string): void {
  if (KIV.querystring[PAID_FROM_FRAME] !== key) return;
  delete KIV.querystring[PAID_FROM_FRAME];
  const address = new URL(window.location.href);
  address.searchParams.delete(PAID_FROM_FRAME);
  window.history.replaceState(window.history.state, "", address);
  rememberUnderWay(KIV, key, "provider");
}
