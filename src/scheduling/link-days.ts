import { getInstanceToday } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { removeLinkParameters } from "../core/navigation/page-url.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import { CRITERIA_GROUPS } from "./criteria.ts";

function getInvalidDayCriterionNames(KIV: Kiv, criteria: object): string[] {
  const isInvalidDay = (day: unknown) => {
    if (typeof day !== "string" || day === "") return false;
    const date = humanDateToDateObj(KIV, day);
    return !(date >= getInstanceToday(KIV)) || dateObjToHumanDate(KIV, date) !== day;
  };
  return ["start_date", "init_start_date"].filter((name) => isInvalidDay((criteria as Record<string, unknown>)[name]));
}

/**
 * Removes days that are in the past or do not exist, because a link may be old or wrong. Also removes them from the
 * link that opened the app, which would apply them to every search.
 */
export function removeInvalidDays<Fields extends object>(KIV: Kiv, criteria: Fields): Fields {
  removeLinkParameters(KIV, getInvalidDayCriterionNames(KIV, KIV.querystring));
  return omitKeys(criteria as Record<string, unknown>, getInvalidDayCriterionNames(KIV, criteria)) as Fields;
}

const DAY_AND_HOUR_CRITERION_NAMES = [...CRITERIA_GROUPS.day, ...CRITERIA_GROUPS.hours];

/**
 * Moves the day and the hours of a clinic's link into the search criteria, so that the patient can change them there.
 */
export function moveDayAndHoursFromLink<Fields extends object>(KIV: Kiv, criteria: Fields): Fields {
  const criteriaWithValidDays = removeInvalidDays(KIV, criteria);
  const linkCriteria = pickKeys(KIV.querystring, DAY_AND_HOUR_CRITERION_NAMES);
  removeLinkParameters(KIV, DAY_AND_HOUR_CRITERION_NAMES);
  return { ...criteriaWithValidDays, ...linkCriteria };
}
