import type { Activity } from "../demo/activities.ts";
import { catalogue, doctorsFor } from "../demo/catalogue.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { DAY, HOUR, MINUTE, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { appointments, stands } from "./appointments-store.ts";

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

export const holdSeconds = 10 * MINUTE;

/** Times that somebody is about to book. */
const holds = perClinic(() => new Map<string, Hold>());

const overlaps = (a: Pick<FreeTime, "start" | "end">, b: Pick<FreeTime, "start" | "end">) =>
  a.start < b.end && b.start < a.end;

const inWorkingHours = (clinic: Clinic, { resourceid, areaid, start, end }: FreeTime): boolean => {
  const doctor = catalogue(clinic).doctors.find((one) => one.resourceid === resourceid);
  const day = startOfDay(start);
  const hours = doctor?.week[new Date(day * 1000).getUTCDay()];
  return hours?.[0] === areaid && start >= day + hours[1] * HOUR && end <= day + hours[2] * HOUR;
};

/** `moved` is the appointment that would leave its old time for this one. */
export const isFree = (clinic: Clinic, time: FreeTime, sessionid: string, moved = ""): boolean =>
  time.start > clinic.wall() &&
  inWorkingHours(clinic, time) &&
  ![...appointments(clinic).values()].some(
    (one) => one.resid !== moved && one.resourceid === time.resourceid && stands(one) && overlaps(one, time),
  ) &&
  ![...holds(clinic).values()].some(
    (hold) =>
      hold.resourceid === time.resourceid &&
      hold.sessionid !== sessionid &&
      hold.until > clinic.unix() &&
      overlaps(hold, time),
  );

export const holdTime = (clinic: Clinic, time: FreeTime, sessionid: string): void => {
  holds(clinic).set(`${sessionid} ${time.resourceid} ${time.start}`, {
    ...time,
    sessionid,
    until: clinic.unix() + holdSeconds,
  });
};

export interface TimeSearch {
  activity: Activity;
  resourceids: string[];
  areaids: string[];
  from: WallSeconds;
  days: number;
  sessionid: string;
}

/** Free times of a service, earliest first; empty lists of doctors or places mean any. */
export const freeTimes = (clinic: Clinic, search: TimeSearch): FreeTime[] => {
  const { activity, resourceids, areaids, days, sessionid } = search;
  const first = startOfDay(Math.max(search.from, clinic.wall()));
  const length = activity.duration * MINUTE;
  const free: FreeTime[] = [];
  for (const { resourceid, week } of doctorsFor(catalogue(clinic), activity)) {
    if (resourceids.length && !resourceids.includes(resourceid)) continue;
    for (let day = first; day < first + days * DAY; day += DAY) {
      const [areaid, opens, closes] = week[new Date(day * 1000).getUTCDay()] ?? ["", 0, 0];
      if (areaids.length && !areaids.includes(areaid)) continue;
      for (let start = day + opens * HOUR; start + length <= day + closes * HOUR; start += length) {
        const time = { resourceid, areaid, start, end: start + length };
        if (isFree(clinic, time, sessionid)) free.push(time);
      }
    }
  }
  return free.sort((a, b) => a.start - b.start);
};
