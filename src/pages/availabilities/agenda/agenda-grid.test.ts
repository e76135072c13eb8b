import { expect, test } from "vitest";
import { slotKiv } from "../../../visit/testing.ts";
import { type AgendaBooking, appointmentText, buildAgendaGrid, isOutsideHours } from "./agenda-grid.ts";

const { KIV } = slotKiv();
const monday = [
  { weekday: 1, startTime: "510", endTime: "790" },
  { weekday: 2, startTime: 0, endTime: 1440 },
];
const visit = (startTime: string, endTime: string, more: Partial<AgendaBooking> = {}) => ({
  startTime,
  endTime,
  ...more,
});

test("a day shows its whole hours by the quarter", () => {
  const { hours } = buildAgendaGrid(KIV, monday, [], "1");
  expect([hours[0], hours[1], hours.at(-1)]).toEqual([8 * 60, 8 * 60 + 15, 14 * 60]);
});

test("on a day without working hours every appointment is outside them", () => {
  const { hours, bookings } = buildAgendaGrid(KIV, monday, [visit("09:00", "09:30")], 3);
  expect([hours, bookings.map(isOutsideHours)]).toEqual([[], [true]]);
});

test.each([
  ["before the opening", visit("07:30", "08:30"), -30, 60, true],
  ["up to the closing", visit("13:30", "14:00"), 330, 30, false],
  ["beyond the closing", visit("13:30", "14:15"), 330, 45, true],
])("an appointment %s is placed by its minutes", (_, booking, topUnits, heightUnits, isOutside) => {
  const { bookings } = buildAgendaGrid(KIV, monday, [booking], 1);
  expect(bookings).toMatchObject([{ topUnits, heightUnits }]);
  expect(bookings.map(isOutsideHours)).toEqual([isOutside]);
});

test("an appointment tells only what can be read", () => {
  const answers = { custom_0: "Yes", custom_1: "not asked here", custom_3: "1", activityTitle: "Check-up" };
  const [booking] = buildAgendaGrid(KIV, monday, [visit("09:00", "09:30", answers)], 1).bookings;
  const questions = { custom_0: { properties: { type: 2 } }, custom_3: { properties: { type: 4 } } };
  expect(booking && appointmentText(booking.infos, questions)).toMatch(/^Check-up: 30\D*, Yes$/);
});
