import { t } from "../../phrases/translator.ts";
import { readClockTime } from "../../utilities/clock.ts";
import { CALENDAR_WEEK_DAYS, MONTHS, SHORT_MONTHS, SHORT_WEEK_DAYS, WEEK_DAYS } from "../../utilities/date-names.ts";
import { empty } from "../../utilities/emptiness.ts";
import { twoDigits } from "../../utilities/numbers.ts";
import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

/** How a clinic writes its dates; what it has not set, or set to something unknown, is European. */
interface DateStyle {
  pattern: string;
  order: readonly ("d" | "m" | "Y")[];
}

const EUROPEAN: DateStyle = { pattern: "DD/MM/YYYY", order: ["d", "m", "Y"] };
const STYLES: Record<string, DateStyle> = {
  us: { pattern: "MM/DD/YYYY", order: ["m", "d", "Y"] },
  jp: { pattern: "YYYY/MM/DD", order: ["Y", "m", "d"] },
};

const MONDAY_FIRST = [...WEEK_DAYS.slice(1), ...WEEK_DAYS.slice(0, 1)];

const instanceSetting = (KIV: Kiv, key: string): string => String(KIV.config.getInstanceConfig(key) ?? "");

export function dateStyle(KIV: Kiv, format?: string | null): DateStyle {
  requireApp(KIV);
  return STYLES[format || instanceSetting(KIV, "dateFormat")] ?? EUROPEAN;
}

/** Joins the named parts of a date in the clinic's order. */
export function inDateOrder(KIV: Kiv, parts: { d: string; m: string; Y: string }, separator: string): string {
  return dateStyle(KIV)
    .order.map((part) => parts[part])
    .join(separator);
}

export function getInstanceDateFormat(KIV: Kiv): string {
  requireApp(KIV, "The KIV parameter is missing.");
  return dateStyle(KIV).pattern;
}

export function dateObjToHumanDate(KIV: Kiv, date: Date, format?: string | null, withoutYear = false): string {
  const parts = { d: twoDigits(date.getDate()), m: twoDigits(date.getMonth() + 1), Y: String(date.getFullYear()) };
  return dateStyle(KIV, format)
    .order.filter((part) => !(withoutYear && part === "Y"))
    .map((part) => parts[part])
    .join("/");
}

export function dateObjToHumanTime(KIV: Kiv, date: Date, timeFormat?: string | number | null): string {
  requireApp(KIV);
  const hours = date.getHours();
  const minutes = twoDigits(date.getMinutes());
  const format = String(timeFormat || instanceSetting(KIV, "timeFormat"));
  if (Number.parseInt(format, 10) === 24) return `${hours}:${minutes}`;
  return `${hours % 12 || 12}:${minutes} ${hours >= 12 ? "pm" : "am"}`;
}

export function dateObjToHumanDateTime(
  KIV: Kiv,
  date: Date,
  format?: string | null,
  timeFormat?: string | number | null,
): string {
  return `${dateObjToHumanDate(KIV, date, format)} ${dateObjToHumanTime(KIV, date, timeFormat)}`;
}

/** Year, month from 0, day, hours and minutes, as both dates and moments are made of them. */
export function humanDateParts(
  KIV: Kiv,
  date: string,
  time?: string | null,
  format?: string | null,
): [year: number, month: number, day: number, hours: number, minutes: number] {
  if ([date, time, format].some((text) => !empty(text) && typeof text !== "string")) {
    throw new TypeError("The parameter has to be a String");
  }
  const written = String(date).split("/").map(Number);
  const { order } = dateStyle(KIV, format);
  const part = (name: "d" | "m" | "Y") => written[order.indexOf(name)] ?? Number.NaN;
  const { hours, minutes } = empty(time) ? { hours: 0, minutes: 0 } : readClockTime(String(time));
  return [part("Y"), part("m") - 1, part("d"), hours, minutes];
}

export function humanDateToDateObj(KIV: Kiv, date: string, time?: string | null, format?: string | null): Date {
  return new Date(...humanDateParts(KIV, date, time, format));
}

export function humanDateToDateObjDate(KIV: Kiv, date: string, time?: string | null, format?: string | null): number {
  return humanDateToDateObj(KIV, date, time, format).getDate();
}

export function humanDateToDateObjYear(KIV: Kiv, date: string, time?: string | null, format?: string | null): number {
  return humanDateToDateObj(KIV, date, time, format).getFullYear();
}

/** The platform writes one and the same time as "14:00" or "02:00pm"; a clinic with twelve hours reads "2:00 pm" for both. */
export function formatClockTime(KIV: Kiv, time?: string | null): string {
  if (!time || Number.parseInt(instanceSetting(KIV, "timeFormat"), 10) !== 12) return time ?? "";
  const { hours, minutes } = readClockTime(time);
  return Number.isNaN(hours + minutes) ? time : dateObjToHumanTime(KIV, new Date(2000, 0, 1, hours, minutes));
}

const HALF_YEAR = 183 * 86_400_000;

/** The year of a day that is far away; nothing for a near one, which nobody takes for another year's. */
export const yearIfFar = (date: Date): number | "" =>
  Math.abs(date.getTime() - Date.now()) < HALF_YEAR ? "" : date.getFullYear();

export function humanDateLongFormat(
  KIV: Kiv,
  weekDay: string,
  day: string | number,
  month: string,
  year: string | number,
): string {
  const [first] = dateStyle(KIV).order;
  if (first === "m") return [`${weekDay}, ${month} ${day}`, year].filter(Boolean).join(", ");
  if (first === "Y") return [year, `${month} ${day}`, weekDay].filter(Boolean).join(", ");
  return [weekDay, day, month, year].filter(Boolean).join(" ");
}

const namedDay = (KIV: Kiv, date: Date, weekDays: readonly string[], year: number | ""): string =>
  humanDateLongFormat(KIV, t(weekDays[date.getDay()] ?? ""), date.getDate(), t(MONTHS[date.getMonth()] ?? ""), year);

const nearDay = (KIV: Kiv, date: Date, weekDays: readonly string[]): string =>
  namedDay(KIV, date, weekDays, yearIfFar(date));

/** "Wednesday 4 February 2026", for what is kept. A text that is no date stays as it is. */
export function formatFullDay(KIV: Kiv, text: string, weekDays: readonly string[] = WEEK_DAYS): string {
  const date = humanDateToDateObj(KIV, text);
  return Number.isNaN(date.getTime()) ? text : namedDay(KIV, date, weekDays, date.getFullYear());
}

/** "Wednesday 4 February", with the year only where it is needed. */
export const formatWeekdayDateMonth = (KIV: Kiv, date: Date): string => nearDay(KIV, date, WEEK_DAYS);
export const formatWeekdayDayMonth = (KIV: Kiv, text: string): string =>
  formatWeekdayDateMonth(KIV, humanDateToDateObj(KIV, text));

/** "Wed 4 February, 09:00": when an appointment is, in the same words on every page and on one line of a phone. */
export function formatAppointmentTime(KIV: Kiv, text: string, time?: string | null): string {
  const day = nearDay(KIV, humanDateToDateObj(KIV, text), SHORT_WEEK_DAYS);
  return [day, formatClockTime(KIV, time)].filter(Boolean).join(", ");
}

const monthFirst = (KIV: Kiv) => dateStyle(KIV).order[0] !== "d";

/** "4 Feb" */
export function formatShortDay(KIV: Kiv, date: Date): string {
  const [day, month] = [date.getDate(), t(SHORT_MONTHS[date.getMonth()] ?? "")];
  return monthFirst(KIV) ? `${month} ${day}` : `${day} ${month}`;
}

/** "4–10 February", or "28 Feb – 6 Mar". */
export function formatNearDays(KIV: Kiv, first: Date, last: Date): string {
  if (first.getTime() === last.getTime()) return formatShortDay(KIV, first);
  if (first.getMonth() !== last.getMonth()) return `${formatShortDay(KIV, first)} – ${formatShortDay(KIV, last)}`;
  const [days, month] = [`${first.getDate()}–${last.getDate()}`, getMonthsArray(KIV)[first.getMonth()]];
  return monthFirst(KIV) ? `${month} ${days}` : `${days} ${month}`;
}

export function dateObjToHumanDateLongFormat(KIV: Kiv, date: Date): string {
  requireApp(KIV, "The KIV parameter is missing.");
  const month = getMonthsArray(KIV)[date.getMonth()] ?? "";
  return inDateOrder(KIV, { d: String(date.getDate()), m: month, Y: String(date.getFullYear()) }, " ");
}

export const getMonthsArray = (_KIV: Kiv): string[] => MONTHS.map((month) => t(month));
export const getWeekDaysArray = (_KIV: Kiv): string[] => MONDAY_FIRST.map((day) => t(day));
export const getWeekDaysArrayFromSunday = (_KIV: Kiv): string[] => WEEK_DAYS.map((day) => t(day));
export const getWeekDaysAbbreviatedArray = (_KIV: Kiv): string[] => CALENDAR_WEEK_DAYS.map((day) => t(day));

/** What a full date looks like, in the letters of the person's language: "GG/MM/AAAA" in Italian. */
export function datePlaceholder(KIV: Kiv): string {
  const [d = "", m = "", Y = ""] = t("ddmmyyyy").toUpperCase().split("/");
  return inDateOrder(KIV, { d, m, Y }, "/");
}

export interface DateInputType {
  placeholder?: string;
  pattern?: string[];
}

/** Placeholder and parts of a date field that asks for a full date, a month or only a year. */
export function dateType(_KIV: Kiv, kind: string | number): DateInputType {
  const types: Record<number, DateInputType> = {
    0: { placeholder: `(${t("ddmmyyyy", [], true)})`, pattern: ["d", "m", "Y"] },
    1: { placeholder: `(${t("mmyyyy", [], true)})`, pattern: ["m", "Y"] },
    2: { placeholder: `(${t("yyyy", [], true)})`, pattern: ["Y"] },
  };
  return types[Number.parseInt(String(kind), 10)] ?? {};
}
