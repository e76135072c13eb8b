import type { CalendarEvent } from "../bridge/bridge.ts";
import { requireApp } from "../core/app-argument.ts";
import type { Kiv } from "../core/kiv.ts";

const inOneYear = (from: Date): Date => {
  const date = new Date(from);
  date.setFullYear(date.getFullYear() + 1);
  return date;
};

/** The events of all calendars of the device; a calendar that cannot be read adds nothing. */
export async function getDeviceEventsFromCalendar(
  KIV: Kiv,
  from?: Date | null,
  to?: Date | null,
): Promise<CalendarEvent[]> {
  requireApp(KIV);
  const now = new Date();
  const [start, end] = from || to ? [from || undefined, to || undefined] : [now, inOneYear(now)];
  const events: CalendarEvent[] = [];
  const calendars = await KIV.bridge.calendar.list();
  await Promise.all(
    calendars.map(async (calendar) => {
      events.push(...(await KIV.bridge.calendar.findEvents(calendar, start, end).catch(() => [])));
    }),
  );
  return events;
}
