/** Returns the text unchanged if it cannot be decoded, so that a damaged URL does not stop the app. */
function decodeIfPossible(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export const decodeFormValue = (text: string): string => decodeIfPossible(text.replace(/\+/g, " "));

export function parseQueryString(query: string): Record<string, string>;
export function parseQueryString(query: string, keepKeysWithoutValue: boolean): Record<string, string | undefined>;
export function parseQueryString(query: string, keepKeysWithoutValue = false): Record<string, string | undefined> {
  if (typeof query !== "string") throw new TypeError("The parameter has to be string");
  const pairs = query
    .split("&")
    .filter((piece) => piece !== "")
    .map((piece): [string, string | undefined] => {
      const [key = "", value] = piece.split("=");
      return [key, value === undefined ? undefined : decodeFormValue(value)];
    });
  return Object.fromEntries(pairs.filter(([, value]) => value !== undefined || keepKeysWithoutValue));
}

export function existParamInQueryString(query: string, key: string): boolean {
  return Object.hasOwn(parseQueryString(query, true), key);
}

export function objectToQueryString(record: Record<string, unknown>): string {
  return Object.entries(record)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
    .join("&");
}

function flattenQueryValue(name: string, value: unknown): [string, string][] {
  if (value === null || value === undefined) return [[name, ""]];
  if (typeof value !== "object") return [[name, String(value)]];
  if (Array.isArray(value)) {
    // Adds the index to objects in a list. Otherwise the platform would read each of their members as a separate item.
    return value.flatMap((item: unknown, position) =>
      flattenQueryValue(`${name}[${typeof item === "object" && item !== null ? position : ""}]`, item),
    );
  }
  return Object.entries(value).flatMap(([key, member]) => flattenQueryValue(`${name}[${key}]`, member));
}

/**
 * Encodes data in the format that the platform expects: nested members in brackets, spaces as "+", and missing values
 * as empty texts.
 */
export function encodePlatformQuery(data: Record<string, unknown>): string {
  const pairs = Object.entries(data).flatMap(([name, value]) => flattenQueryValue(name, value));
  return new URLSearchParams(pairs).toString();
}

/** Encodes a query as one segment of a route. */
export function encodeQuery(text: string): string {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a string");
  return encodeURIComponent(text.replaceAll("%", "{PERCENT}").replaceAll("'", "{SINGLE_QUOTE}"));
}

export function decodeQuery(text: string): string {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a String");
  return decodeIfPossible(text).replaceAll("{PERCENT}", "%").replaceAll("{SINGLE_QUOTE}", "'");
}

/**
 * Selects this patient in the route's query, so that the patient stays selected on other pages and after a reload. An
 * empty id removes the patient. Returns a route without a query unchanged.
 */
export const getRouteWithPatient = (route: string, userid: string | number | null): string =>
  getRouteWithCriterion(route, "userid", userid || null);

/**
 * Returns the route with a new value for one criterion in its query. Null removes the criterion. Returns a route
 * without a query unchanged.
 */
export function getRouteWithCriterion(route: string, name: string, value: string | number | null): string {
  return route.replace(/(\/query\/)([^/]*)/, (_, start: string, segment: string) => {
    const criteria = decodeQuery(segment)
      .split("&")
      .filter((pair) => pair !== "" && !pair.startsWith(`${name}=`));
    if (value !== null) criteria.push(`${name}=${encodeURIComponent(value)}`);
    return start + encodeQuery(criteria.join("&"));
  });
}
