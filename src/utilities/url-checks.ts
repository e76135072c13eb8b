import { parseUrl } from "./parse-url.ts";

/** Schemes that cannot belong to a phone app: they run code, read files or open web pages. */
const BROWSER_URL_SCHEMES = ["javascript", "data", "vbscript", "blob", "file", "about", "http", "https"];

/** Whether the value can be the URL scheme of a phone app. */
export const isAppScheme = (scheme: unknown): scheme is string =>
  typeof scheme === "string" &&
  /^[a-z][a-z0-9+.-]*$/i.test(scheme) &&
  !BROWSER_URL_SCHEMES.includes(scheme.toLowerCase());

export const isWebUrl = (url: unknown): url is string =>
  typeof url === "string" && /^https?:\/\//i.test(url) && parseUrl(url) !== undefined;

/** Whether the value is the URL of a web page or of a phone app. Other URLs could run code or read files. */
export function isWebOrAppUrl(url: unknown): url is string {
  if (isWebUrl(url)) return true;
  const [scheme, rest] = String(url ?? "").split("://");
  return rest !== undefined && isAppScheme(scheme);
}
