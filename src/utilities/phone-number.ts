export const MIN_MOBILE_DIGITS = 7;

/** Shorter numbers are extensions or emergency numbers. */
export const MIN_PHONE_DIGITS = 6;
/** The longest international number has 15 digits, and may begin with "00". */
const MAX_PHONE_DIGITS = 17;

/** Spaces, dashes, dots, slashes, and the invisible characters that copied numbers may contain. */
const SEPARATOR_PATTERN = /[\s\p{Cf}\p{Pd}\u2212./]/gu;
/** A country code, such as "+39", "(0039)" or "00 49". */
const COUNTRY_CODE_PATTERN = /^\D*(\+|00)\s*(39|\d{1,3})/;
/**
 * A country code and "(0)", such as "+49(0)". The zero is only dialled inside the country. Italian numbers keep their
 * zero.
 */
const TRUNK_ZERO_PATTERN = /^\(?(\+|00)(?!39)(\d{1,3})\)?\(0\)/;
/** A country code and the beginning of "(0)", while the user is still typing. */
const PARTIAL_TRUNK_ZERO_PATTERN = /^(\+|00)\d{1,3}\(0?$/;

const countDigits = (text: string) => text.replace(/\D/g, "").length;

/**
 * Whether the text contains several numbers, such as "045 800123 / 333 1112223". Does not count the digits of the country
 * code. Otherwise the single number "0039 320/5551234" would look like two numbers, "0039 320" and "5551234".
 */
const hasSeveralNumbers = (text: string) =>
  countDigits(text) > MAX_PHONE_DIGITS ||
  text
    .replace(COUNTRY_CODE_PATTERN, "")
    .split("/")
    .filter((part) => countDigits(part) >= MIN_PHONE_DIGITS).length > 1;

/** Returns the phone number without separators, or undefined if the text is not a single phone number. */
export function parsePhoneDigits(typed: string): string | undefined {
  if (hasSeveralNumbers(typed)) return undefined;
  const text = typed
    .replace(SEPARATOR_PATTERN, "")
    .replace(/^tel:?/i, "")
    .replace(TRUNK_ZERO_PATTERN, "$1$2");
  if (PARTIAL_TRUNK_ZERO_PATTERN.test(text)) return text;
  const number = text.replace(/[()]/g, "");
  return /^[\d+]*$/.test(number) ? number : undefined;
}

/** Whether the number begins with a country code. Otherwise it belongs to the clinic's country. */
export const hasCountryCode = (number: string): boolean => /^(\+|00)/.test(number);

export const isCompleteMobileNumber = (number: string): boolean => countDigits(number) >= MIN_MOBILE_DIGITS;

/**
 * Whether the longer number ends with the shorter one, because only one of them may have a country code. Numbers with
 * fewer than six digits are never the same.
 */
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
