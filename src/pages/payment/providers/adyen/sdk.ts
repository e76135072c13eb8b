import type { Kiv } from "../../../../core/kiv.ts";
import { isSafeExternalUrl, loadPaymentMethodScript } from "../../payment-method-script.ts";

/** The functions of the provider's payment form that the app uses. */

export interface DropInState {
  data: { paymentMethod?: { type?: string }; [field: string]: unknown };
}

export interface DropIn {
  mount(selector: string): unknown;
  /** Continues the payment with the step that the platform has returned, such as a confirmation by the bank. */
  handleAction(action: unknown): void;
  /** Shows the card form again. It disappears when the bank asks the patient. */
  setStatus(status: "ready"): unknown;
}

interface DropInOptions {
  paymentMethodsConfiguration: {
    card: { hasHolderName: boolean; holderNameRequired: boolean; enableStoreDetails: boolean; name: string };
  };
  onSubmit(state: DropInState): void;
  onAdditionalDetails(state: DropInState): void;
  onValidateMerchant(): void;
}

declare global {
  interface Window {
    AdyenCheckout?: new (configuration: unknown) => { create(name: "dropin", options: DropInOptions): DropIn };
  }
}

const DEFAULT_SDK_BASE_URL = "https://checkoutshopper-live.adyen.com/checkoutshopper/sdk/3.3.0/adyen";

function loadAdyenStyles(KIV: Kiv): void {
  const url = KIV.config.getInstanceConfig("paymentScripts")?.["adyen-styles"]?.src ?? `${DEFAULT_SDK_BASE_URL}.css`;
  if (!isSafeExternalUrl(KIV, url) || document.querySelector(`link[href="${CSS.escape(url)}"]`)) return;
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href: url });
  document.head.append(link);
}

export async function createDropIn(KIV: Kiv, configuration: unknown, options: DropInOptions): Promise<DropIn> {
  loadAdyenStyles(KIV);
  if (!window.AdyenCheckout) await loadPaymentMethodScript(KIV, "adyen", `${DEFAULT_SDK_BASE_URL}.js`);
  if (!window.AdyenCheckout) throw new Error("The payment form did not start");
  return new window.AdyenCheckout(configuration).create("dropin", options);
}
