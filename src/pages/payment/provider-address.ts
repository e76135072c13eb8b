import type { Kiv } from "../../core/kiv.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Where the providers' scripts are, by payment method, with the digest of a version that never changes. */
    paymentScripts: Record<string, { src?: string; integrity?: string } | undefined>;
  }
}

/** Card data go to providers over https only. A developer's platform on this computer has none. */
export function isProviderAddress(KIV: Kiv, address: unknown): address is string {
  if (typeof address !== "string" || !URL.canParse(address)) return false;
  const { protocol } = new URL(address);
  return protocol === "https:" || (protocol === "http:" && KIV.config.isLocalHost());
}

/** A patient should not wait longer for a form in which nothing happens. */
const PATIENCE = 30_000;

/** Loads a provider's script; rejects when its address is missing or not safe, or when it does not arrive. */
export function loadProviderScript(
  KIV: Kiv,
  address: unknown,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> {
  if (!isProviderAddress(KIV, address)) return Promise.reject(new Error("The payment script has no safe address"));
  const script = document.createElement("script");
  for (const [name, value] of Object.entries({ ...attributes, src: address })) script.setAttribute(name, value);
  return new Promise((resolve, reject) => {
    const fail = () => {
      clearTimeout(timer);
      script.remove();
      reject(new Error("The payment script did not arrive"));
    };
    const timer = setTimeout(fail, PATIENCE);
    script.addEventListener("load", () => {
      clearTimeout(timer);
      resolve(script);
    });
    script.addEventListener("error", fail);
    document.body.append(script);
  });
}

/** The script of a payment method at the address that the clinic's settings name, else where its maker publishes it. */
export function loadMethodScript(
  KIV: Kiv,
  method: string,
  published?: string,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> {
  const { src, integrity } = KIV.config.getInstanceConfig("paymentScripts")?.[method] ?? { src: published };
  return loadProviderScript(KIV, src, { ...attributes, ...(integrity && { integrity, crossorigin: "anonymous" }) });
}
