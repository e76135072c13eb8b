/** Nobody could sign in by a shorter mobile number. */
export const MOBILE_DIGITS = 7;

/** Numbers are copied with all kinds of separators and dashes, and with marks that nobody sees. */
const BETWEEN_DIGITS = /[\s\p{Cf}\p{Pd}\u2212./]/gu;
/** Dialled within the country only. Italian numbers keep their zero everywhere. */
const INNER_ZERO = /^\(?(\+|00)(?!39)(\d{1,3})\)?\(0\)/;
/** Typed by hand, it comes one sign after the other. */
const INNER_ZERO_BEGUN = /^(\+|00)\d{1,3}\(0?$/;

/** A number as it is written to the clinic; undefined for other text. */
export function readPhoneNumber(typed: string): string | undefined {
  const text = typed
    .replace(BETWEEN_DIGITS, "")
    .replace(/^tel:?/i, "")
    .replace(INNER_ZERO, "$1$2");
  if (INNER_ZERO_BEGUN.test(text)) return text;
  const number = text.replace(/[()]/g, "");
  return /^[\d+]*$/.test(number) ? number : undefined;
}

/** Any other is dialled as one of the clinic's country. */
export const hasCountryCode = (number: string): boolean => /^(\+|00)/.test(number);

export const isWholeMobileNumber = (number: string): boolean => number.replace(/\D/g, "").length >= MOBILE_DIGITS;

/** Numbers are written with blanks, and with or without the country. Whoever has none has the same as nobody. */
export function isSameNumber(one: unknown, other: unknown): boolean {
  const [shorter = "", longer = ""] = [one, other]
    .map((number) =>
      String(number ?? "")
        .replace(/\D/g, "")
        .replace(/^0+/, ""),
    )
    .sort((first, second) => first.length - second.length);
  return shorter.length > 5 && longer.endsWith(shorter);
}
