import { decodeFormValue } from "./query.ts";
import { escapePattern } from "./text.ts";

/** Sets a parameter, or removes it when the value is missing, false, 0 or empty. Nothing is encoded. */
export function updateQuerystringUrlParameter(address: string, key: string, value?: unknown): string {
  const start = address.indexOf("#");
  const [base, fragment] = start < 0 ? [address, ""] : [address.slice(0, start), address.slice(start)];
  return (value ? withParameter(base, key, String(value)) : withoutParameter(base, key)) + fragment;
}

function withParameter(address: string, key: string, value: string): string {
  const present = new RegExp(`([?&])${escapePattern(key)}=[^&]*`, "i");
  if (present.test(address)) return address.replace(present, (_, sign: string) => `${sign}${key}=${value}`);
  return `${address}${address.includes("?") ? "&" : "?"}${key}=${value}`;
}

function withoutParameter(address: string, key: string): string {
  const rest = address.replace(new RegExp(`[?&]${escapePattern(key)}=[^&]*`, "i"), "").replace(/\?$/, "");
  return rest.includes("?") ? rest : rest.replace("&", "?");
}

export function removeParameterFromUrl(address: string, key: string): string {
  const name = escapePattern(key);
  return address
    .replace(new RegExp(`[?&]${name}=[^&#]*(#.*)?$`), "$1")
    .replace(new RegExp(`([?&])${name}=[^&#]*&`), "$1");
}

/** Null when the address lacks the key, an empty text when the key has no value. */
export function getParameterByName(key: string, address: string = location.href): string | null {
  const found = new RegExp(`[?&]${escapePattern(key)}(?:=([^&#]*)|&|#|$)`).exec(address);
  return found && decodeFormValue(found[1] ?? "");
}
