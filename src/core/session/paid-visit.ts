import type { Kiv } from "../kiv.ts";
import { type AlertOptions, infoForNext } from "../page/commands.ts";
import { browserStore } from "./browser-session.ts";

/** Names, in the address to which a provider leads back, how the payment has ended there and its key. */
export const PAYMENT_END = "payment_end";

/**
 * For somebody who comes back from a provider when their session is over, or to a window in which somebody else is signed
 * in, and would pay again. Anybody can write a link that says so: it counts only for what was begun in this browser.
 */
export function wordOfPayment(KIV: Kiv): AlertOptions | undefined {
  const [, key] = /^paid\/(.+)/.exec(KIV.querystring[PAYMENT_END] ?? "") ?? [];
  const begun = key && browserStore(KIV).get("payments_under_way")?.[key];
  if (!begun) return undefined;
  const isOwn = begun.some(({ ownerid }) => String(ownerid) === String(KIV.getLoggedUserId()));
  return isOwn ? undefined : infoForNext("Kiv Paid And Signed Out");
}
