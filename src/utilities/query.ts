/** A malformed percent sequence in an address must not stop the app: such a text stays as it was written. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export const decodeFormValue = (text: string): string => decoded(text.replace(/\+/g, " "));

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

function formPairs(name: string, value: unknown): [string, string][] {
  if (value === null || value === undefined) return [[name, ""]];
  if (typeof value !== "object") return [[name, String(value)]];
  if (Array.isArray(value)) {
    // Numbered when nested, or the platform would take every member of a record for a list item of its own.
    return value.flatMap((item: unknown, position) =>
      formPairs(`${name}[${typeof item === "object" && item !== null ? position : ""}]`, item),
    );
  }
  return Object.entries(value).flatMap(([key, member]) => formPairs(`${name}[${key}]`, member));
}

/** Request data as the platform reads it: nested members in brackets, blanks as "+", nothing as an empty value. */
export function encodeFormData(data: Record<string, unknown>): string {
  const pairs = Object.entries(data).flatMap(([name, value]) => formPairs(name, value));
  return new URLSearchParams(pairs).toString();
}

/** Makes a query text safe inside a hash route, which the browser decodes once by itself. */
export function encodeQuery(text: string): string {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a string");
  return encodeURIComponent(text.replaceAll("%", "{PERCENT}").replaceAll("'", "{SINGLE_QUOTE}"));
}

export function decodeQuery(text: string): string {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a String");
  return decoded(text).replaceAll("{PERCENT}", "%").replaceAll("{SINGLE_QUOTE}", "'");
}

/**
 * Writes the patient into the search that a route carries, where other pages and a reload find the choice again. The
 * rest of the search stays as it is written, lists included.
 */
export const routeForUser = (route: string, userid: string | number | null): string =>
  routeWith(route, "userid", userid || null);

/** The route with another value of one of its criteria; null takes it out. */
export function routeWith(route: string, name: string, value: string | number | null): string {
  return route.replace(/(\/query\/)([^/]*)/, (_, start: string, segment: string) => {
    const criteria = decodeQuery(segment)
      .split("&")
      .filter((pair) => pair !== "" && !pair.startsWith(`${name}=`));
    if (value !== null) criteria.push(`${name}=${encodeURIComponent(value)}`);
    return start + encodeQuery(criteria.join("&"));
  });
}
