/*
 * Checks how reservations are grouped into doctors, with a fixed time in place of the clock.
 */
import { expect, it } from "vitest";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getDoctorsOfPastAppointments } from "./doctors.ts";

const TODAY_TIMESTAMP = 1000;
const createReservation = (
  machid: string,
  created: number,
  start: number,
  isHiddenResource = 0,
): ReservationFields => ({
  machid,
  created,
  start_date_timestamp: start,
  isHiddenResource,
  resourceName: `Dr. ${machid}`,
});

it("leaves out hidden doctors, and doctors whose most recently booked appointment is in the future", () => {
  // The second and fifth entries share an id. The one created last (8) starts at 1001, after 1000,
  // so the doctor is dropped despite the start at 5.
  const reservations = [
    createReservation("today", 9, TODAY_TIMESTAMP),
    createReservation("to come", 8, TODAY_TIMESTAMP + 1),
    createReservation("hidden", 7, 5, 1),
    createReservation("booked late", 2, 5),
    createReservation("to come", 1, 5),
    createReservation("booked late", 3, 900),
  ];
  const recentDoctors = getDoctorsOfPastAppointments(
    reservations,
    ({ start_date_timestamp }) => Number(start_date_timestamp) <= TODAY_TIMESTAMP,
  );
  // Doctors come in the order in which their ids first appear, and keep all their reservations.
  expect(recentDoctors.map(({ name, reservations: doctorReservations }) => [name, doctorReservations.length])).toEqual([
    ["Dr. today", 1],
    ["Dr. booked late", 2],
  ]);
});
