/** For these fields the platform ignores an empty text, and clears the value only if it gets "null". */
const FIELDS_CLEARED_BY_NULL = [
  "idtype",
  "idnumber",
  "otherphone",
  "payment_method",
  "social_name",
  "subscription",
  "street_number",
];

const isBlank = (value: unknown) => typeof value === "string" && !value.trim();

/** Leaves out blank values, so that they do not overwrite data in an existing record. */
export const removeBlankValues = <Data extends Record<string, unknown>>(data: Data): Partial<Data> =>
  Object.fromEntries(Object.entries(data).filter(([, value]) => !isBlank(value))) as Partial<Data>;

/** Replaces blank values by "null" where the platform needs that. Does not add missing fields. */
export function parseEmptyData<Data extends Record<string, unknown>>(data: Data): Data {
  const clearedEntries = FIELDS_CLEARED_BY_NULL.filter((name) => isBlank(data[name])).map((name) => [name, "null"]);
  return { ...data, ...Object.fromEntries(clearedEntries) };
}
