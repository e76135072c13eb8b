import type { Kiv } from "../core/kiv.ts";
import {
  createHiddenFormInput,
  externalLinkProtocolValidator,
  handleSSOFormRedirection,
} from "../utilities/form-post.ts";
import { decodeQuery } from "../utilities/query.ts";

/** Fields in the order in which the identity provider wants them. */
export type SsoParameters = { key: string; value: string }[];

/** Encodes what an address may not hold; escapes that it already has stay as they are. */
export const encodeAddress = (address: string): string => encodeURI(address).replace(/%25(?=[0-9a-f]{2})/gi, "%");

export function handleSSOPostRedirection(KIV: Kiv, url: string, params: SsoParameters): void {
  const address = externalLinkProtocolValidator(KIV, url);
  if (!address) return;
  const form = document.createElement("form");
  form.setAttribute("method", "post");
  form.setAttribute("id", "loginWithSSOForm");
  form.setAttribute("action", encodeAddress(address));
  form.append(...params.map(({ key, value }) => createHiddenFormInput(key, value)));
  document.body.append(form);
  handleSSOFormRedirection(KIV, form);
}

const isParameter = (item: unknown): item is SsoParameters[number] =>
  typeof item === "object" &&
  item !== null &&
  "key" in item &&
  "value" in item &&
  typeof item.key === "string" &&
  typeof item.value === "string";

/** What the phone app wrote into the route; nothing when it cannot be read. */
export function readSsoRoute(url: string | null, params: string | null) {
  try {
    const list: unknown = JSON.parse(decodeQuery(params ?? ""));
    if (url && Array.isArray(list) && list.every(isParameter)) return { url: decodeQuery(url), params: list };
  } catch {
    // Falls through: a broken link must post nothing.
  }
  return undefined;
}
