import { parseAddress } from "./web-address.ts";

/** Schemes that run or read something, or that are no app's: none of them may be taken for the way back to an app. */
const FORBIDDEN = ["javascript", "data", "vbscript", "blob", "file", "about", "http", "https"];

/** Whether a text from outside can be the scheme of a phone app. */
export const isAppScheme = (scheme: unknown): scheme is string =>
  typeof scheme === "string" && /^[a-z][a-z0-9+.-]*$/i.test(scheme) && !FORBIDDEN.includes(scheme.toLowerCase());

export const isWebAddress = (address: unknown): address is string =>
  typeof address === "string" && /^https?:\/\//i.test(address) && parseAddress(address) !== undefined;

/** Whether the page may move to an address that it was given: a web page, or a phone app. */
export function isReturnAddress(address: unknown): address is string {
  if (isWebAddress(address)) return true;
  const [scheme, rest] = String(address ?? "").split("://");
  return rest !== undefined && isAppScheme(scheme);
}
