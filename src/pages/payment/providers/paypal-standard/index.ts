import type { ProviderModule } from "../../contract.ts";
import { FormPostView } from "../form-post/form-post-view.ts";
import { paypalUtilities } from "../form-post/paypal-utilities.ts";
import "./paypal.hbs";

/** The patient leaves for PayPal and comes back through the addresses that the form carries. */
class PaypalStandardView extends FormPostView {
  override template = "paypal";
  protected readonly formId = "paypalStandardForm";
}

export default {
  ProviderView: { View: PaypalStandardView },
  ProviderUtilities: paypalUtilities,
} satisfies ProviderModule;
