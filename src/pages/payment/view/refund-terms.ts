import type { Kiv } from "../../../core/kiv.ts";
import { getRefundByPolicy, isPayByLinkEnabled } from "../../../records/refund.ts";
import { isPaymentCompulsory } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { PayableRecord } from "../payment-types.ts";

/** Returns the texts that explain, before the payment, how much the clinic refunds after a cancellation. */
export function getRefundTerms(KIV: Kiv, entity: PayableRecord): string[] {
  const policy = entity.refund_cancel_policy_fromConfig;
  if (empty(entity.onlineReservationPaymentRefund) || empty(policy) || !isPaymentCompulsory(entity)) return [];
  if (entity.payment_checkout_type === "payment_link" && isPayByLinkEnabled(KIV, entity))
    return [t("Pay Link Refund Policy Booking Description")];
  const refund = getRefundByPolicy(KIV, entity, policy);
  // Shows no deadline if no refund tier applies, or if the patient always gets a full refund.
  if (!refund || (refund.percent === 100 && refund.appliesUntilStart)) return [];
  if (refund.percent === 0) return [t("Kiv Refund Percent 0 Payment")];
  const textKey = refund.percent < 100 ? "Kiv Partial Refund Within" : "Kiv Total Refund Within";
  return [t(textKey, [refund.percent, ...refund.until])];
}
