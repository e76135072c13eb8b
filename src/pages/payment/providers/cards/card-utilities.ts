import type { ResponseEnvelope } from "../../../../core/envelope.ts";
import type { StoredPayment } from "../../../../records/user-fields.ts";
import { NOT_SENT } from "../../contract.ts";
import type { CardView } from "./card-view.ts";

/** What the payment page has a card form do after the platform's answers. */
export const cardUtilities = {
  actionAfterErrorAlert(view: CardView, { exception }: ResponseEnvelope) {
    if (exception !== NOT_SENT) view.enterAnotherCard();
  },
  saveUserPaymentFail: (view: CardView) => view.disableSubmitButton(),
  saveUserPaymentSuccess(view: CardView, stored: StoredPayment) {
    view.refreshUserPaymentList(stored);
    view.enableSubmitButton();
    view.hideForm();
  },
};
