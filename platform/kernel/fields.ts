import qs from "qs";

/**
 * A record whose values have unknown types, such as the parsed query or body of a request. A form has only texts,
 * nested records and lists; JSON also has numbers and booleans.
 */
export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const toText = (value: unknown): string =>
  typeof value === "string" ? value : typeof value === "number" || typeof value === "boolean" ? String(value) : "";

export const toInteger = (value: unknown): number => Number.parseInt(toText(value), 10) || 0;

export const isFlagOn = (value: unknown): boolean =>
  !["", "0", "false", "null", "undefined"].includes(toText(value).trim());

/** Converts a list, numbered fields or a single value to a list without empty values. */
export const toItemList = (value: unknown): unknown[] => {
  const items = Array.isArray(value) ? value : isRecord(value) ? Object.values(value) : [value];
  return items.filter((item) => isRecord(item) || toText(item) !== "");
};

export const toTextList = (value: unknown): string[] => toItemList(value).map(toText);

const options: qs.IParseOptions<qs.BooleanOptional> = { arrayLimit: 1000, parameterLimit: 20_000, depth: 10 };

export const parseForm = (encoded: string): Fields => ({ ...qs.parse(encoded, options) });

/**
 * Parses a form-encoded or JSON body. The first character decides, because the declared content type is not always
 * right.
 */
export const parseBody = (body: string): Fields => {
  const trimmedBody = body.trim();
  if (!/^[[{]/.test(trimmedBody)) return parseForm(trimmedBody);
  const parsed: unknown = JSON.parse(trimmedBody);
  return isRecord(parsed) || Array.isArray(parsed) ? { ...parsed } : {};
};
