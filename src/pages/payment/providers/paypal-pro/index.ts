import type { ProviderModule } from "../../contract.ts";
import type { ProviderEnd } from "../../ends/ends.ts";
import { FormPostView } from "../form-post/form-post-view.ts";
import { paypalUtilities } from "../form-post/paypal-utilities.ts";
import "./paypal_pro.css";
import "./paypal_pro.hbs";

const FRAME = "#paypal_hss_iframe";

/** An empty page beside the app's own, whose address tells this page how the payment in its frame has ended. */
const endAddress = (end: ProviderEnd): string => new URL(`payment-end.html?${end}`, window.location.href).href;

/** PayPal's card page opens in a frame of this page, which asks the platform until it knows of the payment. */
class PaypalProView extends FormPostView {
  override template = "paypal_pro";
  protected readonly formId = "paypalProForm";

  /** Any other page of the app or clinic would open in the frame as well. */
  override serializeData() {
    return { ...super.serializeData(), return: endAddress("success"), cancel_return: endAddress("close") };
  }

  override onRender(): void {
    super.onRender();
    this.find<HTMLIFrameElement>(FRAME)?.addEventListener("load", ({ target }) => this.onLoaded(target));
  }

  override async submitClicked(): Promise<void> {
    const { form } = this;
    if (!(await this.mayPay()) || !form || !this.leadsToProvider(form)) return;
    this.switchFrame(true);
    HTMLFormElement.prototype.submit.call(form);
    this.trigger("form:submit", { ...this.paymentModel });
  }

  private switchFrame(isOpen: boolean): void {
    const frame = [this.find(FRAME), this.find("#paypal_leave")];
    const page = [this.find("#paymentConditionContainer"), this.find("#billing_information_container:not(:empty)")];
    this.KIV.TM.updateVisibility(isOpen ? { show: frame, hide: page } : { show: page, hide: frame });
  }

  private onLoaded(frame: EventTarget | null): void {
    // PayPal's own pages cannot be looked into.
    const address = (frame as HTMLIFrameElement).contentDocument?.URL ?? "";
    const end = (["success", "close"] as const).find((each) => address.startsWith(endAddress(each)));
    if (!end) return;
    this.switchFrame(false);
    this.trigger("form:iframe:submit", end);
  }
}

export default {
  ProviderView: { View: PaypalProView },
  ProviderUtilities: paypalUtilities,
} satisfies ProviderModule;
