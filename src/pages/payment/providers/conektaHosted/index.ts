/*
 * Pays on the provider's own page, using the form submission inherited from `FormPostView`. This
 * code only supplies the template, the form's id and the data for both.
 */
import type { ProviderModule } from "../../provider-contract.ts";
import {
  type ConektaPayableRecord,
  getConektaFields,
  getQueryFields,
  hasConektaData,
} from "../without-card-editor/conekta-data.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import "../without-card-editor/conekta-redirect.hbs";
import "./conekta.hbs";

/** Payment on a page that the provider has created for this payment. */
class ConektaHostedView extends FormPostView {
  override template = "conekta";
  protected readonly formId = "conektaForm";

  /**
   * Hands the query of `redirect_url` to the template separately, in addition to the inherited
   * data.
   */
  override serializeData() {
    return { ...super.serializeData(), redirectQuery: getQueryFields(this.paymentModel.redirect_url) };
  }
}

export default {
  ProviderView: { View: ConektaHostedView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    // Fields from the record replace model fields of the same name.
    completePaymentModel: (_KIV, model, entity: ConektaPayableRecord) => ({ ...model, ...getConektaFields(entity) }),
    checkReservationResponse: hasConektaData,
  },
} satisfies ProviderModule;
