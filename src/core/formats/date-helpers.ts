import { t } from "../../phrases/translator.ts";
import { convertTimeInMinutes, getTimestamp, requireDuration } from "../../utilities/clock.ts";
import { SHORT_MONTHS, SHORT_WEEK_DAYS, WEEK_DAYS } from "../../utilities/date-names.ts";
import { twoDigits } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";
import {
  dateObjToHumanDate,
  dateObjToHumanDateLongFormat,
  dateStyle,
  formatWeekdayDateMonth,
  getMonthsArray,
  humanDateParts,
  humanDateToDateObj,
} from "./human-dates.ts";

const DAY_IN_MINUTES = 1440;
const HOUR_IN_MS = 3_600_000;

const dayName = (value: Date) => t(WEEK_DAYS[value.getDay()] ?? "");
const monthName = (KIV: Kiv, value: Date) => getMonthsArray(KIV)[value.getMonth()] ?? "";
const shortMonth = (value: Date) => t(SHORT_MONTHS[value.getMonth()] ?? "");
const fromSeconds = (seconds: number) => new Date(seconds * 1000);

export const getInstanceDateOrder = (KIV: Kiv): string[] => [...dateStyle(KIV).order];

export const parseInstanceDate = (KIV: Kiv, text: string): Date => humanDateToDateObj(KIV, text);
export const formatInstanceDate = (KIV: Kiv, date: Date): string => dateObjToHumanDate(KIV, date);
/** The day that it is at the clinic: for whoever is abroad, or on a device set to another zone, it may be another one. */
export function getInstanceToday(KIV: Kiv): Date {
  const now = toInstanceClock(KIV, new Date());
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
  return `${value.getDate()} ${shortMonth(value)}`;
}

export const formatLongDateFromTimestamp = (KIV: Kiv, seconds: number): string =>
  formatWeekdayDateMonth(KIV, fromSeconds(seconds));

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
    dayAbbr: t(SHORT_WEEK_DAYS[value.getDay()] ?? ""),
    dayNum: twoDigits(value.getDate()),
    monthAbbr: shortMonth(value),
    month: monthName(KIV, value),
    year: String(value.getFullYear()),
  };
}

export const formatHourMinute = (value: Date): string =>
  `${twoDigits(value.getHours())}:${twoDigits(value.getMinutes())}`;
export const formatTimeFromTimestamp = (_KIV: Kiv, seconds: number): string => formatHourMinute(fromSeconds(seconds));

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
/** Whether a moment lies on the day that it is at the clinic. */
export const isDateToday = (KIV: Kiv, moment: Date): boolean =>
  formatInstanceDate(KIV, toInstanceClock(KIV, moment)) === formatTodayInstanceDate(KIV);

/** Undefined where the clinic has set none; the device's own zone counts then. */
export const getInstanceTimeZone = (KIV: Kiv): string | undefined =>
  (KIV.config.getInstanceConfig("timeZone") as string | undefined) || undefined;

/** Making one takes a phone long, and a list asks for each of its appointments. */
const clocks = new Map<string | undefined, Intl.DateTimeFormat>();

type ClockTime = [year: number, month: number, day: number, hours: number, minutes: number, seconds: number];

/** A zone that this browser doesn't know, such as one renamed since, counts as none. */
function makeClock(timeZone?: string): Intl.DateTimeFormat {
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
    return makeClock();
  }
}

/** What the clocks of a zone show at a moment; months count from 0. */
function readClock(zone: string | undefined, moment: number): ClockTime {
  const clock = clocks.get(zone) ?? makeClock(zone);
  clocks.set(zone, clock);
  // A moment that is none has no time.
  const shown = Number.isNaN(moment) ? [] : (clock.format(moment).match(/\d+/g) ?? []);
  const [month = Number.NaN, day = 0, year = 0, hours = 0, minutes = 0, seconds = 0] = shown.map(Number);
  return [year, month - 1, day, hours, minutes, seconds];
}

/** The moment at which the clocks of a zone show a time, which is given and answered as milliseconds. */
function momentOfClock(zone: string | undefined, clockTime: number): number {
  const lead = (moment: number) => Date.UTC(...readClock(zone, moment)) - moment;
  // The first guess can lie on the other side of a clock change.
  return clockTime - lead(clockTime - lead(clockTime));
}

/**
 * How far an appointment is from now, in seconds. The platform stamps appointments with the clinic's clock counted as
 * if it were UTC, so the stamp is read as a clock time of the clinic's zone, with the offset of that very day.
 */
export const getTimeZoneOffsetSeconds = (KIV: Kiv, stamp: number): number =>
  Math.abs(Math.floor(nowUnix()) - momentOfClock(getInstanceTimeZone(KIV), stamp * 1000) / 1000);

/** The moment at which the clocks of a zone show the date and time; without a zone, those of the device. */
export function toInstanceTimeZoneDate(KIV: Kiv, date: string, time: string, zone?: string): Date {
  return new Date(momentOfClock(zone, Date.UTC(...humanDateParts(KIV, date, time))));
}

/**
 * Hours from now until a moment, as the platform counts them: on the clinic's clock, so that the day of a clock change
 * has 24 of them too.
 */
export function getInstanceHoursUntil(KIV: Kiv, moment: Date): number {
  const [then, now] = [moment.getTime(), Date.now()].map((one) =>
    Date.UTC(...readClock(getInstanceTimeZone(KIV), one)),
  );
  return ((then ?? 0) - (now ?? 0)) / HOUR_IN_MS;
}

/** What the clinic's clock shows so many hours before a moment, counted in the same way. */
export function getInstanceClockBefore(KIV: Kiv, moment: Date, hours: number): Date {
  const shown = toInstanceClock(KIV, moment);
  shown.setHours(shown.getHours() - hours);
  return shown;
}

/** A date that reads as the clinic's clock does at that moment, for the helpers that write dates. */
export const toInstanceClock = (KIV: Kiv, moment: Date): Date =>
  new Date(...readClock(getInstanceTimeZone(KIV), moment.getTime()));
