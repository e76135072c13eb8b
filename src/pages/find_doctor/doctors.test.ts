import { expect, it } from "vitest";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { recentDoctors } from "./doctors.ts";

const TODAY = 1000;
const visit = (machid: string, created: number, start: number, isHiddenResource = 0): ReservationFields => ({
  machid,
  created,
  start_date_timestamp: start,
  isHiddenResource,
  resourceName: `Dr. ${machid}`,
});

it("patients know the doctors whose last booked appointment is not to come", () => {
  const reservations = [
    visit("today", 9, TODAY),
    visit("to come", 8, TODAY + 1),
    visit("hidden", 7, 5, 1),
    visit("booked late", 2, 5),
    visit("to come", 1, 5),
    visit("booked late", 3, 900),
  ];
  const found = recentDoctors(reservations, ({ start_date_timestamp }) => Number(start_date_timestamp) <= TODAY);
  expect(found.map(({ name, reservations: own }) => [name, own.length])).toEqual([
    ["Dr. today", 1],
    ["Dr. booked late", 2],
  ]);
});
