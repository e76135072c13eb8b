import { addDays, getHumanDateDaysDiff, removeDays } from "../../core/formats/calendar-days.ts";
import { dateObjToHumanDate, formatDayRange, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { getSlotsOfEntry, getSolutions } from "../slot.ts";
import type { RequestedWeek, SearchResultSlice } from "./state.ts";

const DAYS_PER_WEEK = 7;

type WeekPages = Pick<SearchResultSlice, "pageCounter" | "startDatePages">;

/**
 * Returns the first and last shown day, or undefined if there are no slots. For several services, the last day is that
 * of the last solution, because responses with solutions may contain any number of days.
 */
function getShownDays(
  KIV: Kiv,
  { pageCounter, startDatePages, rawResponse }: SearchResultSlice,
): [first: Date, last: Date] | undefined {
  const shownWeekStart = startDatePages[pageCounter];
  if (!shownWeekStart) return undefined;
  const firstDay = humanDateToDateObj(KIV, shownWeekStart);
  const [lastSlot] = rawResponse
    .flatMap(getSolutions)
    .flatMap(getSlotsOfEntry)
    .sort((a, b) => b.start_datetime_timestamp - a.start_datetime_timestamp);
  return [firstDay, lastSlot ? humanDateToDateObj(KIV, lastSlot.start_date) : addDays(firstDay, DAYS_PER_WEEK - 1)];
}

/** Returns the week after the shown days, which begins on the same day at all locations. */
export function getNextWeek(KIV: Kiv, search: SearchResultSlice): RequestedWeek {
  const [, lastDay] = getShownDays(KIV, search) ?? [];
  const start_date = lastDay && dateObjToHumanDate(KIV, addDays(lastDay, 1));
  return { page: search.pageCounter + 1, start_date, continuesSearch: true };
}

/** Returns the first and last shown day as text. */
export function formatShownDays(KIV: Kiv, search: SearchResultSlice): string {
  const shownDays = getShownDays(KIV, search);
  return shownDays ? formatDayRange(KIV, ...shownDays) : "";
}

/** Returns the previous page, or undefined on the first one. */
export function getPreviousWeek({ pageCounter, startDatePages }: WeekPages): RequestedWeek | undefined {
  const shownWeekStart = startDatePages[pageCounter];
  return pageCounter > 1
    ? { page: pageCounter - 1, start_date: startDatePages[pageCounter - 1], mustStartBefore: shownWeekStart }
    : undefined;
}

export const isDateBefore = (KIV: Kiv, date: string, otherDate: string): boolean =>
  humanDateToDateObj(KIV, date) < humanDateToDateObj(KIV, otherDate);

/**
 * Returns the week that begins with this day. The weeks between the first page and this day also get pages, so that
 * going back leads through them.
 */
export function getWeekStartingAt(KIV: Kiv, { startDatePages }: WeekPages, date: Date): RequestedWeek {
  const start_date = dateObjToHumanDate(KIV, date);
  const firstPageDate = startDatePages[1];
  if (!firstPageDate || !isDateBefore(KIV, firstPageDate, start_date)) return { page: 1, start_date };
  const page = 1 + Math.ceil(getHumanDateDaysDiff(KIV, firstPageDate, start_date) / DAYS_PER_WEEK);
  const skippedPages = Array.from({ length: page - 2 }, (_, position) => {
    const number = position + 2;
    return [number, dateObjToHumanDate(KIV, removeDays(date, DAYS_PER_WEEK * (page - number)))];
  });
  return { page, start_date, startDatePages: Object.fromEntries(skippedPages) };
}
