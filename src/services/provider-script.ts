import type { Kiv } from "../core/kiv.ts";
import { isWebAddress } from "../utilities/app-scheme.ts";

/** Where an outside service's script is, with the digest of a version that never changes. */
export interface ProviderScript {
  src?: string;
  integrity?: string;
}

/** What patients tell outside services goes over https only. A developer's platform on this computer has none. */
export function isProviderAddress(KIV: Kiv, address: unknown): address is string {
  return isWebAddress(address) && (new URL(address).protocol === "https:" || KIV.config.isLocalHost());
}

/** A person should not wait longer for a form in which nothing happens. */
const PATIENCE = 30_000;

/** Loads an outside service's script; rejects when its address is missing or not safe, or when it does not arrive. */
export function loadProviderScript(
  KIV: Kiv,
  address: unknown,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> {
  if (!isProviderAddress(KIV, address)) return Promise.reject(new Error("The script has no safe address"));
  const script = document.createElement("script");
  for (const [name, value] of Object.entries({ ...attributes, src: address })) script.setAttribute(name, value);
  return new Promise((resolve, reject) => {
    const fail = () => {
      clearTimeout(timer);
      script.remove();
      reject(new Error("The script did not arrive"));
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

/** The script at its configured address; it runs only when its digest, where one is configured, matches. */
export const loadConfiguredScript = (
  KIV: Kiv,
  { src, integrity }: ProviderScript = {},
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> =>
  loadProviderScript(KIV, src, { ...attributes, ...(integrity && { integrity, crossorigin: "anonymous" }) });
