import type { Kiv } from "../../core/kiv.ts";
import { type ExternalScript, loadConfiguredScript } from "../../services/external-script.ts";

export { isSafeExternalUrl, loadExternalScript } from "../../services/external-script.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /**
     * URLs that replace the public ones of the providers' scripts and styles. The keys are payment methods, or parts
     * of them such as `braintree-paypal` and `adyen-styles`.
     */
    paymentScripts: Record<string, ExternalScript | undefined>;
  }
}

/** Loads a payment method's script from the URL in the clinic's settings, or from the provider's public URL. */
export const loadPaymentMethodScript = (
  KIV: Kiv,
  method: string,
  defaultUrl: string,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> =>
  loadConfiguredScript(
    KIV,
    KIV.config.getInstanceConfig("paymentScripts")?.[method] ?? { src: defaultUrl },
    attributes,
  );
