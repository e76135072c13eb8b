import { parseUrl } from "./parse-url.ts";

/** Schemes that run code, read files or belong to no app. A return URL must not use them. */
const FORBIDDEN_SCHEMES = ["javascript", "data", "vbscript", "blob", "file", "about", "http", "https"];

/** Whether a text from outside can be the scheme of a phone app. */
export const isAppScheme = (scheme: unknown): scheme is string =>
  typeof scheme === "string" &&
  /^[a-z][a-z0-9+.-]*$/i.test(scheme) &&
  !FORBIDDEN_SCHEMES.includes(scheme.toLowerCase());

export const isWebUrl = (address: unknown): address is string =>
  typeof address === "string" && /^https?:\/\//i.test(address) && parseUrl(address) !== undefined;

/** Whether the app may open a URL that it was given to return to: a web page or a phone app. */
export function isReturnUrl(address: unknown): address is string {
  if (isWebUrl(address)) return true;
  const [scheme, rest] = String(address ?? "").split("://");
  return rest !== undefined && isAppScheme(scheme);
}
