import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { canPatientCancel, canStaffCancel, isTooLateToCancel } from "./cancellation-rules.ts";
import type { ReservationFields } from "./reservation-fields.ts";

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) }));
afterEach(() => void vi.useRealTimers());

const createClinicKiv = (resCancelMinAdvance?: unknown, canCancel?: unknown) => {
  const settings: Record<string, unknown> = { dateFormat: "eu", timeFormat: 24, resCancelMinAdvance };
  return fakeKiv({
    config: { getInstanceConfig: (name: string) => settings[name] },
    getLoggedUserDataField: (name: string) =>
      name === "is_operator_allowed_to_cancel_reservations" ? canCancel : undefined,
  });
};

const appointment: ReservationFields = {
  start_date: "16/06/2026",
  startTime: "11:00",
  is_pending: 0,
  is_cancellable: "1",
};

it.each<[string, ReservationFields, boolean, boolean]>([
  ["that is to come", {}, true, true],
  ["that only the clinic cancels, on request", { deferred_cancel_enabled: 2 }, true, true],
  ["that nobody cancels online", { deferred_cancel_enabled: "1" }, false, true],
  ["whose insurance forbids it", { insurance_cancellation_disabled: "1" }, false, true],
  ["that the platform holds fast", { is_cancellable: "0" }, false, true],
  ["that has begun", { start_date: "15/06/2026" }, false, true],
  ["that is cancelled", { is_pending: "3" }, false, false],
])("returns who can cancel an appointment %s", (_, fields, patient, staff) => {
  const KIV = createClinicKiv("", "1");
  const reservation = { ...appointment, ...fields };
  expect([
    canPatientCancel(KIV, reservation),
    canStaffCancel(KIV, reservation),
    canStaffCancel(createClinicKiv(), reservation),
  ]).toEqual([patient, staff, false]);
});

it.each([
  [24, true],
  ["23", false],
  [0, false],
  ["", false],
  [undefined, false],
])("returns whether it is too late to cancel 23 hours before, with a notice of %s hours: %s", (notice, isTooLate) => {
  expect(isTooLateToCancel(createClinicKiv(notice), appointment)).toBe(isTooLate);
});
