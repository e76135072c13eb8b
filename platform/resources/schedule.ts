import type { Activity } from "../demo/activities.ts";
import { catalogue, type Doctor, getDoctorsForService } from "../demo/catalogue.ts";
import { generateWeekSlots } from "../demo/generated-slots.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { DAY_SECONDS, getStartOfDay, HOUR_SECONDS, MINUTE_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { isNotCancelled } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { findSession } from "./sessions-store.ts";

export interface CalendarSlot {
  resourceid: string;
  areaid: string;
  start: WallSeconds;
  end: WallSeconds;
}

interface SlotLock extends CalendarSlot {
  sessionid: string;
  until: number;
}

const LOCK_SECONDS = 10 * MINUTE_SECONDS;

/** Number of days ahead for which a search finds free slots. */
export const BOOKABLE_DAYS = 90;

/** Slots that a user is about to book. A lock ends after ten minutes or with the user's session. */
const slotLocks = defineClinicState(() => new Map<string, SlotLock>());

/** Slots that another system has booked. The platform learns this only when a patient tries to book them. */
export const externallyBookedSlots = defineClinicState((): CalendarSlot[] => []);

interface IgnoredOccupancy {
  /** Session of the user. Slots that this session has locked count as free. */
  sessionid?: string;
  /** Id of the appointment that is being rescheduled. Its current slot counts as free. */
  rescheduledResid?: string;
}

export const overlaps = (a: Pick<CalendarSlot, "start" | "end">, b: Pick<CalendarSlot, "start" | "end">) =>
  a.start < b.end && b.start < a.end;

/**
 * Returns the occupied slots, by doctor. Leaves out slots that the user's own session has locked, and the appointment
 * that is being rescheduled.
 */
const getOccupiedSlots = (
  clinic: Clinic,
  { sessionid = "", rescheduledResid = "" }: IgnoredOccupancy,
): Map<string, CalendarSlot[]> => {
  const occupiedSlots = new Map<string, CalendarSlot[]>();
  const add = (slot: CalendarSlot) => {
    const doctorSlots = occupiedSlots.get(slot.resourceid);
    if (doctorSlots) doctorSlots.push(slot);
    else occupiedSlots.set(slot.resourceid, [slot]);
  };
  for (const appointment of appointments(clinic).values())
    if (appointment.resid !== rescheduledResid && isNotCancelled(appointment)) add(appointment);
  for (const slotLock of slotLocks(clinic).values()) {
    const isLocked = slotLock.until > clinic.unixSeconds() && findSession(clinic, slotLock.sessionid) !== undefined;
    if (isLocked && slotLock.sessionid !== sessionid) add(slotLock);
  }
  externallyBookedSlots(clinic).forEach(add);
  return occupiedSlots;
};

const getWorkingHours = (doctor: Doctor, moment: WallSeconds) => {
  const day = getStartOfDay(moment);
  const [areaid, opens, closes] = doctor.weeklyHours[new Date(day * 1000).getUTCDay()] ?? ["", 0, 0];
  return { areaid, opens: day + opens * HOUR_SECONDS, closes: day + closes * HOUR_SECONDS };
};

const findDoctor = (clinic: Clinic, resourceid: string): Doctor | undefined =>
  catalogue(clinic).doctors.find((doctor) => doctor.resourceid === resourceid);

/**
 * Returns true for slots that end in the last 30 minutes of the working day, if the doctor keeps these for the front
 * desk.
 */
export const isReservedForFrontDesk = (doctor: Doctor, { start, end }: CalendarSlot): boolean =>
  doctor.reservesLastHalfHour && end > getWorkingHours(doctor, start).closes - 30 * MINUTE_SECONDS;

export const isSlotFree = (clinic: Clinic, slot: CalendarSlot, ignoredOccupancy: IgnoredOccupancy = {}): boolean => {
  const doctor = findDoctor(clinic, slot.resourceid);
  if (!doctor || slot.start <= clinic.wallSeconds()) return false;
  const { areaid, opens, closes } = getWorkingHours(doctor, slot.start);
  return (
    areaid === slot.areaid &&
    slot.start >= opens &&
    slot.end <= closes &&
    !getOccupiedSlots(clinic, ignoredOccupancy)
      .get(slot.resourceid)
      ?.some((occupiedSlot) => overlaps(occupiedSlot, slot))
  );
};

export const lockSlot = (clinic: Clinic, slot: CalendarSlot, sessionid: string): void => {
  slotLocks(clinic).set(`${sessionid} ${slot.resourceid} ${slot.start}`, {
    ...slot,
    sessionid,
    until: clinic.unixSeconds() + LOCK_SECONDS,
  });
};

/**
 * Simulates that another system has booked the last slot of a day, for doctors with a `lastSlotException`. Returns this
 * error code and removes the slot from the free slots. Returns an empty text if there is no conflict.
 */
export const simulateExternalConflict = (clinic: Clinic, slot: CalendarSlot): string => {
  const doctor = findDoctor(clinic, slot.resourceid);
  const isLastOfDay = doctor && slot.end + (slot.end - slot.start) > getWorkingHours(doctor, slot.start).closes;
  if (!doctor?.lastSlotException || !isLastOfDay) return "";
  externallyBookedSlots(clinic).push(slot);
  return doctor.lastSlotException;
};

export interface SlotSearch extends IgnoredOccupancy {
  activity: Activity;
  /** Ids of the doctors and locations to search. Undefined or empty for all. */
  resourceids?: string[];
  areaids?: string[];
  from: WallSeconds;
  days: number;
  /** Whether to include the slots that only the front desk can book. */
  includesReserved?: boolean;
}

/** Returns the free slots for a service, earliest first. */
export const findFreeSlots = (clinic: Clinic, search: SlotSearch): CalendarSlot[] => {
  const { activity, resourceids = [], areaids = [], days, includesReserved = false } = search;
  const now = clinic.wallSeconds();
  const first = getStartOfDay(Math.max(search.from, now));
  const end = Math.min(first + days * DAY_SECONDS, getStartOfDay(now) + BOOKABLE_DAYS * DAY_SECONDS);
  const length = activity.duration * MINUTE_SECONDS;
  const occupiedSlots = getOccupiedSlots(clinic, search);
  const isAvailable = (slot: CalendarSlot) =>
    slot.start > now && !occupiedSlots.get(slot.resourceid)?.some((occupiedSlot) => overlaps(occupiedSlot, slot));
  const matchesFilter = (allowedIds: string[], id: string) => !allowedIds.length || allowedIds.includes(id);

  const freeSlots: CalendarSlot[] = [];
  if (clinic.slotsPerWeek) {
    for (const generatedSlot of generateWeekSlots(clinic, first)) {
      const slot = { ...generatedSlot, end: generatedSlot.start + length };
      if (matchesFilter(resourceids, slot.resourceid) && matchesFilter(areaids, slot.areaid) && isAvailable(slot))
        freeSlots.push(slot);
    }
    return freeSlots.sort((a, b) => a.start - b.start);
  }
  for (const doctor of getDoctorsForService(catalogue(clinic), activity)) {
    if (!matchesFilter(resourceids, doctor.resourceid)) continue;
    for (let day = first; day < end; day += DAY_SECONDS) {
      const { areaid, opens, closes } = getWorkingHours(doctor, day);
      if (!matchesFilter(areaids, areaid)) continue;
      for (let start = opens; start + length <= closes; start += length) {
        const slot = { resourceid: doctor.resourceid, areaid, start, end: start + length };
        if (isAvailable(slot) && (includesReserved || !isReservedForFrontDesk(doctor, slot))) freeSlots.push(slot);
      }
    }
  }
  return freeSlots.sort((a, b) => a.start - b.start);
};
