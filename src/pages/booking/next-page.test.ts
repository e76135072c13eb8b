/*
 * Checks what a booking leaves behind and what a returning user is told about it. The first test
 * follows a reservation from finishBooking into session storage and through a session reset. The
 * table test feeds made-up reservations through createLastBookingAlert and compares the message
 * that their payment and approval fields lead to.
 */
import { expect, test, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { fakeKivWithSession } from "../../core/session/session-testing.ts";
import type { AvailabilitiesState } from "../../scheduling/store/index.ts";
import { createLastBookingAlert, finishBooking } from "./next-page.ts";

test("deletes the data of a new appointment when the patient signs out", () => {
  const { KIV, signIn } = fakeKivWithSession();
  Object.assign(KIV, { goToPrintReservation: vi.fn() });
  signIn();
  const reservation = { id: "900", fname: "Ana", activityTitle: "Fertility advice" };
  finishBooking(KIV, { bookingData: {} } as AvailabilitiesState, reservation, { result: "OK" }, {});
  // Without this check, the last one would also pass if nothing had ever been stored.
  expect(JSON.stringify({ ...sessionStorage })).toContain("Fertility advice");
  KIV.resetSession();
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Fertility advice");
});

test.each<[string, string[], string | undefined, string, object?, boolean?]>([
  ["asks for the payment", ["7"], undefined, "Payment Time Left"],
  ["asks for the payments of several appointments", ["7", "8"], undefined, "Kiv Pay Pending Appointment: kept"],
  ["begins with the patient's name", ["7"], "Leo Rinaldi (03/09/2016)", "Leo Rinaldi (03/09/2016): Payment Time Left"],
  [
    "says that the clinic still has to confirm the appointment",
    ["7"],
    undefined,
    "Kiv Booking Found Unconfirmed",
    { payment_required: 0 },
  ],
  [
    "says that the appointment is booked",
    ["7"],
    undefined,
    "Kiv Booking Found",
    { payment_required: 0, is_pending: 0 },
  ],
  [
    "warns on a portal that the clinic may cancel an unpaid appointment",
    ["7"],
    undefined,
    "Payment Time Left Kiv Pay Deadline Portal",
    {},
    true,
  ],
])(
  "for a user who returns to a booked slot, the alert %s",
  async (_, resids, patientName, expectedText, reservationFields, isPortal = false) => {
    // The row's fields are spread last so that they win. With only payment_required: 0, is_pending
    // stays 1 and the alert is "Unconfirmed"; is_pending: 0 as well leads to "Kiv Booking Found".
    const bookedReservation = {
      payment_required: 2,
      activityPrice: "40.00",
      payment_status: 0,
      is_pending: 1,
      ...reservationFields,
    };
    const KIV = Object.assign(fakeKivWithSession().KIV, {
      constants,
      config: { getInstanceConfig: () => undefined, isPortalInstance: () => isPortal },
      permanentLocalStorage: { get: () => undefined },
      // Answers with one reservation per id, so "7" and "8" take the branch for several
      // appointments.
      ajaxRest: async () => ({ result: "OK", return: resids.map((resid) => ({ ...bookedReservation, resid })) }),
    });
    // Compares the whole message but not the alert's type.
    expect(await createLastBookingAlert(KIV, { id: "1", resids, patientName })).toMatchObject({
      msg: expectedText,
    });
  },
);
