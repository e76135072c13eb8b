/*
 * Checks who can cancel an appointment and when the clinic's notice makes it too late. The clock
 * is frozen and each case changes a few fields of one cancellable appointment, so a failure points
 * to the rule behind those fields.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { canPatientCancel, canStaffCancel, isTooLateToCancel } from "./cancellation-rules.ts";
import type { ReservationFields } from "./reservation-fields.ts";

// Months count from zero, so this is noon on 15 June 2026. The appointment below starts 23 hours
// later, at 11:00 on 16 June.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) }));
afterEach(() => void vi.useRealTimers());

const createClinicKiv = (resCancelMinAdvance?: unknown, canCancel?: unknown) => {
  const settings: Record<string, unknown> = { dateFormat: "eu", timeFormat: 24, resCancelMinAdvance };
  return fakeKiv({
    config: { getInstanceConfig: (name: string) => settings[name] },
    // Answers only for the right to cancel, so a `Kiv` created without `canCancel` stands for
    // staff who lack it.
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

// The two booleans are the expected answers for the patient and for staff with the right. Moving
// the date to 15 June puts the start one hour before the frozen clock.
it.each<[string, ReservationFields, boolean, boolean]>([
  ["can be cancelled by patients and staff before it begins", {}, true, true],
  [
    "can be cancelled by patients and staff if patients request the cancellation",
    { deferred_cancel_enabled: 2 },
    true,
    true,
  ],
  [
    "can be cancelled only by staff if the clinic does not allow patients to cancel online",
    { deferred_cancel_enabled: "1" },
    false,
    true,
  ],
  [
    "can be cancelled only by staff if the insurance does not allow patients to cancel",
    { insurance_cancellation_disabled: "1" },
    false,
    true,
  ],
  ["can be cancelled only by staff if the platform marks it as not cancellable", { is_cancellable: "0" }, false, true],
  ["can be cancelled only by staff after it has begun", { start_date: "15/06/2026" }, false, true],
  ["cannot be cancelled again", { is_pending: "3" }, false, false],
])("an appointment %s", (_, fields, isPatientAllowed, isStaffAllowed) => {
  const KIV = createClinicKiv("", "1");
  const reservation = { ...appointment, ...fields };
  // The third check must be false in every case, because staff without the right cannot cancel
  // whatever the appointment's state.
  expect([
    canPatientCancel(KIV, reservation),
    canStaffCancel(KIV, reservation),
    canStaffCancel(createClinicKiv(), reservation),
  ]).toEqual([isPatientAllowed, isStaffAllowed, false]);
});

// The limit itself is still in time: 23 < 24 is too late, but 23 < 23 is not. An unset notice sets
// no deadline.
it.each([
  [24, true],
  ["23", false],
  [0, false],
  ["", false],
  [undefined, false],
])(
  "23 hours before the start, with a minimum notice of %j hours, isTooLateToCancel returns %s",
  (notice, isTooLate) => {
    expect(isTooLateToCancel(createClinicKiv(notice), appointment)).toBe(isTooLate);
  },
);
