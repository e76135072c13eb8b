import type { Kiv } from "../../core/kiv.ts";
import { encodeAddress } from "../../screen/index.ts";
import {
  createHiddenForm,
  externalLinkProtocolValidator,
  handleSSOFormRedirection,
} from "../../services/form-posting.ts";
import { decodeQuery } from "../../utilities/query.ts";

/** Fields in the order in which the identity provider wants them. */
export type SsoParameters = { key: string; value: string }[];

export function handleSSOPostRedirection(KIV: Kiv, url: string, params: SsoParameters): void {
  const address = externalLinkProtocolValidator(KIV, url);
  if (!address) return;
  const fields = params.map(({ key, value }): [string, string] => [key, value]);
  handleSSOFormRedirection(KIV, createHiddenForm("loginWithSSOForm", encodeAddress(address), fields));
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
