import type { Kiv } from "../../core/kiv.ts";
import { dateObjToHumanDate, humanDateToDateObj } from "../../utilities/human-dates.ts";
import type { SearchResultSlice, WantedWeek } from "./state.ts";

const WEEK = 7;

/** By calendar days, because a day is 23 or 25 hours long when the clocks change. */
function shifted(KIV: Kiv, date: string, days: number): string {
  const day = humanDateToDateObj(KIV, date);
  day.setDate(day.getDate() + days);
  return dateObjToHumanDate(KIV, day);
}

function daysBetween(KIV: Kiv, from: string, to: string): number {
  const day = (text: string) => {
    const date = humanDateToDateObj(KIV, text);
    return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000;
  };
  return day(to) - day(from);
}

type Pages = Pick<SearchResultSlice, "pageCounter" | "startDatePages">;

/** The seven days after the shown ones. */
export function nextWeekOf(KIV: Kiv, { pageCounter, startDatePages }: Pages): WantedWeek {
  const shown = startDatePages[pageCounter];
  return { page: pageCounter + 1, start_date: shown && shifted(KIV, shown, WEEK), continues: true };
}

/** The page before, or nothing on the first. */
export function previousWeekOf({ pageCounter, startDatePages }: Pages): WantedWeek | undefined {
  const shown = startDatePages[pageCounter];
  return pageCounter > 1
    ? { page: pageCounter - 1, start_date: startDatePages[pageCounter - 1], before: shown }
    : undefined;
}

export const isBefore = (KIV: Kiv, date: string, other: string): boolean => daysBetween(KIV, date, other) > 0;

/**
 * The week that begins with a chosen day. The weeks between the first page and that day get pages too, so that going
 * back from there leads through them.
 */
export function weekOfDate(KIV: Kiv, { startDatePages }: Pages, date: Date): WantedWeek {
  const start_date = dateObjToHumanDate(KIV, date);
  const first = startDatePages[1];
  const days = first ? daysBetween(KIV, first, start_date) : 0;
  if (!first || days <= 0) return { page: 1, start_date };
  const page = 1 + Math.ceil(days / WEEK);
  const between = Array.from({ length: page - 2 }, (_, position) => {
    const number = position + 2;
    return [number, shifted(KIV, start_date, WEEK * (number - page))];
  });
  return { page, start_date, startDatePages: Object.fromEntries(between) };
}
