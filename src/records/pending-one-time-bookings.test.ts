/*
 * Saves reminders for one or more appointment states and then asks for the alert at the end of a
 * one-time user's session. The saving function and the alert share one fake KIV, whose
 * localStorage carries the list between them. Every row is repeated at a kiosk, where no reminder
 * may be saved.
 */
import { expect, it } from "vitest";
import { getOneTimeSessionEndAlert } from "../core/session/one-time-user.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { updateOneTimeUserReminder } from "./pending-one-time-bookings.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/**
 * Also waits for the clinic's confirmation, but the payment is checked first and decides the text.
 */
const unpaid = {
  is_pending: 1,
  payment_required: 2,
  payment_status: 0,
  created: Date.now() / 1000,
  start_date: "28/03/2099",
};
const paid = { ...unpaid, is_pending: 0, payment_status: 2 };
/**
 * A plain 24 counts as hours, so the deadline is one day after `created`.
 */
const rule = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: 24 } };
const nothingToDo = "KIV OTU Countdown Session Expired";

// The fourth value replaces `rule`. With {} the payment is still due, but the text names no
// deadline.
it.each<[string, ReservationFields[], string, object?]>([
  ["must be paid in time", [unpaid], "Kiv Visit End Unpaid Deadline"],
  ["must be paid some time", [unpaid], "Kiv Visit End Unpaid", {}],
  ["is paid", [unpaid, paid], nothingToDo],
  ["was cancelled", [unpaid, { ...unpaid, is_pending: 4 }], nothingToDo],
  ["can be paid at the clinic", [{ ...paid, payment_required: 1, payment_status: 0 }], nothingToDo],
  ["the clinic has to confirm", [{ is_pending: 1 }], "Kiv Visit End To Approve"],
  ["must be paid, beside one to confirm", [{ is_pending: 1, resid: "8" }, unpaid], "Kiv Visit End Unpaid Deadline"],
])(
  "tells a one-time user at the end of the session what to do for an appointment that %s",
  (_, appointments, phrase, policy = rule) => {
    let kiosk: string | false = false;
    const KIV = fakeKiv({
      isOneTimeUser: () => true,
      isKioskKiv: () => kiosk,
      localStorage: createTestWindowStore(),
      config: {
        getInstanceConfig: (name: string) => name === "reservationPaymentPolicy" && policy,
        isPortalInstance: () => false,
      },
    });
    // Order matters: in the row "is paid", the second state of appointment 7 removes the reminder
    // that the first one saved.
    for (const visit of appointments) updateOneTimeUserReminder(KIV, { resid: "7", ...visit });
    expect(getOneTimeSessionEndAlert(KIV)).toMatchObject({ translationKey: phrase });

    kiosk = "7";
    // Without this the second expectation would still find the reminders of the ordinary device,
    // as the kiosk call does not touch the list.
    KIV.localStorage.unset("pendingOneTimeBookings");
    for (const visit of appointments) updateOneTimeUserReminder(KIV, { resid: "7", ...visit });
    expect(getOneTimeSessionEndAlert(KIV)).toMatchObject({ translationKey: nothingToDo });
  },
);
