/*
 * Checks how findPrescriptionPatient resolves a typed identity number to the user, a relative,
 * null or undefined, and whether a visitor's stored prescription outlives a sign-in. The family
 * cases need no storage, because the number is passed in directly; the sign-in cases save a search
 * first and then read it back.
 */
import { expect, it } from "vitest";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { findPrescriptionPatient } from "./prescription-patient.ts";
import {
  deletePrescriptionAfterStaffSignIn,
  getPrescriptionSearch,
  savePrescriptionSearch,
} from "./prescription-search.ts";

const relatives = { parents: { 6: "Leo", 7: "Lia" }, parents_info: { 6: { idnumber: "LEO1" } } };

// Null and undefined are different results: null means that a number was typed but matched nobody,
// undefined that there was no number to look for. With an empty user record the comparison gives
// undefined rather than false, and without an owner the result is still null.
it.each<[string, string, Record<string, unknown>, string | null | undefined]>([
  [
    "the user for the user's own ID number, typed with a space and in lower case",
    "ann a1",
    { idnumber: "ANNA1", ...relatives },
    "5",
  ],
  ["a child for the child's ID number", "leo1", { idnumber: "ANNA1", ...relatives }, "6"],
  [
    "a child whose ID number is missing in the user's record and must be fetched",
    "LIA1",
    { idnumber: "ANNA1", ...relatives },
    "7",
  ],
  ["null for an ID number that nobody in the family has", "X", { idnumber: "ANNA1", ...relatives }, null],
  ["null for another ID number if the user has no relatives", "X", { idnumber: "ANNA1" }, null],
  ["null if the user's record contains no ID number", "X", {}, null],
  ["undefined without an ID number", "", { idnumber: "ANNA1", ...relatives }, undefined],
])("as the patient of a prescription, returns %s", async (_, typedIdNumber, userData, expected) => {
  const KIV = fakeKiv({
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    config: { allowFamilies: () => true },
    getLoggedUserId: () => "5",
    getLoggedUserData: () => userData,
    getLoggedUserDataField: (name: string) => Reflect.get(userData, name),
    // Any user other than 7 gets an error, which the lookup has to survive as an unknown number.
    ajaxRest: async ({ searchPath }: { searchPath: string }) =>
      searchPath === "users/7" ? { result: "OK", return: { idnumber: "lia1" } } : { result: "ERROR" },
  });
  expect(await findPrescriptionPatient(KIV, typedIdNumber)).toBe(expected);
});

it.each([
  ["is kept after a patient signs in", false],
  ["is deleted after staff sign in", true],
])("a visitor's prescription %s", (_, isStaff) => {
  const KIV = fakeKiv({ localStorage: createTestWindowStore(), isAdminLoggedIn: () => isStaff });
  // The number must not be empty here: a prescription without one is kept even when staff sign in,
  // so the staff case would fail.
  savePrescriptionSearch(KIV, { user_idnumber: "X", prescription_code: "RX" });
  deletePrescriptionAfterStaffSignIn(KIV);
  expect(getPrescriptionSearch(KIV) === undefined).toBe(isStaff);
});
