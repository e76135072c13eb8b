import type { Clinic } from "../kernel/clinic.ts";
import { DAY, HOUR, MINUTE, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { catalogue, newDoctor } from "./catalogue.ts";

const ownTimes = 200;
const opens = 8;
const closes = 21;
const step = 20 * MINUTE;

const isExtra = (resourceid: string) => resourceid.startsWith("9");

/** Hires as many doctors as it takes for each week to hold this many free times; no doctor has two at once. */
export const fillWeeks = (clinic: Clinic, slots: number): void => {
  const all = catalogue(clinic);
  const typologies = all.typologies.map((one) => one.typologyid).join(" ");
  const week = (areaid: string) =>
    Object.fromEntries([0, 1, 2, 3, 4, 5, 6].map((day) => [day, [areaid, opens, closes] as [string, number, number]]));
  clinic.slotLoad = slots;
  all.doctors = [
    ...all.doctors.filter((one) => !isExtra(one.resourceid)),
    ...Array.from({ length: Math.ceil(slots / ownTimes) }, (_, position) =>
      newDoctor(String(9001 + position), `Dr. Number ${position + 1}`, typologies, week(String((position % 3) + 1))),
    ),
  ];
};

/** The free times of the seven days from `from`, spread evenly over days and doctors. */
export const fullWeek = (clinic: Clinic, from: WallSeconds) => {
  const doctors = catalogue(clinic).doctors.filter((one) => isExtra(one.resourceid));
  const first = Math.max(startOfDay(from), startOfDay(clinic.wall()) + DAY);
  return Array.from({ length: clinic.slotLoad }, (_, position) => {
    const doctor = doctors[Math.floor(position / 7) % doctors.length];
    const turn = Math.floor(position / (7 * doctors.length));
    return {
      resourceid: doctor?.resourceid ?? "",
      areaid: doctor?.week[0]?.[0] ?? "",
      start: first + (position % 7) * DAY + opens * HOUR + turn * step,
    };
  });
};
