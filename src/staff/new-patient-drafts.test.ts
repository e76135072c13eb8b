/*
 * Saves one draft, reports a patient as found, and checks whether the draft survives. Only typed
 * fields are compared, so the missing first name in the first case does not count as a difference.
 */
import { expect, it } from "vitest";
import { loadDraft, saveDraft } from "../core/storage/drafts.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { deleteDraftsOfRegisteredPatient } from "./new-patient-drafts.ts";

const foundPatient = { fname: "Karin", lname: "Moser", phone: "+393205551013", idnumber: "MSRKRN62A47A952S" };

// "moser " equals "Moser" after trimming and normalizing, and the phone matches without its +39
// prefix. "Verona" is compared with an empty string, so that draft stays.
it.each([
  ["is deleted if it contains the same data", { lname: "moser ", phone: "320 555 1013" }, false],
  ["is kept if it contains another tax code", { lname: "Moser", fname: "Karin", idnumber: "MSRKRN90A41A952B" }, true],
  ["is kept if it contains a value that the clinic does not have", { lname: "Moser", city: "Verona" }, true],
])("when the patient is found, the draft of a new patient %s", (_, typedFields, isDraftKept) => {
  const KIV = fakeKiv({ localStorage: createTestWindowStore({}), isKioskKiv: () => false });
  saveDraft(KIV, "patient-new1", typedFields);
  deleteDraftsOfRegisteredPatient(KIV, foundPatient);
  expect(Object.keys(loadDraft(KIV, "patient-new1")).length > 0).toBe(isDraftKept);
});
