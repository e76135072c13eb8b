/*
 * Creates a load of bookable slots for a demo clinic. `setSlotsPerWeek` must run first: it stores
 * the count on the clinic and puts enough generated doctors in the catalogue, and `generateWeek`
 * then spreads that count over those doctors.
 */
import type { Clinic } from "../kernel/clinic.ts";
import { DAY, HOUR, MINUTE, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { catalogue, newDoctor } from "./catalogue.ts";

/**
 * At most 29 slots fall on one day for a doctor (200 / 7, rounded up), so the last starts at
 * 17:20, before closing.
 */
const slotsPerDoctor = 200;
const openingHour = 8;
const closingHour = 21;
const step = 20 * MINUTE;

const isGeneratedDoctor = (resourceid: string) => resourceid.startsWith("9");

/** Adds enough doctors for this number of slots in each week. No doctor has two slots at the same time. */
export const setSlotsPerWeek = (clinic: Clinic, slots: number): void => {
  const clinicCatalogue = catalogue(clinic);
  const typologies = clinicCatalogue.typologies.map((typology) => typology.typologyid).join(" ");
  const week = (areaid: string) =>
    Object.fromEntries(
      [0, 1, 2, 3, 4, 5, 6].map((day) => [day, [areaid, openingHour, closingHour] as [string, number, number]]),
    );
  clinic.slotsPerWeek = slots;
  clinicCatalogue.doctors = [
    ...clinicCatalogue.doctors.filter((doctor) => !isGeneratedDoctor(doctor.resourceid)),
    ...Array.from({ length: Math.ceil(slots / slotsPerDoctor) }, (_, position) =>
      newDoctor(String(9001 + position), `Dr. Number ${position + 1}`, typologies, week(String((position % 3) + 1))),
    ),
  ];
};

/** Returns the slots of the seven days from `from`, distributed evenly over days and doctors. */
export const generateWeek = (clinic: Clinic, from: WallSeconds) => {
  const doctors = catalogue(clinic).doctors.filter((doctor) => isGeneratedDoctor(doctor.resourceid));
  // If `from` is today or earlier, the seven days start tomorrow by the clinic's clock.
  const firstDay = Math.max(startOfDay(from), startOfDay(clinic.wallSeconds()) + DAY);
  return Array.from({ length: clinic.slotsPerWeek }, (_, position) => {
    // Seven positions in a row give one doctor a slot on each day. With two doctors, position 7
    // moves to the second, and position 14 returns to the first, 20 minutes later.
    const doctor = doctors[Math.floor(position / 7) % doctors.length];
    const slotOfDay = Math.floor(position / (7 * doctors.length));
    return {
      resourceid: doctor?.resourceid ?? "",
      areaid: doctor?.week[0]?.[0] ?? "",
      start: firstDay + (position % 7) * DAY + openingHour * HOUR + slotOfDay * step,
    };
  });
};
