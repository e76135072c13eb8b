/*
 * Checks how `getSelectableHours` divides a working day into named parts and ranges of two hours.
 * All times are minutes after midnight.
 */
import { expect, test } from "vitest";
import { getSelectableHours } from "./working-times.ts";

const dayDivision = {
  morning: { start: 420, end: 780 },
  afternoon: { start: 780, end: 1080 },
  evening: { start: 1080, end: 1380 },
};
const getTitles = (start: number, end: number, partsOfDay: Parameters<typeof getSelectableHours>[2] = dayDivision) =>
  getSelectableHours(start, end, partsOfDay).map((workingTime) => workingTime.title);

// The first row has no evening, because 1080 to 1200 equals the range from 18:00 to 20:00. In the
// last row, a start of 1440 with an end of 0 stands for a day without work.
test.each([
  [
    480,
    1200,
    [
      "Morning",
      "Afternoon",
      "08:00 - 10:00",
      "10:00 - 12:00",
      "12:00 - 14:00",
      "14:00 - 16:00",
      "16:00 - 18:00",
      "18:00 - 20:00",
    ],
  ],
  [1080, 1230, ["Evening", "18:00 - 20:00", "20:00 - 20:30"]],
  [450, 600, ["Morning", "07:30 - 08:00", "08:00 - 10:00"]],
  [1440, 0, ["No"]],
])("lists the hours of a day from minute %d to %d", (start, end, expected) => {
  expect(getTitles(start, end)).toEqual(expected);
});

test("limits the parts of the day to the working hours, and leaves out a part that equals a range of two hours", () => {
  // The afternoon ends at 1000 instead of 1080, because work stops before the evening starts.
  const parts = getSelectableHours(450, 1000, dayDivision).slice(0, 2);
  expect(parts).toMatchObject([
    { id: "450-780", minTime: 450, maxTime: 780 },
    { id: "780-1000", minTime: 780, maxTime: 1000 },
  ]);
  // The morning is cut to 600 to 720, the same hours as the range from 10:00 to 12:00, so only the
  // range stays.
  expect(getTitles(600, 900, { ...dayDivision, morning: { start: 420, end: 720 } })).toEqual([
    "Afternoon",
    "10:00 - 12:00",
    "12:00 - 14:00",
    "14:00 - 15:00",
  ]);
});

// Without an evening the afternoon lasts until 1230. Without an afternoon, the hours from 780 to
// 1080 belong to no part.
test.each([
  [{ morning: dayDivision.morning, afternoon: dayDivision.afternoon }, ["Morning 450-780", "Afternoon 780-1230"]],
  [{ morning: dayDivision.morning, evening: dayDivision.evening }, ["Morning 450-780", "Evening 1080-1230"]],
  [{ afternoon: { start: "", end: "" } }, []],
  [{}, []],
])("leaves out parts of the day that the clinic has not set: %j", (parts, expected) => {
  // Only ranges of hours have " - " in their title, so this keeps the named parts.
  const partsOfDay = getSelectableHours(450, 1230, parts as typeof dayDivision).filter(
    ({ title }) => !title?.includes(" - "),
  );
  expect(partsOfDay.map(({ title, id }) => `${title} ${id}`)).toEqual(expected);
});
