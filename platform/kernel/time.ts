/**
 * Local time of the clinic in seconds, counted as if it were UTC: 9:00 at the clinic is 09:00 UTC here. Appointments
 * are stored this way, so that daylight saving time never moves one.
 */
export type WallSeconds = number;

export type DateFormat = "eu" | "us" | "jp";

export const MINUTE_SECONDS = 60;
export const HOUR_SECONDS = 3600;
export const DAY_SECONDS = 86_400;

export const toWallSeconds = (moment: Date, timeZone: string): WallSeconds => {
  const parts = new Intl.DateTimeFormat("en-GB", {
    timeZone,
    hourCycle: "h23",
    year: "numeric",
    month: "numeric",
    day: "numeric",
    hour: "numeric",
    minute: "numeric",
    second: "numeric",
  }).formatToParts(moment);
  const part = (type: string) => Number(parts.find((datePart) => datePart.type === type)?.value);
  return Date.UTC(part("year"), part("month") - 1, part("day"), part("hour"), part("minute"), part("second")) / 1000;
};

export const toUnixSeconds = (wallTime: WallSeconds, timeZone: string): number => {
  const getOffset = (moment: number) => toWallSeconds(new Date(moment * 1000), timeZone) - moment;
  // Calculates the offset twice, because the first estimate may lie on the other side of a clock change.
  return wallTime - getOffset(wallTime - getOffset(wallTime));
};

export const getStartOfDay = (wallTime: WallSeconds): WallSeconds => Math.floor(wallTime / DAY_SECONDS) * DAY_SECONDS;

const datePartOrders = { eu: ["d", "m", "y"], us: ["m", "d", "y"], jp: ["y", "m", "d"] } as const;
/** Returns the order of day, month and year. Clinics without a date format use the European order. */
const getDatePartOrder = (format: DateFormat): readonly ("d" | "m" | "y")[] =>
  datePartOrders[format] ?? datePartOrders.eu;

export const formatDate = (wallTime: WallSeconds, format: DateFormat): string => {
  const [y = "", m = "", d = ""] = new Date(wallTime * 1000).toISOString().slice(0, 10).split("-");
  const parts = { y, m, d };
  return getDatePartOrder(format)
    .map((part) => parts[part])
    .join("/");
};

/**
 * Parses a date in the clinic's format and returns its midnight. Returns undefined if there is no such date, or if it
 * is before 1801.
 */
export const parseDate = (text: string, format: DateFormat): WallSeconds | undefined => {
  const numbers = /^(\d{1,4})\/(\d{1,2})\/(\d{1,4})$/.exec(text.trim())?.slice(1).map(Number);
  if (!numbers) return undefined;
  const part = (name: "y" | "m" | "d") => numbers[getDatePartOrder(format).indexOf(name)] ?? 0;
  const milliseconds = Date.UTC(part("y"), part("m") - 1, part("d"));
  const date = new Date(milliseconds);
  const exists = date.getUTCMonth() === part("m") - 1 && date.getUTCDate() === part("d") && part("y") > 1800;
  return exists ? milliseconds / 1000 : undefined;
};

export const formatTime = (wallTime: WallSeconds, is24Hour = true): string => {
  const clock = new Date(wallTime * 1000).toISOString().slice(11, 16);
  if (is24Hour) return clock;
  const hour = Number(clock.slice(0, 2));
  return `${String(hour % 12 || 12).padStart(2, "0")}${clock.slice(2)}${hour < 12 ? "am" : "pm"}`;
};

/** Returns the seconds after midnight of "09:30" or "09:30pm", or undefined when the text is no time. */
export const parseTime = (text: string): number | undefined => {
  const match = /^(\d{1,2}):(\d{2})\s*(am|pm)?$/i.exec(text.trim());
  if (!match) return undefined;
  const amOrPm = match[3]?.toLowerCase();
  const hour = amOrPm ? (Number(match[1]) % 12) + (amOrPm === "pm" ? 12 : 0) : Number(match[1]);
  const minute = Number(match[2]);
  return hour < 24 && minute < 60 ? hour * HOUR_SECONDS + minute * MINUTE_SECONDS : undefined;
};

/**
 * Returns the names of the weekday and month, the year and the weekday's number, which the platform sends together with
 * a date.
 */
export const getDateNameFields = (wallTime: WallSeconds, lang: string) => {
  const date = new Date(wallTime * 1000);
  const name = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat([lang.replace("_", "-"), "en"], { ...options, timeZone: "UTC" }).format(date);
  return {
    start_date_day_week: name({ weekday: "long" }),
    start_date_day_abbr_week: name({ weekday: "short" }),
    start_date_month: name({ month: "long" }),
    start_date_month_abbr: name({ month: "short" }),
    start_date_year: date.getUTCFullYear(),
    start_date_num_week: date.getUTCDay(),
  };
};
