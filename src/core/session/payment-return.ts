import type { Kiv } from "../kiv.ts";
import { type AlertOptions, createNextPageAlert } from "../page/commands.ts";
import { getSharedStore } from "./browser-session.ts";

/** The URL parameter with which the payment provider returns the result and the payment's key. */
export const PAYMENT_RESULT_PARAMETER = "payment_end";

/**
 * Returns an alert for a user who has paid, but whose session has ended or was replaced meanwhile, so that they do not
 * pay again. Only payments that were begun in this browser count, because anybody could forge such a link. Set
 * `isSessionEnding` if the user is still signed in, but is about to be signed out.
 */
export function getPaidAndSignedOutAlert(KIV: Kiv, isSessionEnding = false): AlertOptions | undefined {
  const [, key] = /^paid\/(.+)/.exec(KIV.querystring[PAYMENT_RESULT_PARAMETER] ?? "") ?? [];
  const pendingPayments = key && getSharedStore(KIV).get("payments_under_way")?.[key];
  if (!pendingPayments) return undefined;
  const isCurrentUser = pendingPayments.some(({ ownerid }) => String(ownerid) === String(KIV.getLoggedUserId()));
  return isCurrentUser && !isSessionEnding ? undefined : createNextPageAlert("Kiv Paid And Signed Out");
}
