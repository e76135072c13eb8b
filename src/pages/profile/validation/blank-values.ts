/** The platform keeps the old value of these when it is sent an empty text; "null" clears them. */
const CLEARED_BY_NULL = [
  "idtype",
  "idnumber",
  "otherphone",
  "payment_method",
  "social_name",
  "subscription",
  "street_number",
];

const isBlank = (value: unknown) => typeof value === "string" && !value.trim();

/** For a record that may be known already: what nobody was asked, or nobody answered, stays there as it is. */
export const answeredOnly = <Data extends Record<string, unknown>>(data: Data): Partial<Data> =>
  Object.fromEntries(Object.entries(data).filter(([, value]) => !isBlank(value))) as Partial<Data>;

/** The data as a save sends them; a field that is missing stays missing. */
export function parseEmptyData<Data extends Record<string, unknown>>(data: Data): Data {
  const cleared = CLEARED_BY_NULL.filter((name) => isBlank(data[name])).map((name) => [name, "null"]);
  return { ...data, ...Object.fromEntries(cleared) };
}
