import { decodeQuery } from "../../utilities/query.ts";

/** Fields in the order in which the identity provider wants them. */
export type SsoParameters = { key: string; value: string }[];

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
