import type { Kiv } from "../../../../core/kiv.ts";
import { isProviderAddress, loadMethodScript } from "../../provider-address.ts";

/** What this app uses of the provider's payment form. */

export interface DropInState {
  data: { paymentMethod?: { type?: string }; [field: string]: unknown };
}

export interface DropIn {
  mount(selector: string): unknown;
  /** Goes on with what the platform says is missing, such as a question of the bank. */
  handleAction(action: unknown): void;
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

const PUBLISHED = "https://checkoutshopper-live.adyen.com/checkoutshopper/sdk/3.3.0/adyen";

function loadStyles(KIV: Kiv): void {
  const address = KIV.config.getInstanceConfig("paymentScripts")?.["adyen-styles"]?.src ?? `${PUBLISHED}.css`;
  if (!isProviderAddress(KIV, address) || document.querySelector(`link[href="${CSS.escape(address)}"]`)) return;
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href: address });
  document.head.append(link);
}

export async function createDropIn(KIV: Kiv, configuration: unknown, options: DropInOptions): Promise<DropIn> {
  loadStyles(KIV);
  if (!window.AdyenCheckout) await loadMethodScript(KIV, "adyen", `${PUBLISHED}.js`);
  if (!window.AdyenCheckout) throw new Error("The payment form did not start");
  return new window.AdyenCheckout(configuration).create("dropin", options);
}
