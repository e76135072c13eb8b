import { parseUrl } from "./parse-url.ts";

/** Schemes that run code, read files or belong to no app. A return URL must not use them. */
const FORBIDDEN_SCHEMES = ["javascript", "data", "vbscript", "blob", "file", "about", "http", "https"];

/** Whether a text from outside can be the scheme of a phone app. */
export const isAppScheme = (scheme: unknown): scheme is string =>
  typeof scheme === "string" &&
  /^[a-z][a-z0-9+.-]*$/i.test(scheme) &&
  !FORBIDDEN_SCHEMES.includes(scheme.toLowerCase());

export const isWebUrl = (url: unknown): url is string =>
  typeof url === "string" && /^https?:\/\//i.test(url) && parseUrl(url) !== undefined;

/** Whether the app may open a URL that it was given to return to: a web page or a phone app. */
export function isReturnUrl(url: unknown): url is string {
  if (isWebUrl(url)) return true;
  const [scheme, rest] = String(url ?? "").split("://");
  return rest !== undefined && isAppScheme(scheme);
}
