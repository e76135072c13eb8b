/*
 * Checks, for one family at a time, whom prescribedPatient names for a typed identity number and
 * whether the stored prescription is still kept after leaveOthersPrescription. Each row builds its
 * own fake KIV from the signed-in patient's record, so no state passes between rows. Both calls
 * run on that same fake with the same typed number.
 */
import { expect, it } from "vitest";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { leaveOthersPrescription, prescribedPatient } from "./prescribed-patient.ts";
import { isPrescriptionKept, setPrescriptionSearch } from "./prescription-search.ts";

/**
 * Relative 6 has a number in the patient's own record, while 7 has only a name there, so a match
 * for 7 depends on a fetched record.
 */
const relatives = { parents: { 6: "Leo", 7: "Lia" }, parents_info: { 6: { idnumber: "LEO1" } } };

it.each<[string, string, Record<string, unknown>, string | null | undefined, boolean]>([
  ["the patient's own, typed as it is read", "ann a1", { idnumber: "ANNA1", ...relatives }, "5", true],
  ["a child's", "leo1", { idnumber: "ANNA1", ...relatives }, "6", true],
  ["a child's that only its own record tells", "LIA1", { idnumber: "ANNA1", ...relatives }, "7", true],
  ["nobody's in the family", "X", { idnumber: "ANNA1", ...relatives }, null, false],
  ["another's than that of a patient without relatives", "X", { idnumber: "ANNA1" }, null, false],
  ["one where nobody's is known", "X", {}, undefined, true],
  ["none", "", { idnumber: "ANNA1", ...relatives }, undefined, true],
])("a prescription with an identity number that is %s", async (_, typed, own, expected, isKept) => {
  const KIV = fakeKiv({
    localStorage: windowStore(),
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    config: { allowFamilies: () => true },
    getLoggedUserId: () => "5",
    getLoggedUserData: () => own,
    getLoggedUserDataField: (name: string) => Reflect.get(own, name),
    // Answers for user 7 only. The number comes back in lower case, so "LIA1" matches only because
    // codes are normalized before they are compared.
    ajaxRest: async ({ searchPath }: { searchPath: string }) =>
      searchPath === "users/7" ? { result: "OK", return: { idnumber: "lia1" } } : { result: "ERROR" },
  });
  expect(await prescribedPatient(KIV, typed)).toBe(expected);

  setPrescriptionSearch(KIV, { user_idnumber: typed, prescription_code: "RX" });
  await leaveOthersPrescription(KIV);
  expect(isPrescriptionKept(KIV)).toBe(isKept);
});
