import { getInstanceToday } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { endOfLink } from "../core/navigation/page-address.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import { questions } from "./answers.ts";

function uselessDays(KIV: Kiv, criteria: object): string[] {
  const isUseless = (day: unknown) => {
    if (typeof day !== "string" || day === "") return false;
    const date = humanDateToDateObj(KIV, day);
    return !(date >= getInstanceToday(KIV)) || dateObjToHumanDate(KIV, date) !== day;
  };
  return ["start_date", "init_start_date"].filter((name) => isUseless((criteria as Record<string, unknown>)[name]));
}

/**
 * A link may be older than the day that it names, or name one that does not exist. The address that opened the app would
 * force it upon every search, and gives it up here.
 */
export function withoutUselessDays<Fields extends object>(KIV: Kiv, criteria: Fields): Fields {
  endOfLink(KIV, uselessDays(KIV, KIV.querystring));
  return omitKeys(criteria as Record<string, unknown>, uselessDays(KIV, criteria)) as Fields;
}

const proposed = [...questions.day, ...questions.hours];

/**
 * The day and the hours of a clinic's link are a proposal. In a search, where they can be changed, they become answers
 * like the patient's own.
 */
export function takeProposal<Fields extends object>(KIV: Kiv, criteria: Fields): Fields {
  const known = withoutUselessDays(KIV, criteria);
  const proposal = pickKeys(KIV.querystring, proposed);
  endOfLink(KIV, proposed);
  return { ...known, ...proposal };
}
