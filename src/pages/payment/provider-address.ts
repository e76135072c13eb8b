import type { Kiv } from "../../core/kiv.ts";
import { loadConfiguredScript, type ProviderScript } from "../../services/provider-script.ts";

export { isProviderAddress, loadProviderScript } from "../../services/provider-script.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** By payment method. */
    paymentScripts: Record<string, ProviderScript | undefined>;
  }
}

/** The script of a payment method at the address that the clinic's settings name, else where its maker publishes it. */
export const loadMethodScript = (
  KIV: Kiv,
  method: string,
  published?: string,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> =>
  loadConfiguredScript(KIV, KIV.config.getInstanceConfig("paymentScripts")?.[method] ?? { src: published }, attributes);
