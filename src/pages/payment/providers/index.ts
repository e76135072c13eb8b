import type { Kiv } from "../../../core/kiv.ts";
import { loadPageTranslations } from "../../../translations/translator.ts";
import type { PaymentProviderSettings } from "../payment-types.ts";
import type { ProviderModule } from "../provider-contract.ts";

/**
 * Functions that load the code of each payment method. The folder has the method's name, apart from the exceptions in
 * `getProviderFolder`. Add new methods to `services/payment-methods.ts` too, because the rest of the app checks there
 * which payments it can offer.
 */
const providerModuleLoaders = import.meta.glob<ProviderModule>("./*/index.ts", { import: "default" });

const FOLDER_BY_METHOD: Record<string, string | undefined> = { conekta: "conektaHosted" };

function getProviderFolder(method: string, payment_data: PaymentProviderSettings | null | undefined): string {
  if (method === "paypal") return payment_data?.data_3 === "standard" ? "paypal-standard" : "paypal-pro";
  return FOLDER_BY_METHOD[method] ?? method;
}

/** Loads the provider's code for a payment method. Returns undefined for a method without a provider. */
export async function loadProvider(
  KIV: Kiv,
  method: string | null | undefined,
  payment_data?: PaymentProviderSettings | null,
): Promise<ProviderModule | undefined> {
  const path = `./${getProviderFolder(method ?? "", payment_data)}/index.ts`;
  const load = Object.hasOwn(providerModuleLoaders, path) ? providerModuleLoaders[path] : undefined;
  if (!load) return undefined;
  // Loads the translations too, because the profile shows providers without loading the payment pages.
  const [provider] = await Promise.all([KIV.retryLoad(load), KIV.retryLoad(() => loadPageTranslations("payment"))]);
  return provider;
}
