/*
 * Runs `lookUpBooked` against a fake `KIV` and checks which payment outcome it reports for each
 * row of a table. A row gives the visits that the platform answers with, the ids whose payment
 * this device remembers as begun, and sometimes the visit chosen for payment. A visit's position
 * in its row serves as its reservation id, which ties the three together.
 */
import { expect, it } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
import { paymentKey, rememberUnderWay } from "../services/payments-under-way.ts";
import { lookUpBooked, type PaymentOutcome } from "./prepaid.ts";

/**
 * Due without being chosen. In the rows below, payment_required 1 makes a visit due only when it
 * is chosen, and 0 not even then.
 */
const due = { payment_required: 2, activityPrice: "40.00", payment_status: 0, is_pending: 1 };

it.each<[outcome: PaymentOutcome, visits: object[], begun: string[], chosen?: string]>([
  ["unpaid", [due], []],
  ["begun", [due], ["0"]],
  // The first of two is on its way, and the second still waits for its payment.
  ["unpaid", [due, due], ["0"]],
  ["begun", [{ ...due, payment_status: 2 }, due], ["1"]],
  ["paid", [{ ...due, payment_status: 2 }], ["0"]],
  ["cancelled", [{ ...due, is_pending: constants.RES_ADMIN_CANCELLED }], ["0"]],
  ["paid", [{ ...due, payment_required: 1 }], []],
  ["unpaid", [{ ...due, payment_required: 1 }], [], "0"],
  ["paid", [{ ...due, payment_required: 0 }], [], "0"],
  // The other one can be paid at the clinic.
  [
    "paid",
    [
      { ...due, payment_status: 2 },
      { ...due, payment_required: 1 },
    ],
    [],
    "0",
  ],
  // A coupon has left nothing to pay.
  ["paid", [{ ...due, couponid: 3, online_activityPrice: "0.00" }], []],
  // Somebody else is signed in.
  ["closed", [{ result: "ERROR" }], []],
])("calls what was booked %s", async (outcome, visits, begun, chosen) => {
  // A new map for each row, so that a payment begun in one cannot make the next look begun.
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
      // The second segment of the path is the reservation id, and picks the visit at that
      // position.
      const resid = searchPath.split("/")[1];
      const visit = visits[Number(resid)];
      // Spread last, so that a visit with a result of its own turns the whole answer into that
      // refusal.
      return { result: "OK", return: { resid, ...visit }, ...(visit && "result" in visit && visit) };
    },
  });
  for (const id of begun) rememberUnderWay(KIV, paymentKey("reservation", id), "provider");
  const ids = visits.map((_, id) => String(id));
  expect(await lookUpBooked(KIV, ids, chosen)).toMatchObject({ payment: outcome });
});
