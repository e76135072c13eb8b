/*
 * Checks the one status that `fetchBookingPaymentStatus` derives for a group of appointments. Each
 * case combines the platform's answer, the payments begun on this device and, optionally, the
 * appointment for which the patient chose to pay online.
 */
import { expect, it } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
import { buildPaymentKey, savePendingPayment } from "../services/pending-payments.ts";
import { type BookingPaymentStatus, fetchBookingPaymentStatus } from "./booking-payment-status.ts";

/**
 * A required payment that is still open. The rows override single fields: `payment_required` 1
 * allows payment at the clinic, 0 rules out paying online, and `payment_status` 2 means paid.
 */
const unpaidAppointment = { payment_required: 2, activityPrice: "40.00", payment_status: 0, is_pending: 1 };

// Ids are positions in `appointments`, so "1" is the second one. One open required payment that
// was not begun makes the whole group "unpaid".
it.each<
  [
    expectedStatus: BookingPaymentStatus,
    condition: string,
    appointments: object[],
    pendingPaymentIds: string[],
    chosenId?: string,
  ]
>([
  ["unpaid", "the patient has not started a required payment", [unpaidAppointment], []],
  ["begun", "the patient has started to pay on this device", [unpaidAppointment], ["0"]],
  [
    "unpaid",
    "the patient has started to pay only one of two appointments",
    [unpaidAppointment, unpaidAppointment],
    ["0"],
  ],
  [
    "begun",
    "one appointment is paid, and the patient has started to pay the other one",
    [{ ...unpaidAppointment, payment_status: 2 }, unpaidAppointment],
    ["1"],
  ],
  ["paid", "the clinic has received the payment", [{ ...unpaidAppointment, payment_status: 2 }], ["0"]],
  [
    "cancelled",
    "the clinic has cancelled the appointment",
    [{ ...unpaidAppointment, is_pending: constants.RES_ADMIN_CANCELLED }],
    ["0"],
  ],
  ["paid", "the appointment can also be paid at the clinic", [{ ...unpaidAppointment, payment_required: 1 }], []],
  [
    "unpaid",
    "the patient has chosen to pay online, although this is optional",
    [{ ...unpaidAppointment, payment_required: 1 }],
    [],
    "0",
  ],
  ["paid", "the appointment cannot be paid online", [{ ...unpaidAppointment, payment_required: 0 }], [], "0"],
  [
    "paid",
    "one appointment is paid, and the other one can be paid at the clinic",
    [
      { ...unpaidAppointment, payment_status: 2 },
      { ...unpaidAppointment, payment_required: 1 },
    ],
    [],
    "0",
  ],
  [
    "paid",
    "a coupon covers the whole price",
    [{ ...unpaidAppointment, couponid: 3, online_activityPrice: "0.00" }],
    [],
  ],
  ["closed", "another user is signed in", [{ resid: "9" }], []],
])("returns the payment status '%s' if %s", async (expectedStatus, _, appointments, pendingPaymentIds, chosenId) => {
  // A new map for each case keeps begun payments from leaking into the next row.
  const stored = new Map<string, unknown>();
  const KIV = fakeKiv({
    constants,
    config: { getInstanceConfig: () => undefined, isPortalInstance: () => false },
    getLoggedUserId: () => "7",
    permanentLocalStorage: {
      get: (name: string) => stored.get(name),
      set: (name: string, value: unknown) => stored.set(name, value),
    },
    isAdminLoggedIn: () => false,
    // The position serves as `resid` unless the row sets its own. In the "closed" row the answer
    // holds 9 although 0 was asked for.
    ajaxRest: async () => ({
      result: "OK",
      return: appointments.map((appointment, id) => ({ resid: String(id), ...appointment })),
    }),
  });
  // Payments must be stored before the status is fetched, under the same ids that the answer uses.
  for (const id of pendingPaymentIds) savePendingPayment(KIV, buildPaymentKey("reservation", id), "provider");
  const ids = appointments.map((_, id) => String(id));
  expect(await fetchBookingPaymentStatus(KIV, ids, chosenId)).toMatchObject({ payment: expectedStatus });
});
