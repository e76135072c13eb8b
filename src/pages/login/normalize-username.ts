/** Matches the "00" of "0039…" numbers. Identity numbers may also start with zeros, but are shorter. */
const INTERNATIONAL_PREFIX_PATTERN = /^00(?=[1-9]\d{9})(?=\d+$)/;

/** Trims the typed username, and changes "0039…" to "+39…", the format of phone numbers in accounts. */
export function normalizeUsername(typed: string): string {
  const digits = typed.replace(/\W/g, "");
  return INTERNATIONAL_PREFIX_PATTERN.test(digits) ? digits.replace(INTERNATIONAL_PREFIX_PATTERN, "+") : typed.trim();
}
