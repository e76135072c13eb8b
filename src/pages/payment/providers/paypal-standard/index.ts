import type { ProviderModule } from "../../provider-contract.ts";
import { FormPostView } from "../without-card-editor/form-post-view.ts";
import { PAYPAL_UTILITIES } from "../without-card-editor/paypal-utilities.ts";
import "./paypal.hbs";

/** Payment on PayPal's own page. PayPal returns the patient to the URLs in the form. */
class PaypalStandardView extends FormPostView {
  override template = "paypal";
  protected readonly formId = "paypalStandardForm";
}

export default {
  ProviderView: { View: PaypalStandardView },
  ProviderUtilities: PAYPAL_UTILITIES,
} satisfies ProviderModule;
