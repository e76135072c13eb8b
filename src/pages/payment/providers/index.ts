import type { Kiv } from "../../../core/kiv.ts";
import { loadPagePhrases } from "../../../phrases/translator.ts";
import type { ProviderModule } from "../contract.ts";
import type { PaymentData } from "../model.ts";

/**
 * Each folder is named after its payment method. A new one also needs its line in `services/payment-methods.ts`, where the
 * rest of the app looks whether it can offer a payment.
 */
const modules = import.meta.glob<ProviderModule>("./*/index.ts", { import: "default" });

const sameProvider: Record<string, string | undefined> = { conekta: "conektaHosted" };

function folderOf(method: string, payment_data: PaymentData | null | undefined): string {
  if (method === "paypal") return payment_data?.data_3 === "standard" ? "paypal-standard" : "paypal-pro";
  return sameProvider[method] ?? method;
}

/** The code of the provider for a payment method, loaded when first needed; nothing for a method without one. */
export async function loadProvider(
  KIV: Kiv,
  method: string | null | undefined,
  payment_data?: PaymentData | null,
): Promise<ProviderModule | undefined> {
  const path = `./${folderOf(method ?? "", payment_data)}/index.ts`;
  const load = Object.hasOwn(modules, path) ? modules[path] : undefined;
  if (!load) return undefined;
  // The profile shows a provider too, and does not have the texts of the payment pages.
  const [provider] = await Promise.all([KIV.retryLoad(load), KIV.retryLoad(() => loadPagePhrases("payment"))]);
  return provider;
}
