import type { Activity } from "../demo/activities.ts";
import { catalogue, type Doctor, doctorsFor } from "../demo/catalogue.ts";
import { fullWeek } from "../demo/full-weeks.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { DAY, HOUR, MINUTE, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { stands } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { findSession } from "./sessions-store.ts";

export interface FreeTime {
  resourceid: string;
  areaid: string;
  start: WallSeconds;
  end: WallSeconds;
}

interface Hold extends FreeTime {
  sessionid: string;
  until: number;
}

const holdSeconds = 10 * MINUTE;

/** Appointments can be made so many days ahead. */
export const bookableDays = 90;

/** Times that somebody is about to book, as long as their session lasts. */
const holds = perClinic(() => new Map<string, Hold>());

/** Times that other systems have given away, as far as the platform has found out. */
export const givenAway = perClinic((): FreeTime[] => []);

interface Asker {
  /** Own holds are no obstacle. */
  sessionid?: string;
  /** The appointment that would leave its old time. */
  moved?: string;
}

export const overlaps = (a: Pick<FreeTime, "start" | "end">, b: Pick<FreeTime, "start" | "end">) =>
  a.start < b.end && b.start < a.end;

/** Everything that is taken, by doctor. */
const takenTimes = (clinic: Clinic, { sessionid = "", moved = "" }: Asker): Map<string, FreeTime[]> => {
  const taken = new Map<string, FreeTime[]>();
  const add = (time: FreeTime) => {
    const own = taken.get(time.resourceid);
    if (own) own.push(time);
    else taken.set(time.resourceid, [time]);
  };
  for (const one of appointments(clinic).values()) if (one.resid !== moved && stands(one)) add(one);
  for (const hold of holds(clinic).values()) {
    const isHeld = hold.until > clinic.unix() && findSession(clinic, hold.sessionid) !== undefined;
    if (isHeld && hold.sessionid !== sessionid) add(hold);
  }
  givenAway(clinic).forEach(add);
  return taken;
};

const workingDay = (doctor: Doctor, moment: WallSeconds) => {
  const day = startOfDay(moment);
  const [areaid, opens, closes] = doctor.week[new Date(day * 1000).getUTCDay()] ?? ["", 0, 0];
  return { areaid, opens: day + opens * HOUR, closes: day + closes * HOUR };
};

const doctorOf = (clinic: Clinic, resourceid: string): Doctor | undefined =>
  catalogue(clinic).doctors.find((one) => one.resourceid === resourceid);

/** Kept for the front desk to give away. */
export const isReserved = (doctor: Doctor, { start, end }: FreeTime): boolean =>
  doctor.frontDesk && end > workingDay(doctor, start).closes - 30 * MINUTE;

export const isFree = (clinic: Clinic, time: FreeTime, asker: Asker = {}): boolean => {
  const doctor = doctorOf(clinic, time.resourceid);
  if (!doctor || time.start <= clinic.wall()) return false;
  const { areaid, opens, closes } = workingDay(doctor, time.start);
  return (
    areaid === time.areaid &&
    time.start >= opens &&
    time.end <= closes &&
    !takenTimes(clinic, asker)
      .get(time.resourceid)
      ?.some((one) => overlaps(one, time))
  );
};

export const holdTime = (clinic: Clinic, time: FreeTime, sessionid: string): void => {
  holds(clinic).set(`${sessionid} ${time.resourceid} ${time.start}`, {
    ...time,
    sessionid,
    until: clinic.unix() + holdSeconds,
  });
};

/** Some doctors' last time of a day is gone already, and only an attempt to book it tells. */
export const foundGone = (clinic: Clinic, time: FreeTime): string => {
  const doctor = doctorOf(clinic, time.resourceid);
  const isLast = doctor && time.end + (time.end - time.start) > workingDay(doctor, time.start).closes;
  if (!doctor?.lastTimeGone || !isLast) return "";
  givenAway(clinic).push(time);
  return doctor.lastTimeGone;
};

export interface TimeSearch extends Asker {
  activity: Activity;
  /** Missing or empty lists mean any. */
  resourceids?: string[];
  areaids?: string[];
  from: WallSeconds;
  days: number;
  /** Also what is kept for the front desk. */
  withReserved?: boolean;
}

/** Free times of a service, earliest first. */
export const freeTimes = (clinic: Clinic, search: TimeSearch): FreeTime[] => {
  const { activity, resourceids = [], areaids = [], days, withReserved = false } = search;
  const now = clinic.wall();
  const first = startOfDay(Math.max(search.from, now));
  const end = Math.min(first + days * DAY, startOfDay(now) + bookableDays * DAY);
  const length = activity.duration * MINUTE;
  const taken = takenTimes(clinic, search);
  const fits = (time: FreeTime) => time.start > now && !taken.get(time.resourceid)?.some((one) => overlaps(one, time));
  const wanted = (all: string[], id: string) => !all.length || all.includes(id);

  const free: FreeTime[] = [];
  if (clinic.slotLoad) {
    for (const one of fullWeek(clinic, first)) {
      const time = { ...one, end: one.start + length };
      if (wanted(resourceids, time.resourceid) && wanted(areaids, time.areaid) && fits(time)) free.push(time);
    }
    return free.sort((a, b) => a.start - b.start);
  }
  for (const doctor of doctorsFor(catalogue(clinic), activity)) {
    if (!wanted(resourceids, doctor.resourceid)) continue;
    for (let day = first; day < end; day += DAY) {
      const { areaid, opens, closes } = workingDay(doctor, day);
      if (!wanted(areaids, areaid)) continue;
      for (let start = opens; start + length <= closes; start += length) {
        const time = { resourceid: doctor.resourceid, areaid, start, end: start + length };
        if (fits(time) && (withReserved || !isReserved(doctor, time))) free.push(time);
      }
    }
  }
  return free.sort((a, b) => a.start - b.start);
};
