import { beforeEach, expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { getPrescriptionCriteria, savePrescribedServiceBookedStatus } from "./prescription-criteria.ts";
import {
  getPrescriptionSearch,
  getSearchedOrFoundPrescription,
  saveFoundPrescription,
  savePrescriptionSearch,
} from "./prescription-search.ts";

const localStorage = createTestWindowStore();
const KIV = fakeKiv({
  localStorage,
  getLoggedUserId: () => "5",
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

const state = () => {
  const { activityid, providerSessionId, activities } = getPrescriptionSearch(KIV) ?? {};
  return [activityid, providerSessionId, activities?.map(({ booked }) => booked).join()];
};

it.each([
  ["booked", [3], 1, [undefined, "p", "1,1"]],
  ["booked beside the prescription", ["9"], 1, ["3", "p", "0,1"]],
  ["cancelled", ["4"], 0, [undefined, undefined, "0,0"]],
] as const)("a prescribed service that is %s", (_, ids, booked, expected) => {
  savePrescribedServiceBookedStatus(KIV, ids, { userid: "5" }, booked);
  expect(state()).toEqual(expected);
});

it.each([
  ["the signed-in patient", "A", { userid: "5" }, true],
  ["a relative", "A", { userid: "6" }, false],
  ["a relative whose number it names", "B", { userid: "6", idnumber: "B" }, true],
  ["a relative whose number nobody knows", "B", { userid: "6" }, true],
  ["a relative, where it names nobody,", "", { userid: "6" }, true],
  ["the signed-in patient, with a relative's prescription", "B", { userid: "5" }, false],
])("booking for %s uses the prescription with number %s: %s", (_, user_idnumber, patient, isUsed) => {
  savePrescriptionSearch(KIV, { user_idnumber, prescription_code: "RX", activities: [{ activityid: "3", booked: 0 }] });
  savePrescribedServiceBookedStatus(KIV, ["3"], patient, 1);
  expect(state()[2]).toBe(isUsed ? "1" : "0");
});

it("marks the services of a saved prescription as booked, without starting a search for it", () => {
  saveFoundPrescription(KIV, { user_idnumber: "A", prescription_code: "RX", activities: [{ activityid: "3" }] });
  savePrescribedServiceBookedStatus(KIV, ["3"], { userid: "5" }, 1);
  expect([getPrescriptionSearch(KIV), getSearchedOrFoundPrescription(KIV)?.activities]).toEqual([
    undefined,
    [{ activityid: "3", booked: 1 }],
  ]);
});

it.each([
  ["a service that it covers", { activityid: "3" }, true],
  ["another service", { activityid: "9" }, false],
  ["a service that has been booked with it", { activityid: "4" }, false],
  ["an appointment that is moved", { activityid: "3", reservationid: "7" }, false],
  ["a service with another prescription", { activityid: "3", prescription_code: "RY" }, false],
])("returns whether a search for %s sends the prescription: %s", (_, searched, isTold) => {
  expect(getPrescriptionCriteria(KIV, searched)).toEqual(
    isTold ? { prescription_code: "RX", providerSessionId: "p" } : {},
  );
});
