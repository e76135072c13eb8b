/*
 * Has a card stored behind the loading mask and tells the provider's module how it went. The
 * payment takes the card's id only if the user's data holds the card afterwards.
 */
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { storeCard, storedCard } from "../../records/payment-cards.ts";
import type { CardModel } from "./model.ts";
import { withoutOwnFields } from "./requests.ts";
import type { RunningPayment } from "./running-payment.ts";

/** Stores a card, which the patient can then pay with. */
export async function saveUserPayment(KIV: Kiv, card: CardModel, payment: RunningPayment): Promise<void> {
  const { view, provider } = payment;
  KIV.TM.blockLoading();
  await storeCard(KIV, withoutOwnFields(card), {
    about: t("Kiv Stored Card Title"),
    isShown: () => !payment.isOver(),
    show({ state, answer }, alert, outcome) {
      // An answer "made" is not enough: without a card here the provider hears of a failure.
      const stored = storedCard(KIV.getLoggedUserData() ?? {});
      if (state === "made" && stored) {
        view.paymentModel.user_paymentid = stored.user_paymentid;
        provider.saveUserPaymentSuccess(view, stored);
      } else {
        // The platform's own words come first; the general text fills in when it sends none.
        outcome.tell(state === "refused" ? { ...alert, msg: answer?.msg || t("Kiv Card Not Stored") } : alert);
        provider.saveUserPaymentFail(view);
      }
    },
  });
  if (!payment.isOver()) KIV.TM.unblockLoading();
}
