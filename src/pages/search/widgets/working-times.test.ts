import { expect, test } from "vitest";
import { workingTimes } from "./working-times.ts";

const division = {
  morning: { start: 420, end: 780 },
  afternoon: { start: 780, end: 1080 },
  evening: { start: 1080, end: 1380 },
};
const titles = (start: number, end: number, parts: Parameters<typeof workingTimes>[2] = division) =>
  workingTimes(start, end, parts).map((one) => one.title);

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
])("a day from minute %d to %d", (start, end, expected) => {
  expect(titles(start, end)).toEqual(expected);
});

test("the hours of a part of the day end with it, or with the day", () => {
  const parts = workingTimes(450, 1000, division).slice(0, 2);
  expect(parts).toMatchObject([
    { id: "450-780", minTime: 450, maxTime: 780 },
    { id: "780-1000", minTime: 780, maxTime: 1000 },
  ]);
  expect(titles(600, 900, { ...division, morning: { start: 420, end: 720 } })).toEqual([
    "Afternoon",
    "10:00 - 12:00",
    "12:00 - 14:00",
    "14:00 - 15:00",
  ]);
});

test.each([
  [{ morning: division.morning, afternoon: division.afternoon }, ["Morning 450-780", "Afternoon 780-1230"]],
  [{ morning: division.morning, evening: division.evening }, ["Morning 450-780", "Evening 1080-1230"]],
  [{ afternoon: { start: "", end: "" } }, []],
  [{}, []],
])("parts of the day that a clinic has not set are left out: %j", (parts, expected) => {
  const named = workingTimes(450, 1230, parts as typeof division).filter(({ title }) => !title?.includes(" - "));
  expect(named.map(({ title, id }) => `${title} ${id}`)).toEqual(expected);
});
