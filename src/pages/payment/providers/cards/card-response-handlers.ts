import type { ResponseEnvelope } from "../../../../core/platform-data.ts";
import type { StoredPaymentMethod } from "../../../../records/user-fields.ts";
import { PAYMENT_NOT_SENT_CODE } from "../../provider-contract.ts";
import type { CardView } from "./card-view.ts";

/** Functions that update the card form after the platform's response, for providers whose view extends `CardView`. */
export const CARD_RESPONSE_HANDLERS = {
  actionAfterErrorAlert(view: CardView, { exception }: ResponseEnvelope) {
    if (exception !== PAYMENT_NOT_SENT_CODE) view.enterAnotherCard();
  },
  saveUserPaymentFail: (view: CardView) => view.disableSubmitButton(),
  saveUserPaymentSuccess(view: CardView, storedCard: StoredPaymentMethod) {
    view.refreshUserPaymentList(storedCard);
    view.enableSubmitButton();
    view.hideForm();
  },
};
