import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { findNewCard } from "../../records/user-requests.ts";
import type { CardModel } from "./model.ts";
import { postUserPayment } from "./requests.ts";
import type { RunningPayment } from "./taking-payment.ts";

/** Stores a card, which the patient can then pay with. */
export async function saveUserPayment(KIV: Kiv, card: CardModel, payment: RunningPayment): Promise<void> {
  const { view, provider } = payment;
  KIV.TM.blockLoading();
  const answer = await postUserPayment(KIV, card);
  const stored = answer?.result === "OK" ? answer.return : answer ? undefined : await findNewCard(KIV);
  if (stored) KIV.updateLoggedUserDataField({ user_payment: { ...stored } });
  if (payment.isOver()) return;
  KIV.TM.unblockLoading();
  if (stored) {
    // What was said of the card before is no longer true.
    KIV.execute("KIV:clearAlert");
    view.paymentModel.user_paymentid = stored.user_paymentid;
    provider.saveUserPaymentSuccess(view, stored);
    return;
  }
  KIV.execute("KIV:alert", { type: "danger", msg: answer?.msg || t("Kiv Card Not Stored") });
  provider.saveUserPaymentFail(view);
}
