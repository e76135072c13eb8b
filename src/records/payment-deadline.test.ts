import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { getPaymentDeadline, getPaymentDeadlineIfBookedNow, getPaymentDeadlineSentence } from "./payment-deadline.ts";

/** Noon at the clinic. The device is in another time zone. */
const NOW = Date.UTC(2026, 5, 15, 16);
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
const due = {
  is_pending: 1,
  payment_required: 2,
  payment_status: 0,
  created: NOW / 1000 - 7200,
  start_date: "30/06/2026",
  startTime: "09:00",
};
const today = { start_date: "15/06/2026", startTime: "14:00" };

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

it.each([
  ["24 hours", due, "Tuesday Abbr 16 June, 10:00"],
  [24, due, "Tuesday Abbr 16 June, 10:00"],
  ["2 giorni", due, "Wednesday Abbr 17 June, 10:00"],
  ["150 minutes", due, "Monday Abbr 15 June, 12:30"],
  // The appointment starts before the payment period ends.
  ["24 hours", { ...due, ...today }, "Monday Abbr 15 June, 14:00"],
  // The deadline has passed, so the clinic will cancel the appointment soon.
  ["1 hour", due, undefined],
  ["3 weeks", due, undefined],
  ["", due, undefined],
  ["24 hours", { ...due, payment_required: 1 }, undefined],
  ["24 hours", { ...due, payment_status: 1 }, undefined],
  ["24 hours", { ...due, is_pending: 4 }, undefined],
])("with a period of %s, %o must be paid by %s", (advance, visit, deadline) => {
  expect(getPaymentDeadline(createClinicKiv(advance), visit)).toBe(deadline);
  expect(getPaymentDeadline(createClinicKiv(advance, true), visit)).toBeUndefined();
});

it.each([
  ["is still to be paid", due, "Kiv Pay Deadline Portal"],
  ["is paid", { ...due, payment_status: 1 }, ""],
  ["is paid at the clinic", { ...due, payment_required: 1 }, ""],
])("warns of a cancellation without a deadline when a portal's appointment %s", (_, visit, text) => {
  expect(getPaymentDeadlineSentence(createClinicKiv("24 hours", true), visit)).toBe(text);
  expect(getPaymentDeadlineSentence(createClinicKiv(""), visit)).toBe("");
});

it("uses the earliest deadline of several appointments, and starts the period now for a new booking", () => {
  const KIV = createClinicKiv("24 hours");
  expect(getPaymentDeadline(KIV, due, { ...due, ...today }, { ...due, payment_status: 2 })).toMatch(/14:00$/);
  expect(getPaymentDeadlineIfBookedNow(KIV, [due])).toMatch(/16 June, 12:00$/);
});
