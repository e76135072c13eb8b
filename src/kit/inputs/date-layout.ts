export type DatePart = "d" | "m" | "Y";

const LENGTH = { d: 2, m: 2, Y: 4 };
/** A greater first digit is the whole day or month. */
const GREATEST_FIRST = { d: 3, m: 1, Y: 9 };

export const dateLength = (pattern: readonly DatePart[]): number =>
  pattern.reduce((length, part) => length + LENGTH[part] + 1, -1);

/** Lays typed digits out as a date: with day, month and year "1392" becomes "13/09/2". */
export function layOutDate(typed: string, pattern: readonly DatePart[]): string {
  let rest = typed.replace(/\D+/g, "/").replace(/^\//, "");
  let shown = "";
  for (const [at, part] of pattern.entries()) {
    const isShort = part !== "Y" && (Number(rest[0]) > GREATEST_FIRST[part] || /^\d\//.test(rest));
    if (isShort) rest = `0${rest}`;
    const digits = (/^\d*/.exec(rest)?.[0] ?? "").slice(0, LENGTH[part]);
    shown += digits;
    rest = rest.slice(digits.length).replace(/^\//, "");
    if (digits.length < LENGTH[part] || at === pattern.length - 1) break;
    shown += "/";
  }
  return shown;
}

/**
 * What a date field shows after an edit. Only what is written at the end is laid out, also over an older date:
 * separators could not be deleted otherwise, and a correction in the middle would move the digits after it.
 */
export function editDate(before: string, typed: string, isAtEnd: boolean, pattern: readonly DatePart[]): string {
  const isShortened = before.startsWith(typed);
  return isAtEnd && !isShortened ? layOutDate(typed, pattern) : typed.replace(/[^\d/]/g, "");
}
