import { decodeFormValue } from "./query.ts";
import { escapeRegExp } from "./text.ts";

/**
 * Sets a parameter of a URL. Removes the parameter if the value is missing, false, 0 or empty. Does not encode the
 * value.
 */
export function updateQuerystringUrlParameter(url: string, key: string, value?: unknown): string {
  const start = url.indexOf("#");
  const [base, fragment] = start < 0 ? [url, ""] : [url.slice(0, start), url.slice(start)];
  return (value ? setUrlParameter(base, key, String(value)) : deleteUrlParameter(base, key)) + fragment;
}

function setUrlParameter(url: string, key: string, value: string): string {
  const parameterPattern = new RegExp(`([?&])${escapeRegExp(key)}=[^&]*`, "i");
  if (parameterPattern.test(url)) return url.replace(parameterPattern, (_, sign: string) => `${sign}${key}=${value}`);
  return `${url}${url.includes("?") ? "&" : "?"}${key}=${value}`;
}

function deleteUrlParameter(url: string, key: string): string {
  const rest = url.replace(new RegExp(`[?&]${escapeRegExp(key)}=[^&]*`, "i"), "").replace(/\?$/, "");
  return rest.includes("?") ? rest : rest.replace("&", "?");
}

export function removeParameterFromUrl(url: string, key: string): string {
  const name = escapeRegExp(key);
  return url.replace(new RegExp(`[?&]${name}=[^&#]*(#.*)?$`), "$1").replace(new RegExp(`([?&])${name}=[^&#]*&`), "$1");
}

/** Returns a parameter of a URL: null if it is missing, and an empty text if it has no value. */
export function getParameterByName(key: string, url: string = location.href): string | null {
  const match = new RegExp(`[?&]${escapeRegExp(key)}(?:=([^&#]*)|&|#|$)`).exec(url);
  return match && decodeFormValue(match[1] ?? "");
}
