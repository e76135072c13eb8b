import type { Kiv } from "../core/kiv.ts";
import { isWebUrl } from "../utilities/url-checks.ts";

/** The URL of an external service's script. `integrity` is the script's digest, if its version is fixed. */
export interface ExternalScript {
  src?: string;
  integrity?: string;
}

/**
 * Whether the URL uses https, because patients' data is sent there. On a developer's computer, http is allowed, too.
 */
export function isSafeExternalUrl(KIV: Kiv, url: unknown): url is string {
  return isWebUrl(url) && (new URL(url).protocol === "https:" || KIV.config.isLocalHost());
}

/** After this time, loading fails. Otherwise the user would wait forever if the service does not respond. */
const LOAD_TIMEOUT_MS = 30_000;

/** Loads the script of an external service. Rejects if the URL is missing or unsafe, or if loading fails. */
export function loadExternalScript(
  KIV: Kiv,
  url: unknown,
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> {
  if (!isSafeExternalUrl(KIV, url)) return Promise.reject(new Error("The script has no safe address"));
  const script = document.createElement("script");
  for (const [name, value] of Object.entries({ ...attributes, src: url })) script.setAttribute(name, value);
  return new Promise((resolve, reject) => {
    const fail = () => {
      clearTimeout(timer);
      script.remove();
      reject(new Error("The script did not arrive"));
    };
    const timer = setTimeout(fail, LOAD_TIMEOUT_MS);
    script.addEventListener("load", () => {
      clearTimeout(timer);
      resolve(script);
    });
    script.addEventListener("error", fail);
    document.body.append(script);
  });
}

/**
 * Loads the script from a clinic's or provider's configuration. If `integrity` is set, the browser only runs a script
 * with this digest.
 */
export const loadConfiguredScript = (
  KIV: Kiv,
  { src, integrity }: ExternalScript = {},
  attributes: Record<string, string> = {},
): Promise<HTMLScriptElement> =>
  loadExternalScript(KIV, src, { ...attributes, ...(integrity && { integrity, crossorigin: "anonymous" }) });
