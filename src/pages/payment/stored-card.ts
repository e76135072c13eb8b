import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import type { StoredPayment } from "../../records/user-fields.ts";
import { getUserById } from "../../records/user-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { CardModel } from "./model.ts";
import { postUserPayment } from "./requests.ts";
import type { RunningPayment } from "./taking-payment.ts";

/** The card that the platform keeps now, when it is another one than before: a lost answer may have been a yes. */
async function newlyStored(KIV: Kiv): Promise<StoredPayment | undefined> {
  const user = await getUserById(KIV, KIV.getLoggedUserId() ?? "", { background: true }).catch(() => undefined);
  const stored = user?.user_payment;
  const before = KIV.getLoggedUserData()?.user_payment?.user_paymentid;
  return stored && !empty(stored) && String(stored.user_paymentid) !== String(before) ? stored : undefined;
}

/** Stores a card, which the patient can then pay with. */
export async function saveUserPayment(KIV: Kiv, card: CardModel, payment: RunningPayment): Promise<void> {
  const { view, provider } = payment;
  KIV.TM.blockLoading();
  const answer = await postUserPayment(KIV, card);
  const stored = answer?.result === "OK" ? answer.return : answer ? undefined : await newlyStored(KIV);
  if (stored) KIV.updateLoggedUserDataField({ user_payment: { ...stored } });
  if (payment.isOver()) return;
  KIV.TM.unblockLoading();
  if (stored) {
    view.paymentModel.user_paymentid = stored.user_paymentid;
    provider.saveUserPaymentSuccess(view, stored);
    return;
  }
  KIV.execute("KIV:alert", { type: "danger", msg: answer?.msg || t("Kiv Card Not Stored") });
  provider.saveUserPaymentFail(view);
}
