/*
 * Calculates with calendar days: shifts dates, names weekdays, and works out ages and distances
 * between dates. Texts in the clinic's date format go through `humanDateToDateObj` first, and the
 * functions that shift a date check their arguments before they calculate.
 */
import { t } from "../../translations/translator.ts";
import { WEEK_DAY_TEXT_KEYS } from "../../utilities/date-names.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";
import { humanDateToDateObj } from "./human-dates.ts";

const DAY_IN_MS = 86_400_000;

function assertDate(date: Date): void {
  if (!date) throw new ReferenceError("You can not use this function without parameters.");
  if (!(date instanceof Date)) throw new TypeError("The parameter has to be a Date");
}

function assertDayCount(days: number): void {
  // NaN needs its own check, because its type is also "number".
  if (typeof days !== "number" || Number.isNaN(days)) throw new TypeError("The parameter has to be a number");
  if (days < 0) throw new RangeError("The parameter has to be >= 0");
}

/** Changes the day of the month instead of adding hours, because a day has 23 or 25 hours when the clocks change. */
function shiftDays(date: Date, days: number): Date {
  // Works on a copy, so the caller's date keeps its value. `setDate` carries over into other
  // months: 31 January plus 1 day gives 1 February.
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

export function addDays(date: Date, days: number): Date {
  assertDate(date);
  assertDayCount(days);
  return shiftDays(date, days);
}

export function removeDays(date: Date, days: number): Date {
  assertDate(date);
  assertDayCount(days);
  return shiftDays(date, -days);
}

const getWeekdayNameByIndex = (day: number) => t(WEEK_DAY_TEXT_KEYS[day] ?? "");

/** Returns the name of the weekday in UTC, because the platform's timestamps for days are in UTC. */
export function getWeekDay(date: Date, short?: unknown): string {
  assertDate(date);
  const name = getWeekdayNameByIndex(date.getUTCDay());
  return empty(short) ? name : name.slice(0, 3);
}

/**
 * Takes the day number and the weekday both from local time, so that they belong to the same day.
 */
export function unixToDayAndDayWeek(seconds: number): string {
  const date = new Date(seconds * 1000);
  return `${date.getDate()} - ${getWeekdayNameByIndex(date.getDay())}`;
}

export function getAgeFromDate(KIV: Kiv, birthday: string): number {
  const birth = humanDateToDateObj(KIV, birthday);
  const today = new Date();
  const months = today.getMonth() - birth.getMonth();
  // Someone born on 15 June 1990 is 33 on 14 June 2024: the months are equal and 14 is less than
  // 15, so 34 loses one year.
  const isBeforeBirthday = months < 0 || (months === 0 && today.getDate() < birth.getDate());
  return today.getFullYear() - birth.getFullYear() - (isBeforeBirthday ? 1 : 0);
}

/**
 * The order of the dates does not matter. Noon to noon can be 23 or 25 hours when the clocks
 * change, and rounding turns 23/24 into 1 day.
 */
export function getHumanDateDaysDiff(KIV: Kiv, from: string, to: string): number {
  const getNoonTimestamp = (text: string) => humanDateToDateObj(KIV, text, "12:00").getTime();
  return Math.round(Math.abs(getNoonTimestamp(from) - getNoonTimestamp(to)) / DAY_IN_MS);
}
