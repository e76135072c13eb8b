import { getInstanceDateOrder } from "../../../core/formats/date-helpers.ts";
import { joinInDateOrder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type DatePatternLetter, getEditedDateText } from "../../../kit/inputs/typed-date.ts";
import { parsePhoneDigits } from "../../../utilities/phone-number.ts";
import { normalizeCode } from "../../../utilities/text.ts";
import type { FormField } from "./types.ts";

export const getFieldDateOrder = (KIV: Kiv, { dateParts }: FormField) =>
  dateParts ?? (getInstanceDateOrder(KIV) as DatePatternLetter[]);

/**
 * Converts a date that the browser has filled in, such as 1990-12-31, into the clinic's format. Returns undefined for
 * any other text.
 */
function parseAutofilledDate(KIV: Kiv, inputText: string): string | undefined {
  const [, Y, m, d] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(inputText) ?? [];
  return Y && m && d ? joinInDateOrder(KIV, { d, m, Y }, "/") : undefined;
}

/** Whether the user has only deleted a part of the text. */
function isDeletion(previousText: string, inputText: string): boolean {
  const changeStart = [...inputText].findIndex((character, position) => character !== previousText[position]);
  const end = changeStart < 0 ? "" : inputText.slice(changeStart);
  return inputText.length < previousText.length && previousText.endsWith(end);
}

/**
 * Returns the field's new text after typing, pasting or autofill. Returns undefined if the input is not allowed.
 * Deleting is always allowed, because the stored text may contain characters that the field no longer accepts.
 */
export function parseInput(
  KIV: Kiv,
  field: FormField,
  previousText: string,
  inputText: string,
  isCursorAtEnd: boolean,
) {
  switch (field.kind) {
    case "tel":
      return field.allowsPhoneNote || isDeletion(previousText, inputText) ? inputText : parsePhoneDigits(inputText);
    case "birthday":
    case "date": {
      return (
        parseAutofilledDate(KIV, inputText) ??
        getEditedDateText(previousText, inputText, isCursorAtEnd, getFieldDateOrder(KIV, field))
      );
    }
    default: {
      if (!field.digitsOnly || isDeletion(previousText, inputText)) return inputText;
      const digits = normalizeCode(inputText);
      return /\D/.test(digits) || digits.length > (field.maxLength ?? digits.length) ? undefined : digits;
    }
  }
}
