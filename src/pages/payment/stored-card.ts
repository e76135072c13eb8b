import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { findNewCard } from "../../records/user-requests.ts";
import { danger, success } from "./ends/ends.ts";
import type { CardModel } from "./model.ts";
import { postUserPayment } from "./requests.ts";
import type { RunningPayment } from "./running-payment.ts";

/** Stores a card, which the patient can then pay with. */
export async function saveUserPayment(KIV: Kiv, card: CardModel, payment: RunningPayment): Promise<void> {
  const { view, provider, outcome } = payment;
  const isSignedIn = () => KIV.isLoggedIn() && outcome.isOurs();
  KIV.TM.blockLoading();
  const answer = await postUserPayment(KIV, card, outcome);
  const found = answer || !isSignedIn() ? undefined : await findNewCard(KIV);
  const stored = answer?.result === "OK" ? answer.return : found;
  if (stored && isSignedIn()) KIV.updateLoggedUserDataField({ user_payment: { ...stored } });
  if (payment.isOver()) {
    outcome.tell(stored ? success(t("Kiv Card Stored")) : danger(answer?.msg || t("Kiv Card Not Stored")));
    return;
  }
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
