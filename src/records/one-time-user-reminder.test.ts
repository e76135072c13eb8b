/*
 * Runs each list of appointments through the saving function and then reads the alert for the end
 * of the session, both on one fake KIV. The outcome therefore depends on what the saving step
 * leaves in localStorage. Each row is played twice: first on an ordinary device, then at a kiosk,
 * where the default text must come back.
 */
import { expect, it } from "vitest";
import { getOneTimeSessionEndAlert } from "../core/session/one-time-user.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { updateOneTimeUserReminder } from "./one-time-user-reminder.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/**
 * `created` is in seconds. With the start in 2099, the 24-hour period from `created` ends first
 * and sets the deadline.
 */
const unpaidAppointment = {
  is_pending: 1,
  payment_required: 2,
  payment_status: 0,
  created: Date.now() / 1000,
  start_date: "28/03/2099",
};
const paidAppointment = { ...unpaidAppointment, is_pending: 0, payment_status: 2 };
const paymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: 24 } };
const DEFAULT_TEXT_KEY = "KIV OTU Countdown Session Expired";

// A row without a fourth value uses `paymentPolicy`. The empty policy has no `enabled` flag, so a
// payment is due but has no deadline.
it.each<[string, ReservationFields[], string, object?]>([
  ["reminded of a payment and its deadline", [unpaidAppointment], "Kiv Visit End Unpaid Deadline"],
  ["reminded of a payment without a deadline", [unpaidAppointment], "Kiv Visit End Unpaid", {}],
  ["not reminded of a paid appointment", [unpaidAppointment, paidAppointment], DEFAULT_TEXT_KEY],
  [
    "not reminded of a cancelled appointment",
    [unpaidAppointment, { ...unpaidAppointment, is_pending: 4 }],
    DEFAULT_TEXT_KEY,
  ],
  [
    "not reminded of an appointment that can be paid at the clinic",
    [{ ...paidAppointment, payment_required: 1, payment_status: 0 }],
    DEFAULT_TEXT_KEY,
  ],
  ["told that the clinic still has to confirm the appointment", [{ is_pending: 1 }], "Kiv Visit End To Approve"],
  [
    "reminded of a payment first, if the clinic also has to confirm another appointment",
    [{ is_pending: 1, resid: "8" }, unpaidAppointment],
    "Kiv Visit End Unpaid Deadline",
  ],
])("at the end of the session, a one-time user is %s", (_, appointments, expectedKey, policy = paymentPolicy) => {
  let kioskId: string | false = false;
  const KIV = fakeKiv({
    isOneTimeUser: () => true,
    isKioskKiv: () => kioskId,
    localStorage: createTestWindowStore(),
    config: {
      getInstanceConfig: (name: string) => name === "reservationPaymentPolicy" && policy,
      isPortalInstance: () => false,
    },
  });
  // Entries with the same resid are successive states of one appointment, and the last one
  // replaces the earlier ones. The spread comes after the default resid, so a row can name a
  // second appointment, such as 8.
  for (const appointment of appointments) updateOneTimeUserReminder(KIV, { resid: "7", ...appointment });
  expect(getOneTimeSessionEndAlert(KIV)).toMatchObject({ translationKey: expectedKey });

  kioskId = "7";
  // At a kiosk the function returns before it writes, so reminders from the first pass would
  // remain and hide the result of the second.
  KIV.localStorage.unset("pendingOneTimeBookings");
  for (const appointment of appointments) updateOneTimeUserReminder(KIV, { resid: "7", ...appointment });
  expect(getOneTimeSessionEndAlert(KIV)).toMatchObject({ translationKey: DEFAULT_TEXT_KEY });
});
