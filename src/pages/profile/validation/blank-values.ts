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

/** The data as a save sends them; a field that is missing stays missing. */
export function parseEmptyData<Data extends Record<string, unknown>>(data: Data): Data {
  const cleared = CLEARED_BY_NULL.filter((name) => isBlank(data[name])).map((name) => [name, "null"]);
  return { ...data, ...Object.fromEntries(cleared) };
}
