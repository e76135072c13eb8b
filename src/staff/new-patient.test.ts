/*
 * Covers which typed data makes a draft count as the found patient's: every filled field has to
 * match, and one different or additional value keeps it.
 */
import { expect, it } from "vitest";
import { keepDraft, readDraft } from "../core/memory/drafts.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { forgetFoundPatient } from "./new-patient.ts";

const found = { fname: "Karin", lname: "Moser", phone: "+393205551013", idnumber: "MSRKRN62A47A952S" };

it.each([
  ["the same person", { lname: "moser ", phone: "320 555 1013" }, false],
  ["a namesake with another tax code", { lname: "Moser", fname: "Karin", idnumber: "MSRKRN90A41A952B" }, true],
  ["somebody of whom more is known than the clinic has", { lname: "Moser", city: "Verona" }, true],
])("a new patient who is being typed stays, unless the one found is %s", (_, typed, stays) => {
  const KIV = fakeKiv({ localStorage: windowStore({}), isKioskKiv: () => false });
  // The draft's name has to begin with "patient-new", and a last name has to be typed, or the
  // draft would stay whatever else matches.
  keepDraft(KIV, "patient-new1", typed);
  forgetFoundPatient(KIV, found);
  expect(Object.keys(readDraft(KIV, "patient-new1")).length > 0).toBe(stays);
});
