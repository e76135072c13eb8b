import { t } from "../../phrases/translator.ts";
import { WEEK_DAYS } from "../../utilities/date-names.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";
import { humanDateToDateObj } from "./human-dates.ts";

const DAY_IN_MS = 86_400_000;

function requireDate(date: Date): void {
  if (!date) throw new ReferenceError("You can not use this function without parameters.");
  if (!(date instanceof Date)) throw new TypeError("The parameter has to be a Date");
}

function requireDays(days: number): void {
  if (typeof days !== "number" || Number.isNaN(days)) throw new TypeError("The parameter has to be a number");
  if (days < 0) throw new RangeError("The parameter has to be >= 0");
}

/** Steps by calendar days: a day is 23 or 25 hours long when the clocks change. */
function moveDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

export function addDays(date: Date, days: number): Date {
  requireDate(date);
  requireDays(days);
  return moveDays(date, days);
}

export function removeDays(date: Date, days: number): Date {
  requireDate(date);
  requireDays(days);
  return moveDays(date, -days);
}

const dayName = (day: number) => t(WEEK_DAYS[day] ?? "");

/** The day of the week in UTC, as the platform's day stamps count it. */
export function getWeekDay(date: Date, short?: unknown): string {
  requireDate(date);
  const name = dayName(date.getUTCDay());
  return empty(short) ? name : name.slice(0, 3);
}

export function unixToDayAndDayWeek(seconds: number): string {
  const date = new Date(seconds * 1000);
  return `${date.getDate()} - ${dayName(date.getDay())}`;
}

export function getAgeFromDate(KIV: Kiv, birthday: string): number {
  const birth = humanDateToDateObj(KIV, birthday);
  const today = new Date();
  const months = today.getMonth() - birth.getMonth();
  const beforeBirthday = months < 0 || (months === 0 && today.getDate() < birth.getDate());
  return today.getFullYear() - birth.getFullYear() - (beforeBirthday ? 1 : 0);
}

export function getHumanDateDaysDiff(KIV: Kiv, from: string, to: string): number {
  const noon = (text: string) => humanDateToDateObj(KIV, text, "12:00").getTime();
  return Math.round(Math.abs(noon(from) - noon(to)) / DAY_IN_MS);
}
