import { twoDigits } from "./numbers.ts";

const DAY = 86_400;

export function requireDuration(value: number): void {
  if (typeof value !== "number" || Number.isNaN(value)) throw new TypeError("The parameter has to be a number");
  if (value < 0) throw new RangeError("The parameter has to be >= 0");
}

/** Now in seconds, with the fraction. */
export const getTimestamp = (): number => Date.now() / 1000;

/** Today's midnight in UTC, in seconds. */
export function getTodayTimestamp(): number {
  const now = Math.floor(getTimestamp());
  return now - (now % DAY);
}

/** Reads "14:30" as well as "2:30 pm". */
export function readClockTime(text: string): { hours: number; minutes: number } {
  const half = ["pm", "am"].find((mark) => text.includes(mark));
  const [written = Number.NaN, minutes = Number.NaN] = text
    .replace(half ?? "", "")
    .split(":")
    .map(Number);
  if (half === "pm" && written < 12) return { hours: written + 12, minutes };
  if (half === "am" && written === 12) return { hours: 0, minutes };
  return { hours: written, minutes };
}

export function formatTime(minutes: number): string {
  requireDuration(minutes);
  return `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}

export function convertTimeInMinutes(text: string): number {
  if (typeof text !== "string") throw new TypeError("The parameter has to be a String");
  const [hours, minutes, more] = text.split(":");
  if (hours === undefined || minutes === undefined || more !== undefined) {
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
  return `${date.getHours()}:${twoDigits(date.getMinutes())}`;
}

export function millisToMinutesAndSeconds(milliseconds: number): string {
  const minutes = Math.floor(milliseconds / 60_000);
  const seconds = Math.round((milliseconds % 60_000) / 1000);
  return seconds === 60 ? `${minutes + 1}:00` : `${minutes}:${twoDigits(seconds)}`;
}

interface Start {
  start_date?: unknown;
  startTime?: unknown;
}

/** Appointments may say "14:00" where free times say "02:00pm". */
export function isSameStart(one: Start, other: Start): boolean {
  const [first, second] = [one, other].map(({ startTime }) => readClockTime(String(startTime)));
  const isSameDay = String(one.start_date) === String(other.start_date);
  return isSameDay && first?.hours === second?.hours && first?.minutes === second?.minutes;
}
