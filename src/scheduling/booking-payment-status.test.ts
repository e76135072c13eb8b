import { expect, it } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
import { buildPaymentKey, savePendingPayment } from "../services/pending-payments.ts";
import { type BookingPaymentStatus, fetchBookingPaymentStatus } from "./booking-payment-status.ts";

const unpaidAppointment = { payment_required: 2, activityPrice: "40.00", payment_status: 0, is_pending: 1 };

it.each<[expectedStatus: BookingPaymentStatus, appointments: object[], pendingPaymentIds: string[], chosenId?: string]>(
  [
    ["unpaid", [unpaidAppointment], []],
    ["begun", [unpaidAppointment], ["0"]],
    // The first of two appointments is being paid, and the second one is still unpaid.
    ["unpaid", [unpaidAppointment, unpaidAppointment], ["0"]],
    ["begun", [{ ...unpaidAppointment, payment_status: 2 }, unpaidAppointment], ["1"]],
    ["paid", [{ ...unpaidAppointment, payment_status: 2 }], ["0"]],
    ["cancelled", [{ ...unpaidAppointment, is_pending: constants.RES_ADMIN_CANCELLED }], ["0"]],
    ["paid", [{ ...unpaidAppointment, payment_required: 1 }], []],
    ["unpaid", [{ ...unpaidAppointment, payment_required: 1 }], [], "0"],
    ["paid", [{ ...unpaidAppointment, payment_required: 0 }], [], "0"],
    // The other appointment can be paid at the clinic.
    [
      "paid",
      [
        { ...unpaidAppointment, payment_status: 2 },
        { ...unpaidAppointment, payment_required: 1 },
      ],
      [],
      "0",
    ],
    // Nothing is left to pay after a coupon.
    ["paid", [{ ...unpaidAppointment, couponid: 3, online_activityPrice: "0.00" }], []],
    // Another user is signed in.
    ["closed", [{ result: "ERROR" }], []],
  ],
)("returns the payment status %s", async (expectedStatus, appointments, pendingPaymentIds, chosenId) => {
  const stored = new Map<string, unknown>();
  const KIV = fakeKiv({
    constants,
    config: { getInstanceConfig: () => undefined },
    getLoggedUserId: () => "7",
    permanentLocalStorage: {
      get: (name: string) => stored.get(name),
      set: (name: string, value: unknown) => stored.set(name, value),
    },
    ajaxRest: async ({ searchPath }: { searchPath: string }) => {
      const resid = searchPath.split("/")[1];
      const appointment = appointments[Number(resid)];
      return {
        result: "OK",
        return: { resid, ...appointment },
        ...(appointment && "result" in appointment && appointment),
      };
    },
  });
  for (const id of pendingPaymentIds) savePendingPayment(KIV, buildPaymentKey("reservation", id), "provider");
  const ids = appointments.map((_, id) => String(id));
  expect(await fetchBookingPaymentStatus(KIV, ids, chosenId)).toMatchObject({ payment: expectedStatus });
});
