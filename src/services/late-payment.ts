import type { Kiv } from "../core/kiv.ts";
import { PAYMENT_END } from "../core/session/paid-visit.ts";
import { Pollinger } from "../utilities/poller.ts";
import { endUnderWay, findUnderWay, rememberUnderWay } from "./payments-under-way.ts";

/**
 * Whoever comes back from a provider may be here before the clinic has heard of the payment. Asks until it has, and
 * then calls `arrive`; when the time is up the page goes on saying that the payment is not confirmed. Answers with how
 * to end it, for a page that is left.
 */
export function awaitPayment<Answer>(
  KIV: Kiv,
  read: () => Promise<Answer>,
  hasArrived: (answer: Answer) => boolean,
  arrive: (answer: Answer) => void,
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

/** For the page around the app, whose address says the same. */
const FORGET_END = `const here = new URL(location); here.searchParams.delete("${PAYMENT_END}"); history.replaceState(history.state, "", here);`;

/**
 * A provider has led back to the page of what was to be paid, or to one that serves whatever the address names. What it
 * tells holds once: neither a reload nor the way back from another payment may repeat it. Answers what it has told.
 */
export function takeProviderEnd(KIV: Kiv, key?: string): string | undefined {
  const [, end, named = ""] = /^(paid|unpaid)\/(.+)/.exec(String(KIV.querystring[PAYMENT_END] ?? "")) ?? [];
  if (!end || (key !== undefined && key !== named)) return undefined;
  delete KIV.querystring[PAYMENT_END];
  const address = new URL(window.location.href);
  address.searchParams.delete(PAYMENT_END);
  window.history.replaceState(window.history.state, "", address);
  KIV.sendMessageToParentFrame({ fn: "evalFunction", value: FORGET_END });
  if (findUnderWay(KIV, named)) endUnderWay(KIV, named, end === "paid");
  // A browser keeps what it remembers for the frame from the window that the patient comes back to.
  else if (end === "paid") rememberUnderWay(KIV, named, "provider");
  return end;
}
