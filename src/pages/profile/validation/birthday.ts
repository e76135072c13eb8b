import { getAgeFromDate } from "../../../core/formats/calendar-days.ts";
import { humanDateToDateObj, joinInDateOrder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../translations/translator.ts";
import { formatTwoDigits, toIntegerOrZero } from "../../../utilities/numbers.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Age limits in years. A missing limit or 0 means no limit. */
    kivRegistrationAgeLimits: { min?: number | string; max?: number | string };
  }
}

export const FULL_DATE_LENGTH = 10;
const EARLIEST_YEAR = 1900;

/** Returns undefined for invalid dates such as 31 February, which JavaScript would convert into another day. */
function parseBirthday(KIV: Kiv, text: string): Date | undefined {
  const date = humanDateToDateObj(KIV, text);
  const dateParts = {
    d: formatTwoDigits(date.getDate()),
    m: formatTwoDigits(date.getMonth() + 1),
    Y: String(date.getFullYear()),
  };
  return text === joinInDateOrder(KIV, dateParts, "/") ? date : undefined;
}

/** Whether visitors can create an account and add their children to it. One-time users get no account. */
export const canVisitorsRegisterFamily = (KIV: Kiv) =>
  KIV.config.allowFamilies() && KIV.config.isAllowedGuestRegistration() && !KIV.config.isOtuFirst(KIV);

function getAgeError(KIV: Kiv, text: string, isRegistration: boolean): string | undefined {
  const ageLimits = KIV.config.getInstanceConfig("kivRegistrationAgeLimits");
  const [min, max] = [toIntegerOrZero(ageLimits?.min), toIntegerOrZero(ageLimits?.max)];
  if (!min && !max) return undefined;
  const age = getAgeFromDate(KIV, text);
  if (min && age < min)
    return t(
      isRegistration && canVisitorsRegisterFamily(KIV) ? "Kiv Age Limit Min: for a child" : "Kiv Age Limit Min",
      [min],
    );
  return max && age > max ? t("Kiv Age Limit Max", [max]) : undefined;
}

/** Returns the error text for a complete date of birth, or undefined if it is valid. */
export function getBirthdayError(
  KIV: Kiv,
  text: string,
  hasAgeLimits: boolean,
  isRegistration = false,
): string | undefined {
  const birthday = parseBirthday(KIV, text);
  const isPossible = birthday && birthday.getFullYear() >= EARLIEST_YEAR && birthday <= new Date();
  return (
    (birthday && hasAgeLimits && getAgeError(KIV, text, isRegistration)) ||
    (isPossible ? undefined : t("Kiv Registration Invalid Date"))
  );
}
