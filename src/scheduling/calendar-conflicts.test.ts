/*
 * Runs the search for calendar conflicts against a fake phone and checks which slots it marks and
 * when it asks for permission. Each simulated phone has its own mocks and reports conflicts as
 * start times instead of ids. The first table covers overlaps and holidays, and the later tests
 * cover the saved answer and the conditions that stop the check before the dialog.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { CalendarEvent } from "../bridge/bridge.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { findDeviceCalendarConflicts } from "./calendar-conflicts.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "./testing.ts";

beforeEach(() => {
  getPageGlobals().fromMobileApp = true;
});
// The globals outlive a single test, so the flag is removed again.
afterEach(() => {
  delete getPageGlobals().fromMobileApp;
});

const slots = [createSlot("2026-07-06 10:00"), createSlot("2026-07-06 10:30"), createSlot("2026-07-06 11:00")];

/**
 * Creates a phone whose calendar contains these events. `pressedButton` is the button that the user presses when the
 * app asks for permission.
 */
function createPhone(events: CalendarEvent[], pressedButton = 1, { settings = {}, members = {} } = {}) {
  // Button 1 grants permission. Any other number is saved as a refusal.
  const confirm = vi.fn().mockResolvedValue(pressedButton);
  const findEvents = vi.fn().mockResolvedValue(events);
  const bridge = { dialogs: { confirm }, calendar: { list: async () => [{ id: "1", name: "Home" }], findEvents } };
  // The overrides are spread last, so a test can switch the setting off or replace a member.
  const { KIV } = fakeKivWithSlotList({ showDeviceConflictsCalendar: 1, ...settings }, { bridge, ...members });
  const findConflictTimes = async (responses = [createSlotResponse(slots)]) => {
    const ids = await findDeviceCalendarConflicts(KIV, responses);
    return slots.filter(({ id }) => ids.includes(id)).map(({ startTime }) => startTime);
  };
  return { findConflictTimes, confirm, findEvents };
}
const createEvent = (from: string, to: string): CalendarEvent => ({
  startDate: `2026-07-06 ${from}`,
  endDate: `2026-07-06 ${to}`,
});

// Overlap is strict at both ends: an event ending at 10:00 leaves the 10:00 slot free. The iPhone
// row has no `allDay` and is dropped because its end falls on second 59. Without `allDay`, the
// Android row would cover all three slots.
it.each([
  ["marks both slots that an event overlaps", createEvent("10:15:00", "11:00:00"), ["10:00", "10:30"]],
  ["marks a slot that contains an event", createEvent("11:10:00", "11:15:00"), ["11:00"]],
  ["marks no slot if an event ends when the slot begins", createEvent("09:00:00", "10:00:00"), []],
  ["marks no slot for an iPhone's holiday", createEvent("00:00:00", "23:59:59"), []],
  [
    "marks no slot for an Android phone's holiday, which begins at midnight in UTC",
    { startDate: "2026-07-06 02:00:00", endDate: "2026-07-07 02:00:00", allDay: true },
    [],
  ],
])("%s", async (_, calendarEvent, expectedTimes) => {
  expect(await createPhone([calendarEvent]).findConflictTimes()).toEqual(expectedTimes);
});

it("asks for permission only once", async () => {
  const events = [createEvent("10:00:00", "11:00:00")];
  const [allowingPhone, refusingPhone] = [createPhone(events), createPhone(events, 2)];
  for (const { findConflictTimes, confirm } of [allowingPhone, refusingPhone]) {
    await findConflictTimes();
    await findConflictTimes();
    expect(confirm).toHaveBeenCalledTimes(1);
  }
  // The saved answer replaces the dialog, but the events are read again on each search.
  expect(allowingPhone.findEvents).toHaveBeenCalledTimes(2);
  expect(refusingPhone.findEvents).not.toHaveBeenCalled();
});

it.each([
  ["if several locations were searched", {}, [createSlotResponse(slots), createSlotResponse([])]],
  ["if there are no slots", {}, [createSlotResponse([])]],
  ["of staff", { members: { isAdminLoggedIn: () => true } }, [createSlotResponse(slots)]],
  ["if the clinic has turned that off", { settings: { showDeviceConflictsCalendar: 0 } }, [createSlotResponse(slots)]],
])("does not ask for access to the calendar %s", async (_, setup, responses) => {
  // This event overlaps the 10:00 slot, so an empty result shows that the condition stopped the
  // check.
  const { findConflictTimes, confirm } = createPhone([createEvent("10:00:00", "11:00:00")], 1, setup);
  expect(await findConflictTimes(responses)).toEqual([]);
  expect(confirm).not.toHaveBeenCalled();
});
