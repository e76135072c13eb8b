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

/** Loads a provider's script; rejects when its address is missing or not safe, or when it does not arrive. */
export function loadProviderScript(KIV: Kiv, address: unknown, integrity?: string): Promise<HTMLScriptElement> {
  if (!isProviderAddress(KIV, address)) return Promise.reject(new Error("The payment script has no safe address"));
  const script = document.createElement("script");
  script.src = address;
  if (integrity) Object.assign(script, { integrity, crossOrigin: "anonymous" });
  return new Promise((resolve, reject) => {
    script.addEventListener("load", () => resolve(script));
    script.addEventListener("error", () => {
      script.remove();
      reject(new Error("The payment script did not arrive"));
    });
    document.body.append(script);
  });
}

/** The script of a payment method at the address that the clinic's settings name. */
export function loadMethodScript(KIV: Kiv, method: string): Promise<HTMLScriptElement> {
  const { src, integrity } = KIV.config.getInstanceConfig("paymentScripts")?.[method] ?? {};
  return loadProviderScript(KIV, src, integrity);
}
