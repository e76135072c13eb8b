import { decodeQuery } from "../../utilities/query.ts";

/** Parameters for the identity provider, in the order that the provider requires. Sent as form fields or in the URL. */
export type SsoParameters = { key: string; value: string }[];

const isSsoParameter = (item: unknown): item is SsoParameters[number] =>
  typeof item === "object" &&
  item !== null &&
  "key" in item &&
  "value" in item &&
  typeof item.key === "string" &&
  typeof item.value === "string";

/**
 * Parses the URL and parameters that the phone app has written into the route. Returns undefined if they are invalid.
 */
export function parseSsoRoute(url: string | null, params: string | null) {
  try {
    const parameters: unknown = JSON.parse(decodeQuery(params ?? ""));
    if (url && Array.isArray(parameters) && parameters.every(isSsoParameter))
      return { url: decodeQuery(url), params: parameters };
  } catch {
    // Invalid JSON is handled like a missing parameter.
  }
  return undefined;
}
