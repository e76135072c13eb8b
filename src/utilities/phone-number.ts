/** The fewest digits that a mobile number can have. */
export const MIN_MOBILE_DIGITS = 7;

/** Spaces, dashes and invisible characters that copied numbers contain. */
const SEPARATOR_PATTERN = /[\s\p{Cf}\p{Pd}\u2212./]/gu;
/** The "(0)" after a country code, which is only dialled inside the country. Italian numbers keep their zero. */
const TRUNK_ZERO_PATTERN = /^\(?(\+|00)(?!39)(\d{1,3})\)?\(0\)/;
/** The beginning of a "(0)" after a country code, while the user is still typing. */
const PARTIAL_TRUNK_ZERO_PATTERN = /^(\+|00)\d{1,3}\(0?$/;

/** Returns the number without separators, or undefined if the text is not a phone number. */
export function parsePhoneNumber(typed: string): string | undefined {
  const text = typed
    .replace(SEPARATOR_PATTERN, "")
    .replace(/^tel:?/i, "")
    .replace(TRUNK_ZERO_PATTERN, "$1$2");
  if (PARTIAL_TRUNK_ZERO_PATTERN.test(text)) return text;
  const number = text.replace(/[()]/g, "");
  return /^[\d+]*$/.test(number) ? number : undefined;
}

/** Numbers without a country code belong to the clinic's country. */
export const hasCountryCode = (number: string): boolean => /^(\+|00)/.test(number);

export const isCompleteMobileNumber = (number: string): boolean =>
  number.replace(/\D/g, "").length >= MIN_MOBILE_DIGITS;

/** Compares two numbers without separators and country codes. Missing numbers are never the same. */
export function isSamePhoneNumber(first: unknown, second: unknown): boolean {
  const [shorter = "", longer = ""] = [first, second]
    .map((number) =>
      String(number ?? "")
        .replace(/\D/g, "")
        .replace(/^0+/, ""),
    )
    .sort((a, b) => a.length - b.length);
  return shorter.length > 5 && longer.endsWith(shorter);
}
