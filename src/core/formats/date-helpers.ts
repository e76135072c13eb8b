import dayjs, { type ConfigType, type Dayjs } from "dayjs";
import customParseFormat from "dayjs/plugin/customParseFormat.js";
import timezone from "dayjs/plugin/timezone.js";
import utc from "dayjs/plugin/utc.js";
import { t } from "../../phrases/translator.ts";
import { convertTimeInMinutes, getTimestamp, readClockTime, requireDuration } from "../../utilities/clock.ts";
import { SHORT_MONTHS, SHORT_WEEK_DAYS, WEEK_DAYS } from "../../utilities/date-names.ts";
import { twoDigits } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";
import { dateStyle, getMonthsArray, inDateOrder } from "./human-dates.ts";

dayjs.extend(customParseFormat);
dayjs.extend(utc);
dayjs.extend(timezone);

export type { Dayjs } from "dayjs";

const DAY_IN_MINUTES = 1440;

const dayKey = (value: Dayjs) => WEEK_DAYS[value.day()] ?? "";
const dayName = (value: Dayjs) => t(dayKey(value));
const monthName = (KIV: Kiv, value: Dayjs) => getMonthsArray(KIV)[value.month()] ?? "";
const shortMonth = (value: Dayjs) => t(SHORT_MONTHS[value.month()] ?? "");

export const getInstanceDatePattern = (KIV: Kiv): string => dateStyle(KIV).pattern;
export const getInstanceDateOrder = (KIV: Kiv): string[] => [...dateStyle(KIV).order];

export const parseInstanceDate = (KIV: Kiv, text: string): Dayjs => dayjs(text, getInstanceDatePattern(KIV));
export const formatInstanceDate = (KIV: Kiv, date?: ConfigType): string =>
  dayjs(date).format(getInstanceDatePattern(KIV));
/** The day that it is at the clinic: for whoever is abroad, or on a device set to another zone, it may be another one. */
export const formatTodayInstanceDate = (KIV: Kiv): string => formatInstanceDate(KIV, toInstanceClock(KIV, new Date()));

export function toIsoDate(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return value.isValid() ? value.toISOString() : value.format();
}

export const toEuropeanDate = (KIV: Kiv, text: string): string =>
  text ? parseInstanceDate(KIV, text).format("DD/MM/YYYY") : text;

export function formatDayMonthYear(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return inDateOrder(KIV, { d: value.format("D"), m: monthName(KIV, value), Y: value.format("YYYY") }, " ");
}

export function formatDayMonth(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return `${value.date()} ${shortMonth(value)}`;
}

export function formatWeekdayDayMonth(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return `${dayName(value)} ${value.date()} ${monthName(KIV, value)}`;
}

export const formatWeekdayDayAndWord = (KIV: Kiv, text: string, weekDay: string, lastWord: string): string =>
  `${weekDay}, ${parseInstanceDate(KIV, text).date()} ${lastWord}`;

export const formatWeekdayDateMonth = (KIV: Kiv, value: Dayjs): string =>
  `${dayName(value)} ${value.date()} ${monthName(KIV, value)}`;

export function formatLongDateFromTimestamp(KIV: Kiv, seconds: number): string {
  const value = dayjs.unix(seconds);
  return `${dayName(value)}, ${value.date()} ${monthName(KIV, value)}`;
}

export interface DayParts {
  day: string;
  dayAbbr: string;
  dayNum: string;
  monthAbbr: string;
  month: string;
  year: string;
}

export function getDayParts(KIV: Kiv, text: string): DayParts {
  const value = parseInstanceDate(KIV, text);
  return {
    day: dayName(value),
    dayAbbr: t(SHORT_WEEK_DAYS[value.day()] ?? ""),
    dayNum: value.format("DD"),
    monthAbbr: shortMonth(value),
    month: monthName(KIV, value),
    year: value.format("YYYY"),
  };
}

export const formatDateTimeFromTimestamp = (KIV: Kiv, seconds: number): string =>
  dayjs.unix(seconds).format(`${getInstanceDatePattern(KIV)} - HH:mm`);
export const formatHourMinute = (value: Dayjs): string => value.format("HH:mm");
export const formatTimeFromTimestamp = (_KIV: Kiv, seconds: number): string => formatHourMinute(dayjs.unix(seconds));

export function formatDurationSeconds(_KIV: Kiv, seconds: number): string {
  requireDuration(seconds);
  const hours = Math.floor(seconds / 3600);
  const minutes = (seconds / 60) % 60;
  return `${hours > 0 ? `${hours} ${t("hours")}` : ""} ${minutes > 0 ? `${minutes} ${t("min")}` : ""}`;
}

/** Clock times are compared as such: on the day of a clock change, midnight is not that many minutes away. */
export const timeToMinutes = (time: string): number => convertTimeInMinutes(time);

export function minutesToTime(minutes: number): string {
  const ofDay = ((Math.floor(minutes) % DAY_IN_MINUTES) + DAY_IN_MINUTES) % DAY_IN_MINUTES;
  return `${twoDigits(Math.floor(ofDay / 60))}:${twoDigits(ofDay % 60)}`;
}

export const formatDurationBetweenTimes = (KIV: Kiv, from: string, to: string): string =>
  formatDurationSeconds(KIV, (timeToMinutes(to) - timeToMinutes(from)) * 60);

export function formatCountdown(_KIV: Kiv, seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  const rest = twoDigits(Math.floor(seconds % 60));
  return minutes > 0 ? `${minutes}:${rest} ${t("Minutes")}` : `${rest} ${t("Seconds")}`;
}

const nowUnix = getTimestamp;
export const isTimestampBeforeNow = (seconds: number): boolean => Math.trunc(seconds) < Math.trunc(nowUnix());
const isSameDay = (one: ConfigType, other: ConfigType): boolean => dayjs(one).isSame(dayjs(other), "day");
export const isDateToday = (date: ConfigType): boolean => isSameDay(date, dayjs());
export const isBeforeToday = (value: ConfigType): boolean => dayjs(value).isBefore(dayjs(), "day");

/** Undefined where the clinic has set none; the device's own zone counts then. */
export const getInstanceTimeZone = (KIV: Kiv): string | undefined =>
  (KIV.config.getInstanceConfig("timeZone") as string | undefined) || undefined;

/**
 * How far an appointment is from now, in seconds. The platform stamps appointments with the clinic's clock counted as
 * if it were UTC, so the stamp is read as a clock time of the clinic's zone, with the offset of that very day.
 */
export function getTimeZoneOffsetSeconds(KIV: Kiv, stamp: number): number {
  const clockTime = dayjs.unix(stamp).utc().format("YYYY-MM-DDTHH:mm:ss");
  return Math.abs(Math.floor(nowUnix()) - dayjs.tz(clockTime, getInstanceTimeZone(KIV)).unix());
}

export function toInstanceTimeZoneDate(KIV: Kiv, date: string, time: string, zone?: string): Dayjs {
  const { hours, minutes } = readClockTime(time);
  const clockTime = `${date} ${hours}:${twoDigits(minutes)}`;
  // One letter reads days and months with and without a leading zero.
  const pattern = `${getInstanceDatePattern(KIV).replace(/DD|MM/g, ([letter]) => letter ?? "")} H:mm`;
  const onDevice = dayjs(clockTime, pattern);
  return zone && onDevice.isValid() ? dayjs.tz(clockTime, pattern, zone) : onDevice;
}

/** A date that reads as the clinic's clock does at that moment, for the helpers that write dates. */
export function toInstanceClock(KIV: Kiv, moment: Date): Date {
  const there = dayjs(moment).tz(getInstanceTimeZone(KIV));
  return new Date(there.year(), there.month(), there.date(), there.hour(), there.minute(), there.second());
}
