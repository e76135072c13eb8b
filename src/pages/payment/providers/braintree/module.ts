/*
 * Assembles a payment provider from a view and a set of utilities. The flag given to the factory
 * reaches the view through a small subclass, because the page passes only `KIV` and the options.
 * Before that, the model is completed with the client token and the id that fits the kind of
 * payment.
 */
import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import { defaultUtilities, POST_TO_PLATFORM, type ProviderModule, type ProviderUtilities } from "../../contract.ts";
import { closePage } from "../../ends/ends.ts";
import { goOnFromAppointment } from "../../kiosk.ts";
import type { PaymentEntity } from "../../model.ts";
import type { PayOptions } from "../../view/pay-view.ts";
import { cardUtilities } from "../cards/card-utilities.ts";
import { BraintreeView } from "./braintree-view.ts";

interface BraintreeEntity extends PaymentEntity {
  braintree_client_token?: string | null;
}

const completePaymentModel: ProviderUtilities["completePaymentModel"] = (
  KIV,
  model,
  entity: BraintreeEntity,
  userid,
  kind,
) => {
  const token = entity.braintree_client_token;
  // The text "error" counts as missing, just like null or an empty value.
  const isMissing = !token || empty(token) || token === "error";
  if (isMissing) {
    const alert = { type: "danger", msg: t("Braintree Token Error") } as const;
    if (kind === "reservation") {
      closePage(KIV);
      goOnFromAppointment(KIV, entity.resid ?? "", alert, () => KIV.goToMyReservations(userid ?? undefined, alert));
      // Gives no model, since the patient is already being led away from the payment.
      return undefined;
    }
    // A stored card needs no token, and there is no other page from which these could be paid.
    KIV.execute("KIV:alert", alert);
  }
  // For a reservation, `id` wins over `resid`: with no `id` and `resid` "7", the model gets "7".
  return {
    ...model,
    braintree_client_token: isMissing ? "" : token,
    ...(kind === "reservation" && { resid: entity.id ?? entity.resid }),
    ...(kind === "document" && { downloadid: entity.downloadid }),
  };
};

/** The provider with or without the bank's question for each new card. */
export const braintree = (isVerified: boolean): ProviderModule<BraintreeView> => ({
  ProviderView: {
    View: class extends BraintreeView {
      constructor(KIV: Kiv, options: PayOptions) {
        super(KIV, options, isVerified);
      }
    },
  },
  ProviderUtilities: {
    ...defaultUtilities,
    ...cardUtilities,
    completePaymentModel,
    // Stands after both spreads, so it replaces an entry of the same name.
    rightSubmitMethod: () => POST_TO_PLATFORM,
  },
});
