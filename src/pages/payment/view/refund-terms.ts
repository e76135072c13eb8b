import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaidByLink, refundBy } from "../../../records/refund.ts";
import { isPaymentCompulsory } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { PaymentEntity } from "../model.ts";

/** What the clinic pays back when the patient cancels, told before paying: of payments by link, and of this one. */
export function refundTerms(KIV: Kiv, entity: PaymentEntity): string[] {
  const policy = entity.refund_cancel_policy_fromConfig;
  if (empty(entity.onlineReservationPaymentRefund) || empty(policy) || !isPaymentCompulsory(entity)) return [];
  const ofLinks = isPaidByLink(KIV, entity) ? [t("Pay Link Refund Policy Booking Description")] : [];
  const refund = refundBy(KIV, entity, policy);
  // Where all comes back at any time there is no deadline to know.
  if (!refund || (refund.percent === 100 && refund.isLast)) return ofLinks;
  if (refund.percent === 0) return [...ofLinks, t("Kiv Refund Percent 0 Payment")];
  const within = refund.percent < 100 ? "Kiv Partial Refund Within" : "Kiv Total Refund Within";
  return [...ofLinks, t(within, [refund.percent, ...refund.until])];
}
