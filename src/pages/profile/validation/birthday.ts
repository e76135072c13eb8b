import { getAgeFromDate } from "../../../core/formats/calendar-days.ts";
import { humanDateToDateObj, inDateOrder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { twoDigits, wholeOrZero } from "../../../utilities/numbers.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Whole years; a missing limit or 0 is none. */
    kivRegistrationAgeLimits: { min?: number | string; max?: number | string };
  }
}

export const FULL_DATE = 10;
const EARLIEST_YEAR = 1900;

/** The day that was typed; nothing for 31 February, which would silently become another day. */
function readDay(KIV: Kiv, text: string): Date | undefined {
  const date = humanDateToDateObj(KIV, text);
  const parts = { d: twoDigits(date.getDate()), m: twoDigits(date.getMonth() + 1), Y: String(date.getFullYear()) };
  return text === inDateOrder(KIV, parts, "/") ? date : undefined;
}

/** Whoever may register by themselves reads how a child gets there. A link for one visit leads to no account. */
export const isOpenToFamilies = (KIV: Kiv) =>
  KIV.config.allowFamilies() && KIV.config.isAllowedGuestRegistration() && !KIV.config.isOtuFirst(KIV);

function ageProblem(KIV: Kiv, text: string, isNew: boolean): string | undefined {
  const limits = KIV.config.getInstanceConfig("kivRegistrationAgeLimits");
  const [min, max] = [wholeOrZero(limits?.min), wholeOrZero(limits?.max)];
  if (!min && !max) return undefined;
  const age = getAgeFromDate(KIV, text);
  if (min && age < min)
    return t(isNew && isOpenToFamilies(KIV) ? "Kiv Age Limit Min: for a child" : "Kiv Age Limit Min", [min]);
  return max && age > max ? t("Kiv Age Limit Max", [max]) : undefined;
}

/** What is wrong with a complete date of birth; `isNew` is that of somebody who registers. */
export function birthdayProblem(KIV: Kiv, text: string, hasAgeLimits: boolean, isNew = false): string | undefined {
  const day = readDay(KIV, text);
  const isPossible = day && day.getFullYear() >= EARLIEST_YEAR && day <= new Date();
  return (
    (day && hasAgeLimits && ageProblem(KIV, text, isNew)) ||
    (isPossible ? undefined : t("Kiv Registration Invalid Date"))
  );
}
