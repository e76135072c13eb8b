import type { CalendarEvent } from "../bridge/bridge.ts";
import type { Id } from "../core/envelope.ts";
import { addDays } from "../core/formats/calendar-days.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { getDeviceEventsFromCalendar } from "../services/device-calendar.ts";
import { isMobileApp } from "../utilities/browser.ts";
import "./search-settings.ts";
import { type SlotAnswer, slotsOf } from "./slot.ts";

/** The patient's answer; a new search asks again. */
const ALLOWED = "conflictWithDeviceCalendarDialog";

interface BusyTime {
  start: number;
  end: number;
}

async function mayReadCalendar(KIV: Kiv): Promise<boolean> {
  const known = KIV.localStorage.get(ALLOWED);
  if (known !== undefined) return known;
  const pressed = await KIV.bridge.dialogs.confirm({
    message: t("Calendar Search Alert"),
    title: t("Calendar Search Alert Title"),
    buttons: [t("Yes"), t("Callbacks Reason No")],
  });
  KIV.localStorage.set(ALLOWED, pressed === 1);
  return pressed === 1;
}

/** From today to the end of the week that begins on the given day. */
async function getDeviceCalendarEventsForWeek(KIV: Kiv, firstDate: string): Promise<CalendarEvent[]> {
  if (!(await mayReadCalendar(KIV))) return [];
  const from = new Date();
  from.setHours(0, 0, 0, 0);
  const days = KIV.constants.AVAILABILITIES_WEEK_NUM_DAYS_TO_SHOW;
  const to = addDays(humanDateToDateObj(KIV, firstDate, "12:00"), days);
  to.setHours(23, 59, 59, 0);
  return getDeviceEventsFromCalendar(KIV, from, to).catch(() => []);
}

/** The phone writes local times without a zone, which browsers do not all read alike. */
const toDate = (time: Date | string) => (time instanceof Date ? time : new Date(time.replace(" ", "T")));

/** The clock's time as if it were UTC, which is how the platform stamps slots. */
function clockSeconds(time: Date | string): number {
  const date = toDate(time);
  return Math.floor(date.getTime() / 1000) - date.getTimezoneOffset() * 60;
}

function busyTimes(events: readonly CalendarEvent[]): BusyTime[] {
  return (
    events
      .map(({ startDate, endDate }) => ({ start: clockSeconds(startDate), end: clockSeconds(endDate) }))
      // Only what lasts all day ends in the last second of a minute.
      .filter(({ end }) => end % 60 !== 59)
  );
}

/** Ids of the slots at which the phone's calendar holds something else. */
export async function findDeviceCalendarConflicts(KIV: Kiv, answers: readonly SlotAnswer[]): Promise<Id[]> {
  const slots = slotsOf(answers[0]);
  const isAsked =
    answers.length === 1 &&
    isMobileApp(true) &&
    KIV.config.isSettingOn("showDeviceConflictsCalendar") &&
    !KIV.isAdminLoggedIn();
  if (!isAsked || !slots[0]) return [];
  try {
    const busy = busyTimes(await getDeviceCalendarEventsForWeek(KIV, slots[0].start_date));
    return slots
      .filter(({ start_datetime_timestamp: start, end_datetime_timestamp: end }) =>
        busy.some((event) => start < event.end && end > event.start),
      )
      .map(({ id }) => id);
  } catch (failure) {
    KIV.log(failure);
    return [];
  }
}
