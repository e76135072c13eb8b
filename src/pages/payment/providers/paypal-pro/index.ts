import type { ProviderModule } from "../../contract.ts";
import { FormPostView } from "../form-post/form-post-view.ts";
import { paypalUtilities } from "../form-post/paypal-utilities.ts";
import "./paypal_pro.css";
import "./paypal_pro.hbs";

/** PayPal's card page opens in a frame of this page, which asks the platform until it knows of the payment. */
class PaypalProView extends FormPostView {
  override template = "paypal_pro";
  protected readonly formId = "paypalProForm";

  override async submitClicked(): Promise<void> {
    const { KIV, form } = this;
    if (!(await this.mayPay()) || !form || !this.leadsToProvider(form)) return;
    KIV.TM.updateVisibility({
      show: [this.find("#paypal_hss_iframe"), this.find("#paypal_leave")],
      hide: [this.find("#paymentConditionContainer"), this.find("#billing_information_container")],
    });
    HTMLFormElement.prototype.submit.call(form);
    this.trigger("form:submit", { ...this.paymentModel });
  }
}

export default {
  ProviderView: { View: PaypalProView },
  ProviderUtilities: paypalUtilities,
} satisfies ProviderModule;
