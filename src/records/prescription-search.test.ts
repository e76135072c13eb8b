/*
 * Checks how bookings and cancellations change the stored prescription, and when a search for
 * slots sends it. All tests share one fake KIV and one store, so the prescription is saved anew
 * before each test. Tests that need a different one overwrite it first.
 */
import { beforeEach, expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { getPrescriptionCriteria, savePrescribedServiceBookedStatus } from "./prescription-criteria.ts";
import {
  findEnteredPrescription,
  getPrescriptionSearch,
  savePrescriptionSearch,
  savePrescriptionWithoutService,
} from "./prescription-search.ts";

const localStorage = createTestWindowStore();
const KIV = fakeKiv({
  localStorage,
  getLoggedUserId: () => "5",
  // Lower case on purpose: it still has to match the "A" of the saved prescription.
  getLoggedUserDataField: (name: string) => (name === "idnumber" ? "a" : undefined),
});

beforeEach(() =>
  savePrescriptionSearch(KIV, {
    user_idnumber: "A",
    prescription_code: "RX",
    providerSessionId: "p",
    activityid: "3",
    activities: [
      { activityid: "3", booked: 0 },
      { activityid: "4", booked: 1 },
    ],
  }),
);

/**
 * Sums up the stored search as service, session and booked flags in the order of the activities,
 * so "0,1" means that service 3 is free and 4 is booked.
 */
const getSearchState = () => {
  const { activityid, providerSessionId, activities } = getPrescriptionSearch(KIV) ?? {};
  return [activityid, providerSessionId, activities?.map(({ booked }) => booked).join()];
};

// Booking 3 turns "0,1" into "1,1" and keeps session "p"; cancelling 4 gives "0,0" and drops the
// session. Both deselect service 3. Service 9 is not on the prescription, so its booking returns
// before anything is saved. The ids are numbers in one row and texts in others, because they are
// compared as text.
it.each([
  ["is marked as booked and deselected after its booking", [3], 1, [undefined, "p", "1,1"]],
  ["is unchanged after the booking of another service", ["9"], 1, ["3", "p", "0,1"]],
  [
    "can be booked again after a cancellation, with a new session of the prescription service",
    ["4"],
    0,
    [undefined, undefined, "0,0"],
  ],
] as const)("a prescribed service %s", (_, ids, booked, expected) => {
  savePrescribedServiceBookedStatus(KIV, ids, { userid: "5" }, booked);
  expect(getSearchState()).toEqual(expected);
});

// The signed-in patient is user 5 with number "a". For relative 6 without a number, "B" counts
// because it is not the patient's own, while "A" is refused because it is.
it.each([
  ["for the signed-in patient uses a prescription with the patient's own ID number", "A", { userid: "5" }, true],
  ["for a relative does not use a prescription with the signed-in patient's ID number", "A", { userid: "6" }, false],
  ["for a relative uses a prescription with the relative's ID number", "B", { userid: "6", idnumber: "B" }, true],
  [
    "for a relative with an unknown ID number uses a prescription with another ID number than the signed-in patient's",
    "B",
    { userid: "6" },
    true,
  ],
  ["for a relative uses a prescription without an ID number", "", { userid: "6" }, true],
  ["for the signed-in patient does not use a prescription with another ID number", "B", { userid: "5" }, false],
])("a booking %s", (_, user_idnumber, patient, isUsed) => {
  savePrescriptionSearch(KIV, { user_idnumber, prescription_code: "RX", activities: [{ activityid: "3", booked: 0 }] });
  savePrescribedServiceBookedStatus(KIV, ["3"], patient, 1);
  expect(getSearchState()[2]).toBe(isUsed ? "1" : "0");
});

it("marks the services of a saved prescription as booked, without starting a search for it", () => {
  // Saving this way also deletes the search that was stored before the test, so the booking has to
  // find the prescription under its other key and write it back there.
  savePrescriptionWithoutService(KIV, {
    user_idnumber: "A",
    prescription_code: "RX",
    activities: [{ activityid: "3" }],
  });
  savePrescribedServiceBookedStatus(KIV, ["3"], { userid: "5" }, 1);
  expect([getPrescriptionSearch(KIV), findEnteredPrescription(KIV)?.activities]).toEqual([
    undefined,
    [{ activityid: "3", booked: 1 }],
  ]);
});

it.each([
  ["a prescribed service sends the prescription", { activityid: "3" }, true],
  ["another service does not send the prescription", { activityid: "9" }, false],
  ["a prescribed service that is already booked does not send the prescription", { activityid: "4" }, false],
  [
    "a new slot of an existing appointment does not send the prescription",
    { activityid: "3", reservationid: "7" },
    false,
  ],
  [
    "a service with another prescription does not send the saved one",
    { activityid: "3", prescription_code: "RY" },
    false,
  ],
])("a search for %s", (_, searched, isSent) => {
  // No priority was saved, so it is left out of the result. Service 4 sends nothing because booked
  // services are filtered out before the ids are compared.
  expect(getPrescriptionCriteria(KIV, searched)).toEqual(
    isSent ? { prescription_code: "RX", providerSessionId: "p" } : {},
  );
});
