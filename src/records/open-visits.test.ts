/*
 * Plays the states of a visit through `noteOpenVisit` and compares the phrase that `endOfOneVisit`
 * then gives. Both work on the same fake KIV, so the list kept in localStorage links them. The
 * second half of the test repeats the same states at a kiosk and expects the phrase for nothing to
 * do.
 */
import { expect, it } from "vitest";
import { endOfOneVisit } from "../core/session/one-visit.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { noteOpenVisit } from "./open-visits.ts";
import type { ReservationFields } from "./reservation-fields.ts";

const unpaid = {
  is_pending: 1,
  payment_required: 2,
  payment_status: 0,
  created: Date.now() / 1000,
  start_date: "28/03/2099",
};
/**
 * Spread over `unpaid` under the same resid, this removes the earlier note: no payment is due and
 * nothing is left to confirm.
 */
const paid = { ...unpaid, is_pending: 0, payment_status: 2 };
const rule = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: 24 } };
const nothing = "KIV OTU Countdown Session Expired";

it.each<[string, ReservationFields[], string, object?]>([
  ["must be paid in time", [unpaid], "Kiv Visit End Unpaid Deadline"],
  ["must be paid some time", [unpaid], "Kiv Visit End Unpaid", {}],
  ["is paid", [unpaid, paid], nothing],
  ["was cancelled", [unpaid, { ...unpaid, is_pending: 4 }], nothing],
  ["can be paid at the clinic", [{ ...paid, payment_required: 1, payment_status: 0 }], nothing],
  ["the clinic has to confirm", [{ is_pending: 1 }], "Kiv Visit End To Approve"],
  ["must be paid, beside one to confirm", [{ is_pending: 1, resid: "8" }, unpaid], "Kiv Visit End Unpaid Deadline"],
])("whoever came for one visit that %s reads at its end what is to be done", (_, states, phrase, policy = rule) => {
  // `isKioskKiv` reads this variable at the time of the call, so assigning "7" later turns the
  // same KIV into a kiosk.
  let kiosk: string | false = false;
  const KIV = fakeKiv({
    isOneTimeUser: () => true,
    isKioskKiv: () => kiosk,
    localStorage: windowStore(),
    config: {
      getInstanceConfig: (name: string) => name === "reservationPaymentPolicy" && policy,
      isPortalInstance: () => false,
    },
  });
  // In the last row visit 8 is noted first, yet the payment for visit 7 must be read first,
  // because payments go to the front of the list.
  for (const visit of states) noteOpenVisit(KIV, { resid: "7", ...visit });
  expect(endOfOneVisit(KIV)).toMatchObject({ phrase });

  kiosk = "7";
  // Empties the list by hand, since a kiosk call leaves the stored notes as they are.
  KIV.localStorage.unset("openVisits");
  for (const visit of states) noteOpenVisit(KIV, { resid: "7", ...visit });
  expect(endOfOneVisit(KIV)).toMatchObject({ phrase: nothing });
});
