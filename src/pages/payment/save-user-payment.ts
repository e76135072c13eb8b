/*
 * Has a card stored while the page is masked and passes the outcome to the provider's module. The
 * payment model gets the id of the card only after the card has been found in the user's data.
 */
import type { Kiv } from "../../core/kiv.ts";
import { getStoredPaymentCard, storePaymentCard } from "../../records/payment-cards.ts";
import { t } from "../../translations/translator.ts";
import type { PaymentContext } from "./payment-context.ts";
import type { CardToStore } from "./payment-types.ts";
import { omitInternalFields } from "./requests.ts";

/** Stores a card and selects it for the payment. */
export async function saveUserPayment(KIV: Kiv, card: CardToStore, payment: PaymentContext): Promise<void> {
  const { view, provider } = payment;
  KIV.TM.blockLoading();
  await storePaymentCard(KIV, omitInternalFields(card), {
    subjectName: t("Kiv Stored Card Title"),
    isShown: () => !payment.isPageLeft(),
    show({ state, response }, alert, requestContext) {
      // Read from the user data, not from the response: "made" without a card there ends as a
      // failure too.
      const savedCard = getStoredPaymentCard(KIV.getLoggedUserData() ?? {});
      if (state === "made" && savedCard) {
        view.paymentModel.user_paymentid = savedCard.user_paymentid;
        provider.saveUserPaymentSuccess(view, savedCard);
      } else {
        // Only a refusal replaces the alert's text.
        requestContext.notify(
          state === "refused" ? { ...alert, msg: response?.msg || t("Kiv Card Not Stored") } : alert,
        );
        provider.saveUserPaymentFail(view);
      }
    },
  });
  // Once the page is left, the mask is no longer lifted from here.
  if (!payment.isPageLeft()) KIV.TM.unblockLoading();
}
