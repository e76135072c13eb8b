import type { CalendarEvent } from "../bridge/bridge.ts";
import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";

const addOneYear = (from: Date): Date => {
  const date = new Date(from);
  date.setFullYear(date.getFullYear() + 1);
  return date;
};

/**
 * Returns the events of all calendars on the device, by default those of the next year. Ignores calendars that cannot
 * be read.
 */
export async function getDeviceEventsFromCalendar(
  KIV: Kiv,
  from?: Date | null,
  to?: Date | null,
): Promise<CalendarEvent[]> {
  assertApp(KIV);
  const now = new Date();
  const [start, end] = from || to ? [from || undefined, to || undefined] : [now, addOneYear(now)];
  const events: CalendarEvent[] = [];
  const calendars = await KIV.bridge.calendar.list();
  await Promise.all(
    calendars.map(async (calendar) => {
      events.push(...(await KIV.bridge.calendar.findEvents(calendar, start, end).catch(() => [])));
    }),
  );
  return events;
}
