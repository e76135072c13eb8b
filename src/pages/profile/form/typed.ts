import { getInstanceDateOrder } from "../../../core/formats/date-helpers.ts";
import { inDateOrder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type DatePart, editDate } from "../../../kit/inputs/date-layout.ts";
import { readPhoneNumber } from "../../../utilities/phone-number.ts";
import { plainCode } from "../../../utilities/text.ts";
import type { FormField } from "./types.ts";

export const partsOf = (KIV: Kiv, { dateParts }: FormField) => dateParts ?? (getInstanceDateOrder(KIV) as DatePart[]);

/** Browsers fill a birthday in as 1990-12-31, whatever the page asks for. */
function filledDate(KIV: Kiv, typed: string): string | undefined {
  const [, Y, m, d] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(typed) ?? [];
  return Y && m && d ? inDateOrder(KIV, { d, m, Y }, "/") : undefined;
}

/** What the field makes of an edit, typed, pasted or filled in by the browser; undefined refuses it. */
export function readTyped(KIV: Kiv, field: FormField, before: string, typed: string, isAtEnd: boolean) {
  switch (field.kind) {
    case "tel":
      return readPhoneNumber(typed);
    case "birthday":
    case "date": {
      return filledDate(KIV, typed) ?? editDate(before, typed, isAtEnd, partsOf(KIV, field));
    }
    default: {
      if (!field.digitsOnly) return typed;
      const digits = plainCode(typed);
      return /\D/.test(digits) || digits.length > (field.maxLength ?? digits.length) ? undefined : digits;
    }
  }
}
