import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaidByLink, refundBy } from "../../../records/refund.ts";
import { isPaymentCompulsory } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { PaymentEntity } from "../model.ts";

/** The providers of payments by link take cards, too. */
export const isPaymentLink = ({ payment_checkout_type }: PaymentEntity): boolean =>
  payment_checkout_type === "payment_link";

/** What the clinic pays back when the patient cancels, told before paying; nothing where all comes back at any time. */
export function refundTerms(KIV: Kiv, entity: PaymentEntity): string | undefined {
  const policy = entity.refund_cancel_policy_fromConfig;
  if (empty(entity.onlineReservationPaymentRefund) || empty(policy) || !isPaymentCompulsory(entity)) return undefined;
  if (isPaidByLink(KIV, entity) && isPaymentLink(entity)) return t("Pay Link Refund Policy Booking Description");
  const refund = refundBy(KIV, entity, policy);
  if (!refund || (refund.percent === 100 && refund.isLast)) return undefined;
  if (refund.percent === 0) return t("Kiv Refund Percent 0 Payment");
  return t(refund.percent < 100 ? "Kiv Partial Refund Within" : "Kiv Total Refund Within", [
    refund.percent,
    ...refund.until,
  ]);
}
