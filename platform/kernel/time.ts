/**
 * The clinic's wall clock, counted in seconds as if it were UTC: nine in the morning at the clinic is 09:00 UTC here.
 * Appointments are kept this way, so that a clock change never moves one.
 */
export type WallSeconds = number;

export type DateFormat = "eu" | "us" | "jp";

export const MINUTE = 60;
export const HOUR = 3600;
export const DAY = 86_400;

export const wallSeconds = (moment: Date, timeZone: string): WallSeconds => {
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
  const part = (type: string) => Number(parts.find((one) => one.type === type)?.value);
  return Date.UTC(part("year"), part("month") - 1, part("day"), part("hour"), part("minute"), part("second")) / 1000;
};

/** The moment at which the clinic's clock shows this, in Unix seconds. */
export const momentOf = (wall: WallSeconds, timeZone: string): number => {
  const offsetAt = (moment: number) => wallSeconds(new Date(moment * 1000), timeZone) - moment;
  // The offset of the first guess may be that of the other side of a clock change.
  return wall - offsetAt(wall - offsetAt(wall));
};

export const startOfDay = (wall: WallSeconds): WallSeconds => Math.floor(wall / DAY) * DAY;

const orders = { eu: ["d", "m", "y"], us: ["m", "d", "y"], jp: ["y", "m", "d"] } as const;
/** A clinic that has set nothing writes as Europe does. */
const orderOf = (format: DateFormat): readonly ("d" | "m" | "y")[] => orders[format] ?? orders.eu;

export const dateText = (wall: WallSeconds, format: DateFormat): string => {
  const [y = "", m = "", d = ""] = new Date(wall * 1000).toISOString().slice(0, 10).split("-");
  const parts = { y, m, d };
  return orderOf(format)
    .map((part) => parts[part])
    .join("/");
};

/** Midnight of a date written in the clinic's format; nothing when no such day exists. */
export const parseDate = (text: string, format: DateFormat): WallSeconds | undefined => {
  const numbers = /^(\d{1,4})\/(\d{1,2})\/(\d{1,4})$/.exec(text.trim())?.slice(1).map(Number);
  if (!numbers) return undefined;
  const part = (name: "y" | "m" | "d") => numbers[orderOf(format).indexOf(name)] ?? 0;
  const milliseconds = Date.UTC(part("y"), part("m") - 1, part("d"));
  const date = new Date(milliseconds);
  const exists = date.getUTCMonth() === part("m") - 1 && date.getUTCDate() === part("d") && part("y") > 1800;
  return exists ? milliseconds / 1000 : undefined;
};

export const timeText = (wall: WallSeconds, hours24 = true): string => {
  const clock = new Date(wall * 1000).toISOString().slice(11, 16);
  if (hours24) return clock;
  const hour = Number(clock.slice(0, 2));
  return `${String(hour % 12 || 12).padStart(2, "0")}${clock.slice(2)}${hour < 12 ? "am" : "pm"}`;
};

/** Seconds after midnight of "09:30", "09:30pm"; nothing when it is no time. */
export const parseTime = (text: string): number | undefined => {
  const found = /^(\d{1,2}):(\d{2})\s*(am|pm)?$/i.exec(text.trim());
  if (!found) return undefined;
  const half = found[3]?.toLowerCase();
  const hour = half ? (Number(found[1]) % 12) + (half === "pm" ? 12 : 0) : Number(found[1]);
  const minute = Number(found[2]);
  return hour < 24 && minute < 60 ? hour * HOUR + minute * MINUTE : undefined;
};

/** Weekday and month names as the platform sends them beside a date. */
export const dateNames = (wall: WallSeconds, lang: string) => {
  const date = new Date(wall * 1000);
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
