/*
 * Reads the current time and converts between clock texts, minutes, seconds and milliseconds.
 * `unixTimeToHourMinute` gives the device's local time, while `getTodayTimestamp` counts its days
 * in UTC. `isSameStartTime` relies on `parseClockTime` to bring both texts to 24 hours before it
 * compares them.
 */
import { formatTwoDigits } from "./numbers.ts";

const DAY_IN_S = 86_400;

export function assertDuration(value: number): void {
  if (typeof value !== "number" || Number.isNaN(value)) throw new TypeError("The parameter has to be a number");
  if (value < 0) throw new RangeError("The parameter has to be >= 0");
}

/** The current time in seconds, with decimals. */
export const getTimestamp = (): number => Date.now() / 1000;

/** Today's midnight in UTC, in seconds. */
export function getTodayTimestamp(): number {
  const now = Math.floor(getTimestamp());
  // Unix time gives each UTC day 86,400 seconds, so the remainder is the time since midnight:
  // 90,000 becomes 86,400.
  return now - (now % DAY_IN_S);
}

/** Parses "14:30" as well as "2:30 pm". */
export function parseClockTime(text: string): { hours: number; minutes: number } {
  const dayHalf = ["pm", "am"].find((mark) => text.includes(mark));
  // A text without a colon leaves `minutes` as NaN, which equals nothing, so `isSameStartTime`
  // returns false for it even against the same text.
  const [hours = Number.NaN, minutes = Number.NaN] = text
    .replace(dayHalf ?? "", "")
    .split(":")
    .map(Number);
  if (dayHalf === "pm" && hours < 12) return { hours: hours + 12, minutes };
  // "12:15 am" becomes 0:15, while "12:15 pm" fits neither condition and stays 12:15.
  if (dayHalf === "am" && hours === 12) return { hours: 0, minutes };
  return { hours, minutes };
}

export function formatTime(minutes: number): string {
  assertDuration(minutes);
  return `${formatTwoDigits(Math.floor(minutes / 60))}:${formatTwoDigits(minutes % 60)}`;
}

export function convertTimeInMinutes(text: string): number {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a String");
  // The third part is read only to reject texts such as "10:30:00".
  const [hours, minutes, otherParts] = text.split(":");
  if (hours === undefined || minutes === undefined || otherParts !== undefined) {
    throw new ReferenceError("The format of input time is incorrect. (Must be HH:MM");
  }
  return Number.parseInt(hours, 10) * 60 + Number.parseInt(minutes, 10);
}

export function formatTimeFromSeconds(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds % 3600) / 60);
  return `${hours ? `${hours}h` : ""} ${minutes ? `${minutes}m` : ""}`;
}

export function unixTimeToHourMinute(seconds: number): string {
  const date = new Date(seconds * 1000);
  return `${date.getHours()}:${formatTwoDigits(date.getMinutes())}`;
}

export function millisToMinutesAndSeconds(milliseconds: number): string {
  const minutes = Math.floor(milliseconds / 60_000);
  const seconds = Math.round((milliseconds % 60_000) / 1000);
  // Rounding can fill up the minute: 119,600 ms are 1 minute and 59.6 seconds, shown as "2:00" and
  // not "1:60".
  return seconds === 60 ? `${minutes + 1}:00` : `${minutes}:${formatTwoDigits(seconds)}`;
}

interface AppointmentStart {
  start_date?: unknown;
  startTime?: unknown;
}

/**
 * Whether both start on the same day at the same time. Compares parsed times, because an appointment may have "14:00"
 * and a slot "02:00pm".
 */
export function isSameStartTime(first: AppointmentStart, second: AppointmentStart): boolean {
  const [firstTime, secondTime] = [first, second].map(({ startTime }) => parseClockTime(String(startTime)));
  const isSameDay = String(first.start_date) === String(second.start_date);
  return isSameDay && firstTime?.hours === secondTime?.hours && firstTime?.minutes === secondTime?.minutes;
}
