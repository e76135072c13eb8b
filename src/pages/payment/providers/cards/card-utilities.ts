import type { StoredPayment } from "../../../../records/user-fields.ts";
import type { CardView } from "./card-view.ts";

/** What the payment page has a card form do once the platform has answered to a card that was to be stored. */
export const cardUtilities = {
  saveUserPaymentFail: (view: CardView) => view.disableSubmitButton(),
  saveUserPaymentSuccess(view: CardView, stored: StoredPayment) {
    view.refreshUserPaymentList(stored);
    view.enableSubmitButton();
    view.hideForm();
  },
};
