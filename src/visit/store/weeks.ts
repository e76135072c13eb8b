import { addDays, getHumanDateDaysDiff, removeDays } from "../../core/formats/calendar-days.ts";
import { dateObjToHumanDate, formatNearDays, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { SearchResultSlice, WantedWeek } from "./state.ts";

const WEEK = 7;

type Pages = Pick<SearchResultSlice, "pageCounter" | "startDatePages">;

/** The seven days after the shown ones. */
export function nextWeekOf(KIV: Kiv, { pageCounter, startDatePages }: Pages): WantedWeek {
  const shown = startDatePages[pageCounter];
  const start_date = shown && dateObjToHumanDate(KIV, addDays(humanDateToDateObj(KIV, shown), WEEK));
  return { page: pageCounter + 1, start_date, continues: true };
}

/** The days of the shown week, in words. */
export function shownDays(KIV: Kiv, { pageCounter, startDatePages }: Pages): string {
  const shown = startDatePages[pageCounter];
  if (!shown) return "";
  const first = humanDateToDateObj(KIV, shown);
  return formatNearDays(KIV, first, addDays(first, WEEK - 1));
}

/** The page before, or nothing on the first. */
export function previousWeekOf({ pageCounter, startDatePages }: Pages): WantedWeek | undefined {
  const shown = startDatePages[pageCounter];
  return pageCounter > 1
    ? { page: pageCounter - 1, start_date: startDatePages[pageCounter - 1], before: shown }
    : undefined;
}

export const isBefore = (KIV: Kiv, date: string, other: string): boolean =>
  humanDateToDateObj(KIV, date) < humanDateToDateObj(KIV, other);

/**
 * The week that begins with a chosen day. The weeks between the first page and that day get pages too, so that going
 * back from there leads through them.
 */
export function weekOfDate(KIV: Kiv, { startDatePages }: Pages, date: Date): WantedWeek {
  const start_date = dateObjToHumanDate(KIV, date);
  const first = startDatePages[1];
  if (!first || !isBefore(KIV, first, start_date)) return { page: 1, start_date };
  const page = 1 + Math.ceil(getHumanDateDaysDiff(KIV, first, start_date) / WEEK);
  const between = Array.from({ length: page - 2 }, (_, position) => {
    const number = position + 2;
    return [number, dateObjToHumanDate(KIV, removeDays(date, WEEK * (page - number)))];
  });
  return { page, start_date, startDatePages: Object.fromEntries(between) };
}
