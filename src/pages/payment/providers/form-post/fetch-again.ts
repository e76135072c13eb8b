import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import { getPaymentEntity, type OpenedPayment } from "../../payment-model.ts";
import type { PayOptions } from "../../view/pay-view.ts";

/** What is paid, prepared anew by the platform: after a change of the billing address. Nothing when the patient was told. */
export async function fetchAgain(KIV: Kiv, { entityId, userid, type }: PayOptions): Promise<OpenedPayment | undefined> {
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
