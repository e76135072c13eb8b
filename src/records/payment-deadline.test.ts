/*
 * Checks the payment deadline as text, as a sentence and for slots booked now, with the clock
 * fixed at noon in the clinic's time zone. The fake clinic takes the payment period and a portal
 * switch as parameters, and the rows vary the appointment. The expected times follow from three
 * moments: the booking, the end of the period and the start of the appointment.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { getPaymentDeadline, getPaymentDeadlineIfBookedNow, getPaymentDeadlineSentence } from "./payment-deadline.ts";

/** Noon at the clinic. The device is in another time zone. */
const NOW = Date.UTC(2026, 5, 15, 16);
/**
 * `advance` is the period as a clinic might write it, a number or free text. Settings not listed
 * here come back as undefined.
 */
const createClinicKiv = (advance: unknown, isPortal = false) =>
  fakeKiv({
    config: {
      getInstanceConfig: (name: string) =>
        ({
          reservationPaymentPolicy: { patientCancellationIfNotPaidWithin: { enabled: "1", advance } },
          timeZone: "America/New_York",
          dateFormat: "eu",
          timeFormat: 24,
        })[name],
      isPortalInstance: () => isPortal,
    },
  });
/**
 * Booked 7200 seconds before noon, at 10:00 clinic time. A period of 24 hours therefore ends on 16
 * June at 10:00, and 150 minutes end today at 12:30.
 */
const unpaidAppointment = {
  is_pending: 1,
  payment_required: 2,
  payment_status: 0,
  created: NOW / 1000 - 7200,
  start_date: "30/06/2026",
  startTime: "09:00",
};
/**
 * Starts two hours from now, before a 24-hour period ends, so the start itself becomes the
 * deadline.
 */
const todaysStart = { start_date: "15/06/2026", startTime: "14:00" };

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

// "2 giorni" is read by its first letter: g stands for 1440 minutes, which gives 17 June, 10:00.
// The w of "3 weeks" has no entry, and the period becomes NaN. Paid or cancelled appointments are
// filtered out, which leaves an empty list whose minimum is Infinity, also no deadline.
it.each([
  ["a payment period in hours", "24 hours", unpaidAppointment, "Tuesday Abbr 16 June, 10:00"],
  ["a payment period without a unit", 24, unpaidAppointment, "Tuesday Abbr 16 June, 10:00"],
  ["an Italian payment period in days", "2 giorni", unpaidAppointment, "Wednesday Abbr 17 June, 10:00"],
  ["a payment period in minutes", "150 minutes", unpaidAppointment, "Monday Abbr 15 June, 12:30"],
  [
    "an appointment that starts before the payment period ends",
    "24 hours",
    { ...unpaidAppointment, ...todaysStart },
    "Monday Abbr 15 June, 14:00",
  ],
  // Shows no deadline that is already over. The clinic will cancel this appointment soon.
  ["a payment period that has ended", "1 hour", unpaidAppointment, undefined],
  ["a payment period with an unknown unit", "3 weeks", unpaidAppointment, undefined],
  ["no payment period", "", unpaidAppointment, undefined],
  [
    "an appointment that can be paid at the clinic",
    "24 hours",
    { ...unpaidAppointment, payment_required: 1 },
    undefined,
  ],
  ["a paid appointment", "24 hours", { ...unpaidAppointment, payment_status: 1 }, undefined],
  ["a cancelled appointment", "24 hours", { ...unpaidAppointment, is_pending: 4 }, undefined],
])("with %s, the payment deadline is $3", (_, advance, appointment, deadline) => {
  expect(getPaymentDeadline(createClinicKiv(advance), appointment)).toBe(deadline);
  // A portal has no period of its own, so the same rows must give no deadline there.
  expect(getPaymentDeadline(createClinicKiv(advance, true), appointment)).toBeUndefined();
});

it.each([
  ["an unpaid appointment has a payment warning without a date", unpaidAppointment, "Kiv Pay Deadline Portal"],
  ["a paid appointment has no payment warning", { ...unpaidAppointment, payment_status: 1 }, ""],
  [
    "an appointment that can be paid at the clinic has no payment warning",
    { ...unpaidAppointment, payment_required: 1 },
    "",
  ],
])("in a portal, %s", (_, appointment, text) => {
  // The date is missing in both cases, but an advance payment that is due still brings the
  // portal's general warning.
  expect(getPaymentDeadlineSentence(createClinicKiv("24 hours", true), appointment)).toBe(text);
  expect(getPaymentDeadlineSentence(createClinicKiv(""), appointment)).toBe("");
});

// The first appointment would allow until 16 June, 10:00, but the second starts today at 14:00 and
// wins. The third is paid and does not count.
it("uses the earliest deadline of several appointments, and starts the period now for a new booking", () => {
  const KIV = createClinicKiv("24 hours");
  expect(
    getPaymentDeadline(
      KIV,
      unpaidAppointment,
      { ...unpaidAppointment, ...todaysStart },
      { ...unpaidAppointment, payment_status: 2 },
    ),
  ).toMatch(/14:00$/);
  // The old `created` value is replaced by the current time, so the 24 hours run from noon and not
  // from 10:00.
  expect(getPaymentDeadlineIfBookedNow(KIV, [unpaidAppointment])).toMatch(/16 June, 12:00$/);
});
