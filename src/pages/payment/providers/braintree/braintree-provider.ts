/*
 * Turns one flag into a complete Braintree provider module. `completePaymentModel` passes the
 * client token from the record into the payment model, where the view later reads it to create its
 * card fields. The view class made here carries the flag on to `BraintreeView`, and a submitted
 * form is posted to the platform.
 */
import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../translations/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import { openKioskEndOrDefaultPage } from "../../kiosk-end-page.ts";
import type { PayableRecord } from "../../payment-types.ts";
import {
  DEFAULT_PROVIDER_UTILITIES,
  POST_TO_PLATFORM,
  type ProviderModule,
  type ProviderUtilities,
} from "../../provider-contract.ts";
import { removePaymentPageFromHistory } from "../../result-handlers/result-handlers.ts";
import type { PaymentViewOptions } from "../../view/pay-view.ts";
import { CARD_RESPONSE_HANDLERS } from "../cards/card-response-handlers.ts";
import { BraintreeView } from "./braintree-view.ts";

interface BraintreePayableRecord extends PayableRecord {
  braintree_client_token?: string | null;
}

const completePaymentModel: ProviderUtilities["completePaymentModel"] = (
  KIV,
  model,
  entity: BraintreePayableRecord,
  userid,
  kind,
) => {
  const token = entity.braintree_client_token;
  // The text "error" counts as a missing token, as null and an empty string do, so it is never
  // passed on as a token.
  const isTokenMissing = !token || empty(token) || token === "error";
  if (isTokenMissing) {
    const alert = { type: "danger", msg: t("Braintree Token Error") } as const;
    if (kind === "reservation") {
      removePaymentPageFromHistory(KIV);
      openKioskEndOrDefaultPage(KIV, entity.resid ?? "", alert, () =>
        KIV.goToMyReservations(userid ?? undefined, alert),
      );
      return undefined;
    }
    // For documents and payment requests, shows the alert on the payment page, because they can be paid only here. The
    // patient can still use a stored card, which needs no token.
    KIV.execute("KIV:alert", alert);
  }
  // Spreading false adds nothing, so a payment request gets neither extra field. For a
  // reservation, `id` wins over `resid`: with id 7 and resid 9, the model gets resid 7.
  return {
    ...model,
    braintree_client_token: isTokenMissing ? "" : token,
    ...(kind === "reservation" && { resid: entity.id ?? entity.resid }),
    ...(kind === "document" && { downloadid: entity.downloadid }),
  };
};

/** With `requiresBankCheck`, the card holder's bank confirms each new card. */
export const createBraintreeProvider = (requiresBankCheck: boolean): ProviderModule<BraintreeView> => ({
  ProviderView: {
    View: class extends BraintreeView {
      /**
       * `ProviderModule` expects a view class with two constructor arguments, so this subclass
       * supplies the third.
       */
      constructor(KIV: Kiv, options: PaymentViewOptions) {
        super(KIV, options, requiresBankCheck);
      }
    },
  },
  ProviderUtilities: {
    ...DEFAULT_PROVIDER_UTILITIES,
    ...CARD_RESPONSE_HANDLERS,
    completePaymentModel,
    // Must follow the spreads, because the default returns null and nothing would be posted.
    rightSubmitMethod: () => POST_TO_PLATFORM,
  },
});
