import { t } from "../../translations/translator.ts";
import { parseClockTime } from "../../utilities/clock.ts";
import {
  CALENDAR_WEEK_DAY_TEXT_KEYS,
  MONTH_TEXT_KEYS,
  SHORT_MONTH_TEXT_KEYS,
  SHORT_WEEK_DAY_TEXT_KEYS,
  WEEK_DAY_TEXT_KEYS,
} from "../../utilities/date-names.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatTwoDigits } from "../../utilities/numbers.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

/** A clinic's date format. European if the setting is missing or unknown. */
interface DateStyle {
  pattern: string;
  order: readonly ("d" | "m" | "Y")[];
}

const EUROPEAN_DATE_STYLE: DateStyle = { pattern: "DD/MM/YYYY", order: ["d", "m", "Y"] };
const DATE_STYLES: Record<string, DateStyle> = {
  us: { pattern: "MM/DD/YYYY", order: ["m", "d", "Y"] },
  jp: { pattern: "YYYY/MM/DD", order: ["Y", "m", "d"] },
};

const WEEK_DAYS_FROM_MONDAY = [...WEEK_DAY_TEXT_KEYS.slice(1), ...WEEK_DAY_TEXT_KEYS.slice(0, 1)];

const getSettingText = (KIV: Kiv, key: string): string => String(KIV.config.getInstanceConfig(key) ?? "");

export function getDateStyle(KIV: Kiv, format?: string | null): DateStyle {
  assertApp(KIV);
  return DATE_STYLES[format || getSettingText(KIV, "dateFormat")] ?? EUROPEAN_DATE_STYLE;
}

/** Joins the parts of a date in the order of the clinic's format. */
export function joinInDateOrder(KIV: Kiv, parts: { d: string; m: string; Y: string }, separator: string): string {
  return getDateStyle(KIV)
    .order.map((part) => parts[part])
    .join(separator);
}

export function getInstanceDateFormat(KIV: Kiv): string {
  assertApp(KIV, "The KIV parameter is missing.");
  return getDateStyle(KIV).pattern;
}

export function dateObjToHumanDate(KIV: Kiv, date: Date, format?: string | null, withoutYear = false): string {
  const parts = {
    d: formatTwoDigits(date.getDate()),
    m: formatTwoDigits(date.getMonth() + 1),
    Y: String(date.getFullYear()),
  };
  return getDateStyle(KIV, format)
    .order.filter((part) => !(withoutYear && part === "Y"))
    .map((part) => parts[part])
    .join("/");
}

export function dateObjToHumanTime(KIV: Kiv, date: Date, timeFormat?: string | number | null): string {
  assertApp(KIV);
  const hours = date.getHours();
  const minutes = formatTwoDigits(date.getMinutes());
  const format = String(timeFormat || getSettingText(KIV, "timeFormat"));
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

/** Parses a date and time into year, month (from 0), day, hours and minutes. */
export function parseHumanDateParts(
  KIV: Kiv,
  date: string,
  time?: string | null,
  format?: string | null,
): [year: number, month: number, day: number, hours: number, minutes: number] {
  if ([date, time, format].some((text) => !empty(text) && typeof text !== "string")) {
    throw new TypeError("The parameter has to be a String");
  }
  const numbers = String(date).split("/").map(Number);
  const { order } = getDateStyle(KIV, format);
  const getPart = (name: "d" | "m" | "Y") => numbers[order.indexOf(name)] ?? Number.NaN;
  const { hours, minutes } = empty(time) ? { hours: 0, minutes: 0 } : parseClockTime(String(time));
  return [getPart("Y"), getPart("m") - 1, getPart("d"), hours, minutes];
}

export function humanDateToDateObj(KIV: Kiv, date: string, time?: string | null, format?: string | null): Date {
  return new Date(...parseHumanDateParts(KIV, date, time, format));
}

export function humanDateToDateObjDate(KIV: Kiv, date: string, time?: string | null, format?: string | null): number {
  return humanDateToDateObj(KIV, date, time, format).getDate();
}

export function humanDateToDateObjYear(KIV: Kiv, date: string, time?: string | null, format?: string | null): number {
  return humanDateToDateObj(KIV, date, time, format).getFullYear();
}

/**
 * Formats a time for a clinic with a 12-hour clock: "14:00" and "02:00pm" both become "2:00 pm". For other clinics,
 * returns the platform's text unchanged.
 */
export function formatClockTime(KIV: Kiv, time?: string | null): string {
  if (!time || Number.parseInt(getSettingText(KIV, "timeFormat"), 10) !== 12) return time ?? "";
  const { hours, minutes } = parseClockTime(time);
  return Number.isNaN(hours + minutes) ? time : dateObjToHumanTime(KIV, new Date(2000, 0, 1, hours, minutes));
}

const HALF_YEAR_MS = 183 * 86_400_000;

/**
 * Returns the year if the date is more than half a year away. The year of a closer date is obvious, so the text is then
 * empty.
 */
export const getYearIfFarAway = (date: Date): number | "" =>
  Math.abs(date.getTime() - Date.now()) < HALF_YEAR_MS ? "" : date.getFullYear();

export function humanDateLongFormat(
  KIV: Kiv,
  weekDay: string,
  day: string | number,
  month: string,
  year: string | number,
): string {
  const [first] = getDateStyle(KIV).order;
  if (first === "m") return [`${weekDay}, ${month} ${day}`, year].filter(Boolean).join(", ");
  if (first === "Y") return [year, `${month} ${day}`, weekDay].filter(Boolean).join(", ");
  return [weekDay, day, month, year].filter(Boolean).join(" ");
}

const formatLongDate = (KIV: Kiv, date: Date, weekDays: readonly string[], year: number | ""): string =>
  humanDateLongFormat(
    KIV,
    t(weekDays[date.getDay()] ?? ""),
    date.getDate(),
    t(MONTH_TEXT_KEYS[date.getMonth()] ?? ""),
    year,
  );

const formatDayWithoutNearYear = (KIV: Kiv, date: Date, weekDays: readonly string[]): string =>
  formatLongDate(KIV, date, weekDays, getYearIfFarAway(date));

/** "Wednesday 4 February 2026", for texts that are stored. A text that is not a date is returned unchanged. */
export function formatWeekdayDayMonthYear(
  KIV: Kiv,
  text: string,
  weekDays: readonly string[] = WEEK_DAY_TEXT_KEYS,
): string {
  const date = humanDateToDateObj(KIV, text);
  return Number.isNaN(date.getTime()) ? text : formatLongDate(KIV, date, weekDays, date.getFullYear());
}

/** "Wednesday 4 February", with the year if the date is more than half a year away. */
export const formatWeekdayDateMonth = (KIV: Kiv, date: Date): string =>
  formatDayWithoutNearYear(KIV, date, WEEK_DAY_TEXT_KEYS);
export const formatWeekdayDayMonth = (KIV: Kiv, text: string): string =>
  formatWeekdayDateMonth(KIV, humanDateToDateObj(KIV, text));

/**
 * "Wed 4 February, 09:00", with the year if the date is more than half a year away. Short enough for one line on a
 * phone.
 */
export function formatAppointmentDateTime(KIV: Kiv, text: string, time?: string | null): string {
  const day = formatDayWithoutNearYear(KIV, humanDateToDateObj(KIV, text), SHORT_WEEK_DAY_TEXT_KEYS);
  return [day, formatClockTime(KIV, time)].filter(Boolean).join(", ");
}

const isMonthBeforeDay = (KIV: Kiv) => getDateStyle(KIV).order[0] !== "d";

/** "4 Feb", or "Feb 4" if the clinic's date format does not begin with the day. */
export function formatInstanceDayMonth(KIV: Kiv, date: Date): string {
  const [day, month] = [date.getDate(), t(SHORT_MONTH_TEXT_KEYS[date.getMonth()] ?? "")];
  return isMonthBeforeDay(KIV) ? `${month} ${day}` : `${day} ${month}`;
}

/** "4–10 February", or "28 Feb – 6 Mar". */
export function formatDayRange(KIV: Kiv, first: Date, last: Date): string {
  if (first.getTime() === last.getTime()) return formatInstanceDayMonth(KIV, first);
  if (first.getMonth() !== last.getMonth())
    return `${formatInstanceDayMonth(KIV, first)} – ${formatInstanceDayMonth(KIV, last)}`;
  const [days, month] = [`${first.getDate()}–${last.getDate()}`, getMonthsArray(KIV)[first.getMonth()]];
  return isMonthBeforeDay(KIV) ? `${month} ${days}` : `${days} ${month}`;
}

export function dateObjToHumanDateLongFormat(KIV: Kiv, date: Date): string {
  assertApp(KIV, "The KIV parameter is missing.");
  const month = getMonthsArray(KIV)[date.getMonth()] ?? "";
  return joinInDateOrder(KIV, { d: String(date.getDate()), m: month, Y: String(date.getFullYear()) }, " ");
}

export const getMonthsArray = (_KIV: Kiv): string[] => MONTH_TEXT_KEYS.map((month) => t(month));
export const getWeekDaysArray = (_KIV: Kiv): string[] => WEEK_DAYS_FROM_MONDAY.map((day) => t(day));
export const getWeekDaysArrayFromSunday = (_KIV: Kiv): string[] => WEEK_DAY_TEXT_KEYS.map((day) => t(day));
export const getWeekDaysAbbreviatedArray = (_KIV: Kiv): string[] => CALENDAR_WEEK_DAY_TEXT_KEYS.map((day) => t(day));

/** Returns the placeholder for a full date in the user's language, for example "GG/MM/AAAA" in Italian. */
export function getDatePlaceholder(KIV: Kiv): string {
  const [d = "", m = "", Y = ""] = t("ddmmyyyy").toUpperCase().split("/");
  return joinInDateOrder(KIV, { d, m, Y }, "/");
}

export interface DateInputFormat {
  placeholder?: string;
  pattern?: string[];
}

/**
 * Returns the placeholder and the order of the parts for a date field. `kind` is 0 for a full date, 1 for month and
 * year, and 2 for a year.
 */
export function dateType(_KIV: Kiv, kind: string | number): DateInputFormat {
  const types: Record<number, DateInputFormat> = {
    0: { placeholder: `(${t("ddmmyyyy", [], true)})`, pattern: ["d", "m", "Y"] },
    1: { placeholder: `(${t("mmyyyy", [], true)})`, pattern: ["m", "Y"] },
    2: { placeholder: `(${t("yyyy", [], true)})`, pattern: ["Y"] },
  };
  return types[Number.parseInt(String(kind), 10)] ?? {};
}
