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

const FULL_DATE = 10;
const EARLIEST_YEAR = 1900;

/** Days such as 31 February would silently become another day. */
function isCalendarDay(KIV: Kiv, text: string, date: Date): boolean {
  const parts = { d: twoDigits(date.getDate()), m: twoDigits(date.getMonth() + 1), Y: String(date.getFullYear()) };
  return text === inDateOrder(KIV, parts, "/");
}

function ageProblem(KIV: Kiv, text: string): string | undefined {
  const limits = KIV.config.getInstanceConfig("kivRegistrationAgeLimits");
  const [min, max] = [wholeOrZero(limits?.min), wholeOrZero(limits?.max)];
  if (!min && !max) return undefined;
  const age = getAgeFromDate(KIV, text);
  if (min && age < min) return t("Kiv Age Limit Min", [min]);
  return max && age > max ? t("Kiv Age Limit Max", [max]) : undefined;
}

/** Relatives may be of any age. */
export function birthdayProblem(KIV: Kiv, text: string, missing: string, isRelative = false): string | undefined {
  if (text.length < FULL_DATE) return missing;
  const date = humanDateToDateObj(KIV, text);
  const isPossible = isCalendarDay(KIV, text, date) && date.getFullYear() >= EARLIEST_YEAR && date <= new Date();
  const tooYoungOrOld = isRelative || !isCalendarDay(KIV, text, date) ? undefined : ageProblem(KIV, text);
  return tooYoungOrOld ?? (isPossible ? undefined : t("Kiv Registration Invalid Date"));
}
