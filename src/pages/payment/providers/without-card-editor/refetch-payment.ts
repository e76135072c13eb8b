import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../translations/translator.ts";
import { getPaymentEntity, type LoadedPayment } from "../../payment-model.ts";
import type { PaymentViewOptions } from "../../view/pay-view.ts";

/**
 * Fetches the payment again after the billing address has changed. Returns undefined after an error, which the patient
 * has seen.
 */
export async function refetchPayment(
  KIV: Kiv,
  { entityId, userid, type }: PaymentViewOptions,
): Promise<LoadedPayment | undefined> {
  if (!entityId || !type) return undefined;
  KIV.TM.blockLoading();
  try {
    return await getPaymentEntity(KIV, entityId, userid, type);
  } catch {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Loaded") });
    return undefined;
  } finally {
    KIV.TM.unblockLoading();
  }
}
