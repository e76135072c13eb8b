import qs from "qs";

/** What a query or a body held. Values arrive as texts, nested records and lists; JSON brings numbers and booleans. */
export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const text = (value: unknown): string =>
  typeof value === "string" ? value : typeof value === "number" || typeof value === "boolean" ? String(value) : "";

export const whole = (value: unknown): number => Number.parseInt(text(value), 10) || 0;

export const flag = (value: unknown): boolean => !["", "0", "false", "null", "undefined"].includes(text(value).trim());

/** A list, whether it came as one, as numbered fields or as a single value; empty values are no entries. */
export const list = (value: unknown): unknown[] => {
  const items = Array.isArray(value) ? value : isRecord(value) ? Object.values(value) : [value];
  return items.filter((item) => isRecord(item) || text(item) !== "");
};

export const texts = (value: unknown): string[] => list(value).map(text);

const options: qs.IParseOptions<qs.BooleanOptional> = { arrayLimit: 1000, parameterLimit: 20_000, depth: 10 };

export const parseForm = (encoded: string): Fields => ({ ...qs.parse(encoded, options) });

/** Bodies come form-encoded or as JSON; the declared type is not always right, so the first character decides. */
export const parseBody = (body: string): Fields => {
  const trimmed = body.trim();
  if (!/^[[{]/.test(trimmed)) return parseForm(trimmed);
  const parsed: unknown = JSON.parse(trimmed);
  return isRecord(parsed) || Array.isArray(parsed) ? { ...parsed } : {};
};
