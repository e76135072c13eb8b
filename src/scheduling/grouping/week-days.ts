import { addDays, getWeekDay } from "../../core/formats/calendar-days.ts";
import { dateObjToHumanDate, formatInstanceDayMonth } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type DayColumnKey, type DayColumns, type DayLabel, dayColumnKeys } from "./row-types.ts";

/** Returns the name of a calendar day. Converts the date to UTC, because names of days are formatted in UTC. */
export const getDayName = (date: Date, isShort?: boolean): string =>
  getWeekDay(new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())), isShort);

export function buildWeekDays(KIV: Kiv, firstDay: Date = new Date()): DayColumns {
  const days = {} as Record<DayColumnKey, DayLabel>;
  const fulldays: DayColumns["fulldays"] = {};
  dayColumnKeys.forEach((key, position) => {
    const date = addDays(firstDay, position);
    days[key] = { name: getDayName(date, true), date: formatInstanceDayMonth(KIV, date) };
    fulldays[dateObjToHumanDate(KIV, date)] = key;
  });
  return { days, fulldays, currentDate: addDays(firstDay, dayColumnKeys.length) };
}
