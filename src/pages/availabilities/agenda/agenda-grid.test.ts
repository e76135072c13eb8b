/*
 * Tests the arithmetic of the agenda grid and the text of an appointment. The cases share one set
 * of working hours and pass through buildAgendaGrid, whose bookings then go to
 * isOutsideWorkingHours or formatAppointmentText.
 */
import { expect, test } from "vitest";
import { fakeKivWithSlotList } from "../../../scheduling/testing.ts";
import { type AgendaBooking, buildAgendaGrid, formatAppointmentText, isOutsideWorkingHours } from "./agenda-grid.ts";

const { KIV } = fakeKivWithSlotList();
/**
 * Monday's row runs from 08:30 to 13:10, so its grid covers 08:00 to 14:00. Its times are strings
 * and the other row's are numbers, because both forms must work.
 */
const workingTimes = [
  { weekday: 1, startTime: "510", endTime: "790" },
  { weekday: 2, startTime: 0, endTime: 1440 },
];
const createBooking = (startTime: string, endTime: string, fields: Partial<AgendaBooking> = {}) => ({
  startTime,
  endTime,
  ...fields,
});

test("lists the working hours, rounded to full hours, in steps of 15 minutes", () => {
  const { hours } = buildAgendaGrid(KIV, workingTimes, [], "1");
  expect([hours[0], hours[1], hours.at(-1)]).toEqual([8 * 60, 8 * 60 + 15, 14 * 60]);
});

// Weekday 3 has no row, so the opening becomes Infinity and the closing -Infinity, which puts any
// appointment outside.
test("without working hours, every appointment is outside them", () => {
  const { hours, bookings } = buildAgendaGrid(KIV, workingTimes, [createBooking("09:00", "09:30")], 3);
  expect([hours, bookings.map(isOutsideWorkingHours)]).toEqual([[], [true]]);
});

// The grid starts at minute 480: 07:30 is 450 - 480 = -30, and 13:30 is 810 - 480 = 330. An end at
// exactly 840 still fits.
test.each([
  ["that starts before the opening", createBooking("07:30", "08:30"), -30, 60, true],
  ["that ends at the closing", createBooking("13:30", "14:00"), 330, 30, false],
  ["that ends after the closing", createBooking("13:30", "14:15"), 330, 45, true],
])(
  "positions an appointment %s, and detects whether it is outside the working hours",
  (_, booking, topUnits, heightUnits, isOutside) => {
    const { bookings } = buildAgendaGrid(KIV, workingTimes, [booking], 1);
    expect(bookings).toMatchObject([{ topUnits, heightUnits }]);
    expect(bookings.map(isOutsideWorkingHours)).toEqual([isOutside]);
  },
);

// custom_1 is left out because it has no definition, custom_3 because of its type.
test("the text of an appointment leaves out files and unknown fields", () => {
  const customValues = { custom_0: "Yes", custom_1: "not asked here", custom_3: "1", activityTitle: "Check-up" };
  const [gridBooking] = buildAgendaGrid(KIV, workingTimes, [createBooking("09:00", "09:30", customValues)], 1).bookings;
  const customFields = { custom_0: { properties: { type: 2 } }, custom_3: { properties: { type: 4 } } };
  expect(gridBooking && formatAppointmentText(gridBooking.infos, customFields)).toMatch(/^Check-up: 30\D*, Yes$/);
});
