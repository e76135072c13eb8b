import type { ProviderModule } from "../../provider-contract.ts";
import type { ProviderResult } from "../../result-handlers/result-handlers.ts";
import { FormPostView } from "../without-card-editor/form-post-view.ts";
import { PAYPAL_UTILITIES } from "../without-card-editor/paypal-utilities.ts";
import "./paypal_pro.css";
import "./paypal_pro.hbs";

const FRAME_SELECTOR = "#paypal_hss_iframe";

/**
 * Returns the URL of an empty page that PayPal opens in the frame after the payment. The URL contains the result, which
 * the payment page reads.
 */
const getFrameReturnUrl = (result: ProviderResult): string =>
  new URL(`payment-end.html?${result}`, window.location.href).href;

/** PayPal's card page in a frame. Meanwhile, the app polls the platform for the payment. */
class PaypalProView extends FormPostView {
  override template = "paypal_pro";
  protected readonly formId = "paypalProForm";

  /**
   * Adds return URLs that open an empty page in the frame after the payment. Otherwise a page of the app or clinic
   * would open inside the frame.
   */
  override serializeData() {
    return {
      ...super.serializeData(),
      return: getFrameReturnUrl("success"),
      cancel_return: getFrameReturnUrl("close"),
    };
  }

  override onRender(): void {
    super.onRender();
    this.find<HTMLIFrameElement>(FRAME_SELECTOR)?.addEventListener("load", ({ target }) =>
      this.handleFrameLoad(target),
    );
  }

  override async submitClicked(): Promise<void> {
    const { form } = this;
    if (!(await this.prepareForPayment()) || !form || !this.checkProviderUrl(form)) return;
    this.toggleFrame(true);
    HTMLFormElement.prototype.submit.call(form);
    this.trigger("form:submit", { ...this.paymentModel });
  }

  private toggleFrame(isOpen: boolean): void {
    const frame = [this.find(FRAME_SELECTOR), this.find("#paypal_leave")];
    const page = [this.find("#paymentConditionContainer"), this.find("#billing_information_container:not(:empty)")];
    this.KIV.TM.updateVisibility(isOpen ? { show: frame, hide: page } : { show: page, hide: frame });
  }

  private handleFrameLoad(frameElement: EventTarget | null): void {
    // The URL is empty while the frame shows PayPal's pages, because the browser blocks access to them.
    const frameUrl = (frameElement as HTMLIFrameElement).contentDocument?.URL ?? "";
    const result = (["success", "close"] as const).find((candidate) =>
      frameUrl.startsWith(getFrameReturnUrl(candidate)),
    );
    if (!result) return;
    this.toggleFrame(false);
    this.trigger("form:iframe:submit", result);
  }
}

export default {
  ProviderView: { View: PaypalProView },
  ProviderUtilities: PAYPAL_UTILITIES,
} satisfies ProviderModule;
