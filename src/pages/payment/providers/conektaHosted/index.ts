import type { ProviderModule } from "../../contract.ts";
import { type ConektaEntity, conektaFields, hasConektaData, redirectQuery } from "../form-post/conekta-data.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import "../form-post/conekta-redirect.hbs";
import "./conekta.hbs";

/** The patient pays on a page that the provider has opened for this payment. */
class ConektaHostedView extends FormPostView {
  override template = "conekta";
  protected readonly formId = "conektaForm";

  override serializeData() {
    return { ...super.serializeData(), redirectQuery: redirectQuery(this.paymentModel.redirect_url) };
  }
}

export default {
  ProviderView: { View: ConektaHostedView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel: (_KIV, model, entity: ConektaEntity) => ({ ...model, ...conektaFields(entity) }),
    checkReservationResponse: hasConektaData,
  },
} satisfies ProviderModule;
