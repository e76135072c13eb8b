import { WEEK_DAYS } from "../../utilities/date-names.ts";

/** The day as "YYYYMMDD". */
export const dayKey = (day: Date): string =>
  [String(day.getFullYear()).padStart(4, "0"), day.getMonth() + 1, day.getDate()]
    .map((part) => String(part).padStart(2, "0"))
    .join("");

export const dayOfKey = (key: string): Date =>
  new Date(Number(key.slice(0, 4)), Number(key.slice(4, 6)) - 1, Number(key.slice(6)));

export const monthStart = (day: Date, monthsLater = 0): Date =>
  new Date(day.getFullYear(), day.getMonth() + monthsLater, 1);

/** Every day of the month at local midnight. */
export function daysOfMonth(day: Date): Date[] {
  const count = new Date(day.getFullYear(), day.getMonth() + 1, 0).getDate();
  return Array.from({ length: count }, (_, at) => new Date(day.getFullYear(), day.getMonth(), at + 1));
}

export const weekDayName = (day: Date): string => (WEEK_DAYS[day.getDay()] ?? "").toLowerCase();

/** Weeks begin with Monday. */
export const needsSixWeeks = (day: Date): boolean =>
  daysOfMonth(day).length + ((monthStart(day).getDay() + 6) % 7) > 35;
