import { isSafeExternalUrl, loadExternalScript } from "../../payment-method-script.ts";
import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { isBillingFormShown } from "../../view/billing-address.ts";
import { FORM_POST_UTILITIES } from "../without-card-editor/form-post-view.ts";
import { ProviderScriptView } from "../without-card-editor/provider-script-view.ts";
import { refetchPayment } from "../without-card-editor/refetch-payment.ts";
import "./getnet.hbs";

type GetnetData = Record<string, string | number | null | undefined>;

interface GetnetPayableRecord extends PayableRecord {
  getnet_data?: GetnetData | null;
}

const CHECKOUT_SCRIPT_ID = "qv-js-getnet-sdk";
const CHECKOUT_ELEMENT_ID = "getnet-checkout";
const OPEN_BUTTON_CLASS = "js-getnet-continue";

const CHECKOUT_RESULTS = ["success", "error", "close"] as const;
type CheckoutResult = (typeof CHECKOUT_RESULTS)[number];

/**
 * Names of the data that the provider's script reads from its own element, as `data-getnet-…` attributes with dashes.
 */
const SCRIPT_ATTRIBUTE_NAMES =
  "sellerid token amount customerid orderid payment_methods_disabled customer_first_name customer_last_name customer_document_type customer_document_number customer_email customer_phone_number customer_address_street customer_address_street_number customer_address_neighborhood customer_address_city customer_address_state customer_address_zipcode customer_country disable_shipping_address items url_callback shipping_address installments pre_authorization_credit delayed".split(
    " ",
  );

/** Returns the result that the checkout reports, as text or in an object. Returns undefined for other messages. */
export function parseCheckoutResult(data: unknown): CheckoutResult | undefined {
  const status = typeof data === "object" && data !== null && "status" in data ? data.status : data;
  return CHECKOUT_RESULTS.find((result) => result === status);
}

/**
 * The provider's checkout, which opens above the page. The checkout sends the payment to the platform and reports the
 * result to the page.
 */
class GetnetView extends ProviderScriptView {
  override template = "getnet";
  private stopListening = () => {};

  protected async open(): Promise<void> {
    const { KIV } = this;
    const model = isBillingFormShown(KIV)
      ? (await refetchPayment(KIV, this.options))?.payment_model
      : this.paymentModel;
    if (this.isDestroyed) return;
    if (model) await this.loadGetnetSDK((model.getnet_data ?? {}) as GetnetData);
    else this.showHiddenElements();
  }

  private async loadGetnetSDK(data: GetnetData): Promise<void> {
    this.removeCheckout();
    const scriptUrl = String(data.src ?? "");
    if (!isSafeExternalUrl(this.KIV, scriptUrl)) {
      this.trigger("form:iframe:submit", "error");
      return;
    }
    const listener = ({ origin, data: message }: MessageEvent) => {
      const result = origin === scriptUrl.replace("/loader.js", "") ? parseCheckoutResult(message) : undefined;
      if (result) this.end(result);
    };
    window.addEventListener("message", listener);
    this.stopListening = () => window.removeEventListener("message", listener);
    const attributes = Object.fromEntries(
      SCRIPT_ATTRIBUTE_NAMES.map((name) => [`data-getnet-${name.replaceAll("_", "-")}`, String(data[name] ?? "")]),
    );
    await loadExternalScript(this.KIV, scriptUrl, {
      id: CHECKOUT_SCRIPT_ID,
      "data-getnet-button-class": OPEN_BUTTON_CLASS,
      ...attributes,
    });
    if (this.isDestroyed) return;
    this.trigger("payment:handOver");
    this.find(`.${OPEN_BUTTON_CLASS}`)?.click();
  }

  private end(result: CheckoutResult): void {
    // Restores scrolling, because the checkout has locked the page.
    document.body.style.position = "relative";
    this.removeCheckout();
    this.showHiddenElements();
    this.trigger("form:iframe:submit", result);
  }

  /** Removes the previous checkout, so that it cannot report a second result. */
  private removeCheckout(): void {
    this.stopListening();
    for (const id of [CHECKOUT_SCRIPT_ID, CHECKOUT_ELEMENT_ID]) document.getElementById(id)?.remove();
    // Replaces the button by a copy without the removed script's event listeners.
    const button = this.find(`.${OPEN_BUTTON_CLASS}`);
    button?.replaceWith(button.cloneNode(true));
  }

  protected override close(): void {
    this.removeCheckout();
  }

  override onDestroy(): void {
    this.removeCheckout();
  }
}

export default {
  ProviderView: { View: GetnetView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    completePaymentModel: (_KIV, model, { getnet_data }: GetnetPayableRecord) => ({ ...model, getnet_data }),
  },
} satisfies ProviderModule;
