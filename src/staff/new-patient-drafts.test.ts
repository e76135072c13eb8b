import { expect, it } from "vitest";
import { loadDraft, saveDraft } from "../core/memory/drafts.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { deleteDraftsOfRegisteredPatient } from "./new-patient-drafts.ts";

const found = { fname: "Karin", lname: "Moser", phone: "+393205551013", idnumber: "MSRKRN62A47A952S" };

it.each([
  ["the same person", { lname: "moser ", phone: "320 555 1013" }, false],
  ["another tax code", { lname: "Moser", fname: "Karin", idnumber: "MSRKRN90A41A952B" }, true],
  ["a value that the clinic lacks", { lname: "Moser", city: "Verona" }, true],
])("keeps the draft of a new patient only if it differs from the found patient: %s", (_, typedFields, isDraftKept) => {
  const KIV = fakeKiv({ localStorage: createTestWindowStore({}), isKioskKiv: () => false });
  saveDraft(KIV, "patient-new1", typedFields);
  deleteDraftsOfRegisteredPatient(KIV, found);
  expect(Object.keys(loadDraft(KIV, "patient-new1")).length > 0).toBe(isDraftKept);
});
