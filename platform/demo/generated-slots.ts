import type { Clinic } from "../kernel/clinic.ts";
import { DAY_SECONDS, getStartOfDay, HOUR_SECONDS, MINUTE_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { catalogue, createDoctor } from "./catalogue.ts";

const maxWeeklySlotsPerDoctor = 200;
const workdayStartHour = 8;
const workdayEndHour = 21;
const step = 20 * MINUTE_SECONDS;

const isGeneratedDoctor = (resourceid: string) => resourceid.startsWith("9");

/**
 * Sets the number of free slots in each week. Replaces the generated doctors by as many as these slots need, because
 * the slots of one doctor begin 20 minutes apart.
 */
export const setSlotsPerWeek = (clinic: Clinic, slots: number): void => {
  const clinicCatalogue = catalogue(clinic);
  const typologies = clinicCatalogue.typologies.map((typology) => typology.typologyid).join(" ");
  const week = (areaid: string) =>
    Object.fromEntries(
      [0, 1, 2, 3, 4, 5, 6].map((day) => [day, [areaid, workdayStartHour, workdayEndHour] as [string, number, number]]),
    );
  clinic.slotsPerWeek = slots;
  clinicCatalogue.doctors = [
    ...clinicCatalogue.doctors.filter((doctor) => !isGeneratedDoctor(doctor.resourceid)),
    ...Array.from({ length: Math.ceil(slots / maxWeeklySlotsPerDoctor) }, (_, position) =>
      createDoctor(String(9001 + position), `Dr. Number ${position + 1}`, typologies, week(String((position % 3) + 1))),
    ),
  ];
};

/**
 * Returns the slots of seven days, distributed evenly over days and doctors. The first day is the day of `from`, but
 * tomorrow at the earliest.
 */
export const generateWeekSlots = (clinic: Clinic, from: WallSeconds) => {
  const doctors = catalogue(clinic).doctors.filter((doctor) => isGeneratedDoctor(doctor.resourceid));
  const firstDay = Math.max(getStartOfDay(from), getStartOfDay(clinic.wallSeconds()) + DAY_SECONDS);
  return Array.from({ length: clinic.slotsPerWeek }, (_, position) => {
    const doctor = doctors[Math.floor(position / 7) % doctors.length];
    const slotOfDay = Math.floor(position / (7 * doctors.length));
    return {
      resourceid: doctor?.resourceid ?? "",
      areaid: doctor?.weeklyHours[0]?.[0] ?? "",
      start: firstDay + (position % 7) * DAY_SECONDS + workdayStartHour * HOUR_SECONDS + slotOfDay * step,
    };
  });
};
