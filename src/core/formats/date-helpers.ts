import { t } from "../../translations/translator.ts";
import { assertDuration, convertTimeInMinutes, getTimestamp } from "../../utilities/clock.ts";
import { SHORT_MONTH_TEXT_KEYS, SHORT_WEEK_DAY_TEXT_KEYS, WEEK_DAY_TEXT_KEYS } from "../../utilities/date-names.ts";
import { formatTwoDigits } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";
import {
  dateObjToHumanDate,
  dateObjToHumanDateLongFormat,
  formatWeekdayDateMonth,
  getDateStyle,
  getMonthsArray,
  humanDateToDateObj,
  parseHumanDateParts,
} from "./human-dates.ts";

const DAY_IN_MINUTES = 1440;
const HOUR_IN_MS = 3_600_000;

const getWeekdayName = (value: Date) => t(WEEK_DAY_TEXT_KEYS[value.getDay()] ?? "");
const getMonthName = (KIV: Kiv, value: Date) => getMonthsArray(KIV)[value.getMonth()] ?? "";
const getShortMonthName = (value: Date) => t(SHORT_MONTH_TEXT_KEYS[value.getMonth()] ?? "");
const createDateFromSeconds = (seconds: number) => new Date(seconds * 1000);

export const getInstanceDateOrder = (KIV: Kiv): string[] => [...getDateStyle(KIV).order];

export const parseInstanceDate = (KIV: Kiv, text: string): Date => humanDateToDateObj(KIV, text);
export const formatInstanceDate = (KIV: Kiv, date: Date): string => dateObjToHumanDate(KIV, date);
/** Returns today's date at the clinic. On a device in another time zone it may be another day. */
export function getInstanceToday(KIV: Kiv): Date {
  const now = shiftToInstanceTimeZone(KIV, new Date());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate());
}
export const formatTodayInstanceDate = (KIV: Kiv): string => formatInstanceDate(KIV, getInstanceToday(KIV));

export function toIsoDate(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return Number.isNaN(value.getTime()) ? String(value) : value.toISOString();
}

export const toEuropeanDate = (KIV: Kiv, text: string): string =>
  text ? dateObjToHumanDate(KIV, parseInstanceDate(KIV, text), "eu") : text;

export const formatDayMonthYear = (KIV: Kiv, text: string): string =>
  dateObjToHumanDateLongFormat(KIV, parseInstanceDate(KIV, text));

export function formatDayMonth(KIV: Kiv, text: string): string {
  const value = parseInstanceDate(KIV, text);
  return `${value.getDate()} ${getShortMonthName(value)}`;
}

export const formatLongDateFromTimestamp = (KIV: Kiv, seconds: number): string =>
  formatWeekdayDateMonth(KIV, createDateFromSeconds(seconds));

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
    day: getWeekdayName(value),
    dayAbbr: t(SHORT_WEEK_DAY_TEXT_KEYS[value.getDay()] ?? ""),
    dayNum: formatTwoDigits(value.getDate()),
    monthAbbr: getShortMonthName(value),
    month: getMonthName(KIV, value),
    year: String(value.getFullYear()),
  };
}

export const formatHourMinute = (value: Date): string =>
  `${formatTwoDigits(value.getHours())}:${formatTwoDigits(value.getMinutes())}`;
export const formatTimeFromTimestamp = (_KIV: Kiv, seconds: number): string =>
  formatHourMinute(createDateFromSeconds(seconds));

export function formatDurationSeconds(_KIV: Kiv, seconds: number): string {
  assertDuration(seconds);
  const hours = Math.floor(seconds / 3600);
  const minutes = (seconds / 60) % 60;
  return `${hours > 0 ? `${hours} ${t("hours")}` : ""} ${minutes > 0 ? `${minutes} ${t("min")}` : ""}`;
}

/**
 * Converts "09:30" into 570. Durations are calculated with clock times instead of timestamps, because a day has 23 or
 * 25 hours when the clocks change.
 */
export const timeToMinutes = (time: string): number => convertTimeInMinutes(time);

export function minutesToTime(minutes: number): string {
  const minuteOfDay = ((Math.floor(minutes) % DAY_IN_MINUTES) + DAY_IN_MINUTES) % DAY_IN_MINUTES;
  return `${formatTwoDigits(Math.floor(minuteOfDay / 60))}:${formatTwoDigits(minuteOfDay % 60)}`;
}

export const formatDurationBetweenTimes = (KIV: Kiv, from: string, to: string): string =>
  formatDurationSeconds(KIV, (timeToMinutes(to) - timeToMinutes(from)) * 60);

export function formatCountdown(_KIV: Kiv, seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  const rest = formatTwoDigits(Math.floor(seconds % 60));
  return minutes > 0 ? `${minutes}:${rest} ${t("Minutes")}` : `${rest} ${t("Seconds")}`;
}

const nowUnix = getTimestamp;
export const isTimestampBeforeNow = (seconds: number): boolean => Math.trunc(seconds) < Math.trunc(nowUnix());
/** Whether the date is today at the clinic. */
export const isDateToday = (KIV: Kiv, date: Date): boolean =>
  formatInstanceDate(KIV, shiftToInstanceTimeZone(KIV, date)) === formatTodayInstanceDate(KIV);

/** Returns undefined if the clinic has set no time zone. The device's time zone is used then. */
export const getInstanceTimeZone = (KIV: Kiv): string | undefined =>
  (KIV.config.getInstanceConfig("timeZone") as string | undefined) || undefined;

/**
 * Formatters by time zone. They are reused, because creating one is slow on a phone and a list needs one for each
 * appointment.
 */
const clockFormatters = new Map<string | undefined, Intl.DateTimeFormat>();

type DateTimeParts = [year: number, month: number, day: number, hours: number, minutes: number, seconds: number];

/** Uses the device's time zone if the browser does not know the given one, for example because it was renamed. */
function createClockFormatter(timeZone?: string): Intl.DateTimeFormat {
  try {
    return new Intl.DateTimeFormat("en-US", {
      year: "numeric",
      month: "numeric",
      day: "numeric",
      hour: "numeric",
      minute: "numeric",
      second: "numeric",
      hourCycle: "h23",
      timeZone,
    });
  } catch {
    return createClockFormatter();
  }
}

/** Returns the date and time that clocks in the time zone show. Months count from 0. */
function getDateTimeInTimeZone(timeZone: string | undefined, timestampMs: number): DateTimeParts {
  const formatter = clockFormatters.get(timeZone) ?? createClockFormatter(timeZone);
  clockFormatters.set(timeZone, formatter);
  // Skips `format` for an invalid date, because it would throw an error.
  const clockParts = Number.isNaN(timestampMs) ? [] : (formatter.format(timestampMs).match(/\d+/g) ?? []);
  const [month = Number.NaN, day = 0, year = 0, hours = 0, minutes = 0, seconds = 0] = clockParts.map(Number);
  return [year, month - 1, day, hours, minutes, seconds];
}

/**
 * Returns the timestamp at which clocks in the time zone show `clockTime`, which contains the clock's time as if it
 * were UTC. Both are in milliseconds.
 */
function clockTimeToTimestamp(timeZone: string | undefined, clockTime: number): number {
  const getClockOffset = (timestampMs: number) =>
    Date.UTC(...getDateTimeInTimeZone(timeZone, timestampMs)) - timestampMs;
  // Calculates the offset twice, because the first result may be on the other side of a clock change.
  return clockTime - getClockOffset(clockTime - getClockOffset(clockTime));
}

/**
 * Returns how many seconds an appointment is away from now. The platform's timestamps contain the clinic's clock time
 * as if it were UTC, so the offset of the clinic's time zone on that day is subtracted.
 */
export const getTimeZoneOffsetSeconds = (KIV: Kiv, clockTimestamp: number): number =>
  Math.abs(Math.floor(nowUnix()) - clockTimeToTimestamp(getInstanceTimeZone(KIV), clockTimestamp * 1000) / 1000);

/** Returns the moment at which clocks in the time zone show this date and time. Default: the device's time zone. */
export function toInstanceTimeZoneDate(KIV: Kiv, date: string, time: string, timeZone?: string): Date {
  return new Date(clockTimeToTimestamp(timeZone, Date.UTC(...parseHumanDateParts(KIV, date, time))));
}

/**
 * Returns the hours until a date, as the platform counts them: by the clinic's clock, so that the day of a clock change
 * has 24 hours too.
 */
export function getInstanceHoursUntil(KIV: Kiv, date: Date): number {
  const [targetClock, currentClock] = [date.getTime(), Date.now()].map((timestampMs) =>
    Date.UTC(...getDateTimeInTimeZone(getInstanceTimeZone(KIV), timestampMs)),
  );
  return ((targetClock ?? 0) - (currentClock ?? 0)) / HOUR_IN_MS;
}

/** Returns the clinic's clock time some hours before a date. Counts the hours like `getInstanceHoursUntil`. */
export function subtractHoursOnInstanceClock(KIV: Kiv, date: Date, hours: number): Date {
  const clockDate = shiftToInstanceTimeZone(KIV, date);
  clockDate.setHours(clockDate.getHours() - hours);
  return clockDate;
}

/** Returns a date whose local time is the clinic's clock time, for functions that format dates. */
export const shiftToInstanceTimeZone = (KIV: Kiv, date: Date): Date =>
  new Date(...getDateTimeInTimeZone(getInstanceTimeZone(KIV), date.getTime()));
