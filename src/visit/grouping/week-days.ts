/*
 * Lays out seven days in a row from a given one, both by key for display and by date text, so that
 * a slot's day can be looked up.
 */
import { addDays, getWeekDay } from "../../core/formats/calendar-days.ts";
import { dateObjToHumanDate, formatShortDay } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type DayUi, type WeekDayKey, type WeekDays, weekDayKeys } from "./rows.ts";

/** The name of a calendar day, wherever the reader is: names are told by the day in UTC. */
export const nameOfDay = (date: Date, short?: boolean): string =>
  getWeekDay(new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())), short);

export function buildWeekDays(KIV: Kiv, firstDay: Date = new Date()): WeekDays {
  const days = {} as Record<WeekDayKey, DayUi>;
  const fulldays: WeekDays["fulldays"] = {};
  weekDayKeys.forEach((key, position) => {
    const date = addDays(firstDay, position);
    days[key] = { name: nameOfDay(date, true), date: formatShortDay(KIV, date) };
    // Slots are matched by this exact text, so it must be written as their `start_date` is.
    fulldays[dateObjToHumanDate(KIV, date)] = key;
  });
  // Beginning on the 3rd, `day7` is the 9th and this is the 10th.
  return { days, fulldays, currentDate: addDays(firstDay, weekDayKeys.length) };
}
