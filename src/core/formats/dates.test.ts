/*
 * Checks how dates, clock times and durations are parsed, formatted and calculated for clinics
 * with different formats and time zones. A test builds a fake clinic from a few settings, passes
 * it to the functions and compares their results with fixed values. Tests that depend on the
 * present freeze the clock first, so the frozen moment and the expected value belong together.
 * Many expectations also depend on the device's time zone, which has to be that of Rome: in
 * another zone the chosen dates would miss the clock changes, or fall on another day.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import {
  convertTimeInMinutes,
  formatTime,
  formatTimeFromSeconds,
  millisToMinutesAndSeconds,
} from "../../utilities/clock.ts";
import { fakeKiv } from "../testing.ts";
import {
  addDays,
  getAgeFromDate,
  getHumanDateDaysDiff,
  getWeekDay,
  removeDays,
  unixToDayAndDayWeek,
} from "./calendar-days.ts";
import * as DateHelpers from "./date-helpers.ts";
import {
  dateObjToHumanDate,
  dateObjToHumanDateLongFormat,
  dateObjToHumanTime,
  dateType,
  formatClockTime,
  getWeekDaysArray,
  humanDateLongFormat,
  humanDateToDateObj,
} from "./human-dates.ts";
import { formatDateTimeFromPlatform } from "./platform-date-time.ts";

/**
 * A setting that is not passed is read as undefined, so an empty call tests the defaults: European
 * date order, times written with am and pm, and the device's time zone.
 */
const createClinicKiv = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (key: string) => settings[key] } });

/**
 * Returns seconds, because the tested functions take Unix timestamps in seconds while `Date.parse`
 * returns milliseconds.
 */
const toUnixSeconds = (isoText: string) => Date.parse(isoText) / 1000;

// Without this, a moment frozen by one test would remain the current time for the tests after it.
afterEach(() => {
  vi.useRealTimers();
});

describe("functions for dates in the clinic's format", () => {
  // Months count from 0, so this is 5 March, at midnight in local time. Day and month are both
  // below 10 and differ, so a missing zero or a swapped order changes the text.
  const date = new Date(2024, 2, 5);

  // "eu" has no entry of its own in the table of styles and gets the European style as the
  // fallback, just like a missing setting. The last two columns differ in punctuation because the
  // first only joins the parts with spaces, while the other adds commas for "us" and "jp".
  it.each([
    ["eu", "05/03/2024", "05/03", "5 March 2024", "Tuesday 5 March 2024"],
    ["us", "03/05/2024", "03/05", "March 5 2024", "Tuesday, March 5, 2024"],
    ["jp", "2024/03/05", "03/05", "2024 March 5", "2024, March 5, Tuesday"],
    [undefined, "05/03/2024", "05/03", "5 March 2024", "Tuesday 5 March 2024"],
  ])(
    "convert a date with the format %s to %s and back",
    (dateFormat, text, dateWithoutYear, formattedDate, longDate) => {
      const KIV = createClinicKiv({ dateFormat });
      expect(dateObjToHumanDate(KIV, date)).toBe(text);
      // A null format means that the clinic's setting decides the order. Only the year is left
      // out, and the other parts keep their order.
      expect(dateObjToHumanDate(KIV, date, null, true)).toBe(dateWithoutYear);
      expect(dateObjToHumanDateLongFormat(KIV, date)).toBe(formattedDate);
      expect(humanDateLongFormat(KIV, "Tuesday", 5, "March", 2024)).toBe(longDate);
      expect(humanDateToDateObj(KIV, text)).toEqual(date);
      expect(DateHelpers.parseInstanceDate(KIV, text)).toEqual(date);
      expect(DateHelpers.formatDayMonthYear(KIV, text)).toBe(formattedDate);
      // The explicit "eu" takes precedence over the clinic's setting for the output, while the
      // input is still read in the clinic's format. "2024/03/05" at a "jp" clinic therefore
      // becomes "05/03/2024".
      expect(DateHelpers.toEuropeanDate(KIV, text)).toBe("05/03/2024");
    },
  );

  // Noon and midnight are the special cases: "12:30 am" is hour 0 and "12:30 pm" is hour 12. In
  // the other direction, `hours % 12` is 0 for both, and is replaced with 12.
  it.each([
    ["12:30 am", 0, 30, "12:30 am"],
    ["12:30 pm", 12, 30, "12:30 pm"],
    ["1:15 pm", 13, 15, "1:15 pm"],
    ["09:00", 9, 0, "9:00 am"],
  ])("parse the time %s", (text, hours, minutes, formattedTime) => {
    const parsedDate = humanDateToDateObj(createClinicKiv(), "05/03/2024", text);
    expect(parsedDate).toEqual(new Date(2024, 2, 5, hours, minutes));
    expect(dateObjToHumanTime(createClinicKiv(), parsedDate)).toBe(formattedTime);
    // The hour has no leading zero on a 24-hour clock, so "09:00" comes back as "9:00" and half
    // past midnight as "0:30".
    expect(dateObjToHumanTime(createClinicKiv({ timeFormat: "24" }), parsedDate)).toBe(
      `${hours}:${String(minutes).padStart(2, "0")}`,
    );
  });

  it.each([
    ["12", ["2:00 pm", "2:00 pm", "9:05 am", "soon", ""]],
    ["24", ["14:00", "02:00pm", "09:05", "soon", ""]],
  ])("format the platform's times for a clinic with a %s-hour clock", (timeFormat, formattedTimes) => {
    const KIV = createClinicKiv({ timeFormat });
    // Only a setting of 12 causes a conversion. With 24, even "02:00pm" stays as it is. A text
    // that is no time is returned unchanged, and null becomes an empty text.
    expect(["14:00", "02:00pm", "09:05", "soon", null].map((time) => formatClockTime(KIV, time))).toEqual(
      formattedTimes,
    );
  });

  it("return an invalid date for other texts, and throw for values that are no text", () => {
    expect(humanDateToDateObj(createClinicKiv(), "soon").getTime()).toBeNaN();
    // `toISOString` throws for an invalid date, so `toIsoDate` checks for one first and returns
    // its text form instead.
    expect(DateHelpers.toIsoDate(createClinicKiv(), "soon")).toBe("Invalid Date");
    expect(() => humanDateToDateObj(createClinicKiv(), 5 as never)).toThrow(TypeError);
  });

  it("return the names of the weekdays, the parts of a date and the format of a date field", () => {
    expect(getWeekDaysArray(createClinicKiv())).toEqual([
      "Monday",
      "Tuesday",
      "Wednesday",
      "Thursday",
      "Friday",
      "Saturday",
      "Sunday",
    ]);
    expect(DateHelpers.getDayParts(createClinicKiv(), "05/03/2024")).toEqual({
      day: "Tuesday",
      dayAbbr: "Tuesday Abbr",
      dayNum: "05",
      monthAbbr: "March Abbreviated",
      month: "March",
      year: "2024",
    });
    // The kind may be a text or a number, because it is parsed before the lookup. An unknown kind
    // results in an empty object, not in an error.
    expect(dateType(createClinicKiv(), "1")).toEqual({ placeholder: "(mmyyyy)", pattern: ["m", "Y"] });
    expect(dateType(createClinicKiv(), 7)).toEqual({});
  });
});

describe("functions for calendar days", () => {
  // In Rome, 27 October 2024 has 25 hours and 31 March 2024 has 23. Adding a fixed 24 hours would
  // end at 23:00 on the same day in autumn, and at 01:00 on the next day in spring.
  it.each([
    ["autumn", new Date(2024, 9, 27, 0, 0), new Date(2024, 9, 28, 0, 0)],
    ["spring", new Date(2024, 2, 31, 0, 0), new Date(2024, 3, 1, 0, 0)],
  ])("add and subtract a day without changing the time, across the %s clock change", (_season, day, nextDay) => {
    expect(addDays(day, 1)).toEqual(nextDay);
    expect(removeDays(nextDay, 1)).toEqual(day);
    const [from, to] = [day, nextDay].map((date) => dateObjToHumanDate(createClinicKiv(), date)) as [string, string];
    expect(getHumanDateDaysDiff(createClinicKiv(), from, to)).toBe(1);
    // The difference has no sign, so the order of the two dates does not matter.
    expect(getHumanDateDaysDiff(createClinicKiv(), to, from)).toBe(1);
    expect(getHumanDateDaysDiff(createClinicKiv(), from, from)).toBe(0);
  });

  it("throw for invalid dates and negative numbers of days", () => {
    expect(() => addDays(new Date(), -1)).toThrow(RangeError);
    expect(() => addDays("today" as never, 1)).toThrow(TypeError);
    expect(() => removeDays(undefined as never, 1)).toThrow(ReferenceError);
  });

  it("return the weekday of a timestamp in the device's time zone, but that of a date in UTC", () => {
    // Half past midnight on Tuesday in Rome is 23:30 on Monday in UTC. This is why the two
    // functions return different weekdays for the same moment.
    const justAfterMidnight = new Date(2024, 2, 5, 0, 30);
    expect(unixToDayAndDayWeek(justAfterMidnight.getTime() / 1000)).toBe("5 - Tuesday");
    expect(getWeekDay(justAfterMidnight, true)).toBe("Mon");
  });

  it("increase the age on the birthday", () => {
    vi.useFakeTimers({ now: new Date(2024, 2, 5, 12) });
    expect(getAgeFromDate(createClinicKiv(), "05/03/1980")).toBe(44);
    expect(getAgeFromDate(createClinicKiv(), "06/03/1980")).toBe(43);
  });
});

describe("functions for the clinic's time zone", () => {
  // The tests run in the time zone of Rome. These clinics change their clocks on other days, or not at all.
  it.each([
    [
      "in New York before the spring clock change",
      "America/New_York",
      "2024-03-10T06:30:00Z",
      "2024-03-10T01:30:00Z",
      0,
    ],
    [
      "in New York across the spring clock change",
      "America/New_York",
      "2024-03-10T06:30:00Z",
      "2024-03-10T03:30:00Z",
      3600,
    ],
    [
      "in New York across the autumn clock change",
      "America/New_York",
      "2024-11-03T04:30:00Z",
      "2024-11-03T03:30:00Z",
      4 * 3600,
    ],
    [
      "in Mexico City while Rome has summer time",
      "America/Mexico_City",
      "2024-07-01T15:00:00Z",
      "2024-07-01T10:00:00Z",
      3600,
    ],
    ["ten minutes after its start", "Atlantic/Canary", "2024-07-01T09:10:00Z", "2024-07-01T10:00:00Z", 600],
  ])(
    "return the seconds between now and an appointment: %s",
    (_name, timeZone, now, clockTimestamp, expectedSeconds) => {
      vi.useFakeTimers({ now: new Date(now) });
      // Across the spring change, it is 01:30 in New York and the appointment is at 03:30, but
      // only one hour passes. The first offset, -5 hours, leads to 08:30 UTC, where the offset is
      // already -4, so the start is 07:30 UTC. The result is an absolute value: an appointment
      // that began ten minutes ago gives 600, not -600.
      expect(DateHelpers.getTimeZoneOffsetSeconds(createClinicKiv({ timeZone }), toUnixSeconds(clockTimestamp))).toBe(
        expectedSeconds,
      );
    },
  );

  it.each([
    ["today's date at a clinic in Tokyo", "Asia/Tokyo", "2026-12-31T16:00:00Z", "01/01/2027"],
    ["today's date at a clinic in New York", "America/New_York", "2027-01-01T04:30:00Z", "31/12/2026"],
    ["the device's date if the clinic has set no time zone", undefined, "2026-12-31T23:30:00Z", "01/01/2027"],
    [
      "the device's date if the clinic's time zone does not exist",
      "Europe/Nowhere",
      "2026-12-31T23:30:00Z",
      "01/01/2027",
    ],
  ])("return %s", (_name, timeZone, now, today) => {
    // The moments lie close to midnight, so the date depends on the zone: 16:00 UTC is already
    // 01:00 on the next day in Tokyo. `Intl.DateTimeFormat` throws for the unknown zone, and the
    // formatter is then created without one.
    vi.useFakeTimers({ now: new Date(now) });
    expect(DateHelpers.formatTodayInstanceDate(createClinicKiv({ timeZone }))).toBe(today);
  });

  // A clock change makes the day before the appointment 23 or 25 hours long, but the platform counts 24 hours on the
  // clinic's clock.
  it.each([
    ["across the spring clock change", "America/New_York", "2024-03-09T13:00:00Z", "2024-03-10T12:00:00Z"],
    ["across the autumn clock change", "America/New_York", "2024-11-02T12:00:00Z", "2024-11-03T13:00:00Z"],
    ["without a clock change", "Asia/Tokyo", "2024-11-02T12:00:00Z", "2024-11-03T12:00:00Z"],
  ])("put a deadline of 24 hours at the same clock time on the previous day, %s", (_name, timeZone, now, start) => {
    vi.useFakeTimers({ now: new Date(now) });
    const KIV = createClinicKiv({ timeZone });
    const currentClock = DateHelpers.shiftToInstanceTimeZone(KIV, new Date(now));
    expect(DateHelpers.getInstanceHoursUntil(KIV, new Date(start))).toBe(24);
    // The result carries the clinic's clock time in its local fields and is not the real moment.
    // It has to be compared with another shifted date, not with `new Date(now)`.
    expect(DateHelpers.subtractHoursOnInstanceClock(KIV, new Date(start), 24)).toEqual(currentClock);
  });

  it("compare a date with today at the clinic", () => {
    vi.useFakeTimers({ now: new Date("2026-06-15T20:00:00Z") });
    const isToday = (timeZone: string) =>
      DateHelpers.isDateToday(createClinicKiv({ timeZone }), new Date("2026-06-15T23:00:00Z"));
    // When it is 20:00 UTC, Tokyo already has 16 June, and so does the tested date there. In Rome
    // it is still 15 June, but the tested date is 01:00 on 16 June.
    expect(["America/New_York", "Europe/Rome", "Asia/Tokyo"].map(isToday)).toEqual([true, false, true]);
  });

  it.each([
    ["America/New_York", "09/03/2024", "11:30 pm", "2024-03-10T04:30:00Z"],
    ["America/New_York", "10/03/2024", "03:30", "2024-03-10T07:30:00Z"],
    ["America/New_York", "03/11/2024", "12:30 am", "2024-11-03T04:30:00Z"],
    ["America/New_York", "03/11/2024", "02:30", "2024-11-03T07:30:00Z"],
    ["Atlantic/Canary", "31/03/2024", "02:30", "2024-03-31T01:30:00Z"],
    ["Atlantic/Canary", "27/10/2024", "02:30", "2024-10-27T02:30:00Z"],
    ["America/Santiago", "08/09/2024", "09:00", "2024-09-08T12:00:00Z"],
  ])("return the moment when clocks in %s show %s %s", (timeZone, date, time, moment) => {
    // The parts of the date go through `Date.UTC` and never through a local date. Rome skips 02:30
    // on 31 March 2024, so a local date would move that time to 03:30, although it exists in the
    // Canary Islands.
    expect(DateHelpers.toInstanceTimeZoneDate(createClinicKiv(), date, time, timeZone)).toEqual(new Date(moment));
  });

  it("return an invalid date for an appointment without a date", () => {
    const KIV = createClinicKiv({ timeZone: "Asia/Tokyo" });
    const invalidDate = DateHelpers.toInstanceTimeZoneDate(KIV, "", "09:00", "Asia/Tokyo");
    expect(invalidDate.getTime()).toBeNaN();
    // Formatting an invalid date would throw, so it is skipped and the month becomes NaN. That one
    // part is enough to make the new date invalid too.
    expect(DateHelpers.shiftToInstanceTimeZone(KIV, invalidDate).getTime()).toBeNaN();
  });
});

it("formats the platform's dates with and without a time, and leaves other texts unchanged", () => {
  // The clock is set two days after the tested date, because the year is expected to be missing
  // only for a date that is near.
  vi.useFakeTimers({ now: new Date(2026, 1, 6) });
  const formattedTexts = ["04/02/2026 10:00", "04/02/2026 02:00pm", "04/02/2026", "yesterday", "", null].map((text) =>
    formatDateTimeFromPlatform(createClinicKiv(), text),
  );
  expect(formattedTexts).toEqual([
    "Wednesday Abbr 4 February, 10:00",
    "Wednesday Abbr 4 February, 02:00pm",
    "Wednesday Abbr 4 February",
    "yesterday",
    "",
    "",
  ]);
});

describe("clock times and durations", () => {
  it("are converted between numbers and texts", () => {
    expect(formatTime(1500)).toBe("25:00");
    expect(convertTimeInMinutes("09:05")).toBe(545);
    expect(() => convertTimeInMinutes("9")).toThrow(ReferenceError);
    // The space between hours and minutes stays even if one of them is missing, so zero seconds
    // result in a single space.
    expect([0, 300, 3660, 5400, 7200].map(formatTimeFromSeconds)).toEqual([" ", " 5m", "1h 1m", "1h 30m", "2h "]);
    // 59.7 seconds are rounded up to a full minute, which has to be carried over: "1:00" and not
    // "0:60".
    expect([59_700, 61_000].map(millisToMinutesAndSeconds)).toEqual(["1:00", "1:01"]);
    // Minutes are not rounded, so 90 seconds are 1.5 minutes.
    expect([90, 1800, 3600, 5400].map((value) => DateHelpers.formatDurationSeconds(createClinicKiv(), value))).toEqual([
      " 1.5 min",
      " 30 min",
      "1 hours ",
      "1 hours 30 min",
    ]);
    expect([5, 125].map((value) => DateHelpers.formatCountdown(createClinicKiv(), value))).toEqual([
      "05 Seconds",
      "2:05 Minutes",
    ]);
  });

  it("are not affected by a clock change on the same day", () => {
    vi.useFakeTimers({ now: new Date(2024, 2, 31, 12) });
    expect(DateHelpers.minutesToTime(600)).toBe("10:00");
    expect(DateHelpers.timeToMinutes("10:00")).toBe(600);
    // On this day the clocks in Rome jump from 02:00 to 03:00, so only one hour really passes. The
    // calculation uses minutes of the day, 210 - 90 = 120, and stays at two hours.
    expect(DateHelpers.formatDurationBetweenTimes(createClinicKiv(), "01:30", "03:30")).toBe("2 hours ");
    // An end before the start is not taken as a time on the next day. The difference is negative,
    // which is rejected.
    expect(() => DateHelpers.formatDurationBetweenTimes(createClinicKiv(), "10:00", "09:00")).toThrow(RangeError);
  });
});
