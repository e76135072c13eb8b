import { expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { findPrescriptionPatient } from "./prescription-patient.ts";
import {
  deletePrescriptionAfterStaffSignIn,
  getPrescriptionSearch,
  savePrescriptionSearch,
} from "./prescription-search.ts";

const relatives = { parents: { 6: "Leo", 7: "Lia" }, parents_info: { 6: { idnumber: "LEO1" } } };

it.each<[string, string, Record<string, unknown>, string | null | undefined]>([
  ["the patient's own, typed as it is read", "ann a1", { idnumber: "ANNA1", ...relatives }, "5"],
  ["a child's", "leo1", { idnumber: "ANNA1", ...relatives }, "6"],
  ["a child's that only its own record tells", "LIA1", { idnumber: "ANNA1", ...relatives }, "7"],
  ["nobody's in the family", "X", { idnumber: "ANNA1", ...relatives }, null],
  ["another's than that of a patient without relatives", "X", { idnumber: "ANNA1" }, null],
  ["one where nobody's is known", "X", {}, null],
  ["none", "", { idnumber: "ANNA1", ...relatives }, undefined],
])(
  "finds the patient of a prescription with an identity number that is %s",
  async (_, typedIdNumber, userData, expected) => {
    const KIV = fakeKiv({
      isLoggedIn: () => true,
      isAdminLoggedIn: () => false,
      isOneTimeUser: () => false,
      config: { allowFamilies: () => true },
      getLoggedUserId: () => "5",
      getLoggedUserData: () => userData,
      getLoggedUserDataField: (name: string) => Reflect.get(userData, name),
      ajaxRest: async ({ searchPath }: { searchPath: string }) =>
        searchPath === "users/7" ? { result: "OK", return: { idnumber: "lia1" } } : { result: "ERROR" },
    });
    expect(await findPrescriptionPatient(KIV, typedIdNumber)).toBe(expected);
  },
);

it.each([
  ["a patient, who is asked whose it is,", false],
  ["no staff", true],
])("keeps a visitor's prescription after the sign-in for %s", (_, isStaff) => {
  const KIV = fakeKiv({ localStorage: createTestWindowStore(), isAdminLoggedIn: () => isStaff });
  savePrescriptionSearch(KIV, { user_idnumber: "X", prescription_code: "RX" });
  deletePrescriptionAfterStaffSignIn(KIV);
  expect(getPrescriptionSearch(KIV) === undefined).toBe(isStaff);
});
