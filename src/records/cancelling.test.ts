/*
 * Covers the permission checks for patients and staff, and the notice period, with a frozen clock.
 * The fake clinic supplies the settings and the staff right, and the rows override single fields
 * of a visit that both sides may cancel.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { isTooLateToCancel, mayPatientCancel, mayStaffCancel } from "./cancelling.ts";
import type { ReservationFields } from "./reservation-fields.ts";

// The time is local, without a zone. The visit starts at 11:00 the next day, which leaves 23 hours
// and makes the notices of 24 and "23" fall on either side of the limit.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) }));
afterEach(() => void vi.useRealTimers());

const clinic = (resCancelMinAdvance?: unknown, right?: unknown) => {
  const settings: Record<string, unknown> = { dateFormat: "eu", timeFormat: 24, resCancelMinAdvance };
  return fakeKiv({
    config: { getInstanceConfig: (name: string) => settings[name] },
    // Leaving out `right` gives undefined, which counts as no right to cancel.
    getLoggedUserDataField: (name: string) =>
      name === "is_operator_allowed_to_cancel_reservations" ? right : undefined,
  });
};

const visit: ReservationFields = { start_date: "16/06/2026", startTime: "11:00", is_pending: 0, is_cancellable: "1" };

// Numbers and digit strings are mixed on purpose of coverage: `deferred_cancel_enabled` is 2 in
// one row and "1" in another, and both must be understood.
it.each<[string, ReservationFields, boolean, boolean]>([
  ["that is to come", {}, true, true],
  ["that only the clinic cancels, on request", { deferred_cancel_enabled: 2 }, true, true],
  ["that nobody cancels online", { deferred_cancel_enabled: "1" }, false, true],
  ["whose insurance forbids it", { insurance_cancellation_disabled: "1" }, false, true],
  ["that the platform holds fast", { is_cancellable: "0" }, false, true],
  ["that has begun", { start_date: "15/06/2026" }, false, true],
  ["that is cancelled", { is_pending: "3" }, false, false],
])("an appointment %s: who may cancel it", (_, fields, patient, staff) => {
  const KIV = clinic("", "1");
  const one = { ...visit, ...fields };
  // The last value comes from a clinic without the staff right, so it stays false even where
  // `staff` is true.
  expect([mayPatientCancel(KIV, one), mayStaffCancel(KIV, one), mayStaffCancel(clinic(), one)]).toEqual([
    patient,
    staff,
    false,
  ]);
});

// Only a notice above 23 hours makes it too late. Zero, empty text and undefined all leave
// cancelling open.
it.each([
  [24, true],
  ["23", false],
  [0, false],
  ["", false],
  [undefined, false],
])("23 hours before, with a notice of %s hours, it is too late: %s", (notice, isTooLate) => {
  expect(isTooLateToCancel(clinic(notice), visit)).toBe(isTooLate);
});
