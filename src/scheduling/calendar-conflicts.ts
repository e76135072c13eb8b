import type { CalendarEvent } from "../bridge/bridge.ts";
import { addDays } from "../core/formats/calendar-days.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { getDeviceEventsFromCalendar } from "../services/device-calendar.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import "./search-settings.ts";
import { getSlots, type SlotResponse } from "./slot.ts";

/** Storage key: whether the patient allows the app to read the phone's calendar. A new search asks again. */
const CALENDAR_PERMISSION_STORAGE_KEY = "conflictWithDeviceCalendarDialog";

interface BusyTime {
  start: number;
  end: number;
}

async function askForCalendarPermission(KIV: Kiv): Promise<boolean> {
  const savedPermission = KIV.localStorage.get(CALENDAR_PERMISSION_STORAGE_KEY);
  if (savedPermission !== undefined) return savedPermission;
  const pressedButton = await KIV.bridge.dialogs.confirm({
    message: t("Calendar Search Alert"),
    title: t("Calendar Search Alert Title"),
    buttons: [t("Yes"), t("Callbacks Reason No")],
  });
  KIV.localStorage.set(CALENDAR_PERMISSION_STORAGE_KEY, pressedButton === 1);
  return pressedButton === 1;
}

/**
 * Returns the phone's calendar events from today to the end of the week that begins on `firstDate`. Asks the patient
 * for permission, unless the patient has already answered during this search. Returns an empty list without permission,
 * or if the calendar cannot be read.
 */
async function getDeviceCalendarEventsForWeek(KIV: Kiv, firstDate: string): Promise<CalendarEvent[]> {
  if (!(await askForCalendarPermission(KIV))) return [];
  const from = new Date();
  from.setHours(0, 0, 0, 0);
  const days = KIV.constants.AVAILABILITIES_WEEK_NUM_DAYS_TO_SHOW;
  const to = addDays(humanDateToDateObj(KIV, firstDate, "12:00"), days);
  to.setHours(23, 59, 59, 0);
  return getDeviceEventsFromCalendar(KIV, from, to).catch(() => []);
}

/**
 * Parses a time of the phone's calendar. Replaces the space by a "T", because browsers parse the original format
 * differently.
 */
const parseLocalTime = (time: Date | string) => (time instanceof Date ? time : new Date(time.replace(" ", "T")));

/** Converts a local time to seconds as if it were in UTC, because the platform's slots have such timestamps. */
function convertToSlotTimestamp(time: Date | string): number {
  const date = parseLocalTime(time);
  return Math.floor(date.getTime() / 1000) - date.getTimezoneOffset() * 60;
}

function getBusyTimes(events: readonly CalendarEvent[]): BusyTime[] {
  return (
    events
      .filter(({ allDay }) => !allDay)
      .map(({ startDate, endDate }) => ({
        start: convertToSlotTimestamp(startDate),
        end: convertToSlotTimestamp(endDate),
      }))
      // Ignores the all-day events of phones that do not set `allDay`. Only these end in the last second of a minute.
      .filter(({ end }) => end % 60 !== 59)
  );
}

/**
 * Returns the ids of slots that overlap with an event in the phone's calendar. Returns an empty list for staff, outside
 * the mobile app, and if several locations were searched.
 */
export async function findDeviceCalendarConflicts(KIV: Kiv, responses: readonly SlotResponse[]): Promise<Id[]> {
  const slots = getSlots(responses[0]);
  const isCheckEnabled =
    responses.length === 1 &&
    isMobileApp(true) &&
    KIV.config.isSettingOn("showDeviceConflictsCalendar") &&
    !KIV.isAdminLoggedIn();
  if (!isCheckEnabled || !slots[0]) return [];
  try {
    const phoneEvents = getBusyTimes(await getDeviceCalendarEventsForWeek(KIV, slots[0].start_date));
    return slots
      .filter(({ start_datetime_timestamp: start, end_datetime_timestamp: end }) =>
        phoneEvents.some((event) => start < event.end && end > event.start),
      )
      .map(({ id }) => id);
  } catch (failure) {
    KIV.log(failure);
    return [];
  }
}
