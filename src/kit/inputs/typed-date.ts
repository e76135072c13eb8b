export type DatePatternLetter = "d" | "m" | "Y";

const PART_LENGTHS = { d: 2, m: 2, Y: 4 };
/**
 * Highest first digit of a day or month with two digits. After a higher digit, the day or month is complete: "4"
 * becomes "04".
 */
const MAX_FIRST_DIGITS = { d: 3, m: 1, Y: 9 };

export const getDateLength = (pattern: readonly DatePatternLetter[]): number =>
  pattern.reduce((length, part) => length + PART_LENGTHS[part] + 1, -1);

/** Adds separators and zeros to typed digits: for day, month and year, "1392" becomes "13/09/2". */
export function formatTypedDate(typed: string, pattern: readonly DatePatternLetter[]): string {
  let remainingText = typed.replace(/\D+/g, "/").replace(/^\//, "");
  let result = "";
  for (const [index, part] of pattern.entries()) {
    const hasOneDigit =
      part !== "Y" && (Number(remainingText[0]) > MAX_FIRST_DIGITS[part] || /^\d\//.test(remainingText));
    if (hasOneDigit) remainingText = `0${remainingText}`;
    const digits = (/^\d*/.exec(remainingText)?.[0] ?? "").slice(0, PART_LENGTHS[part]);
    result += digits;
    remainingText = remainingText.slice(digits.length).replace(/^\//, "");
    if (digits.length < PART_LENGTHS[part] || index === pattern.length - 1) break;
    result += "/";
  }
  return result;
}

/**
 * Returns the text of a date field after an edit. Formats only text that is added at the end. Otherwise separators
 * could not be deleted, and a correction in the middle would move the following digits.
 */
export function getEditedDateText(
  previousText: string,
  typed: string,
  isAtEnd: boolean,
  pattern: readonly DatePatternLetter[],
): string {
  const isDeletion = previousText.startsWith(typed);
  return isAtEnd && !isDeletion ? formatTypedDate(typed, pattern) : typed.replace(/[^\d/]/g, "");
}
