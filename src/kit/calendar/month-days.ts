import { WEEK_DAY_TEXT_KEYS } from "../../utilities/date-names.ts";

/** Formats a day as "YYYYMMDD". */
export const formatDayKey = (day: Date): string =>
  [String(day.getFullYear()).padStart(4, "0"), day.getMonth() + 1, day.getDate()]
    .map((part) => String(part).padStart(2, "0"))
    .join("");

export const parseDayKey = (key: string): Date =>
  new Date(Number(key.slice(0, 4)), Number(key.slice(4, 6)) - 1, Number(key.slice(6)));

export const getMonthStart = (day: Date, monthsLater = 0): Date =>
  new Date(day.getFullYear(), day.getMonth() + monthsLater, 1);

/** Returns every day of the month at local midnight. */
export function getMonthDays(day: Date): Date[] {
  const count = new Date(day.getFullYear(), day.getMonth() + 1, 0).getDate();
  return Array.from({ length: count }, (_, index) => new Date(day.getFullYear(), day.getMonth(), index + 1));
}

export const getEnglishWeekDayName = (day: Date): string => (WEEK_DAY_TEXT_KEYS[day.getDay()] ?? "").toLowerCase();

/** Whether the month spans six calendar weeks, from Monday to Sunday. */
export const needsSixWeeks = (day: Date): boolean =>
  getMonthDays(day).length + ((getMonthStart(day).getDay() + 6) % 7) > 35;
