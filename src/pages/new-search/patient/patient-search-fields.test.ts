/*
 * Covers the two functions that turn a patient into search fields and into an address line. The
 * table starts from settings that are all off, so a row shows the effect of just the settings it
 * names. Expected values are laid over `emptyFields`, which means that fields a row does not
 * mention must stay empty.
 */
import { expect, it } from "vitest";
import {
  formatPatientAddress,
  getPatientPreselection,
  type PatientPreselectionSettings,
} from "./patient-preselection.ts";

const allTurnedOff: PatientPreselectionSettings = {
  usesLastInsurance: false,
  usesLastLocation: false,
  searchesProvinces: false,
  searchesRegions: false,
  usesClinicSystem: false,
  usesAddress: false,
};
/**
 * The values serve the edge cases: "0" as a street number that must be left out, and a percent
 * sign in the plan that must arrive unchanged.
 */
const patient = {
  memberid: "1001",
  insuranceid: "2",
  insurance_plan: "A%B",
  preSelectLastBookedArea: { areaid: "4", province: "Verona", region: "Veneto" },
  address: "Via Mazzini",
  street_number: "0",
  city: "Verona",
};
const emptyFields = { userid: "1001", insuranceid: "", areaid: "", province: "", region: "", searchByAddress: "" };

// Province and region depend on two settings: with `searchesProvinces` alone they stay empty, and
// with `usesLastLocation` alone only the areaid is filled.
it.each<[string, Partial<PatientPreselectionSettings>, Record<string, string>]>([
  ["only the patient by default", {}, {}],
  ["the last insurance", { usesLastInsurance: true }, { insuranceid: "2" }],
  ["the last location", { usesLastLocation: true }, { areaid: "4" }],
  [
    "the province of the last location",
    { usesLastLocation: true, searchesProvinces: true },
    { areaid: "4", province: "Verona" },
  ],
  [
    "the region of the last location",
    { usesLastLocation: true, searchesRegions: true },
    { areaid: "4", region: "Veneto" },
  ],
  ["no province without the last location", { searchesProvinces: true, searchesRegions: true }, {}],
  ["the flag for a search near an address", { usesAddress: true }, { searchByAddress: "1" }],
  ["the insurance plan that the clinic's own system requires", { usesClinicSystem: true }, { cache_group: "A%B" }],
])("the search fields contain %s", (_, settings, expectedFields) =>
  expect(getPatientPreselection(patient, { ...allTurnedOff, ...settings })).toEqual({
    ...emptyFields,
    ...expectedFields,
  }),
);

// The userid must be emptied as well, and cache_group must be there as an empty string instead of
// missing, or the old plan would survive a merge.
it("clears all fields of the previous patient", () =>
  expect(getPatientPreselection(undefined, allTurnedOff)).toEqual({ ...emptyFields, userid: "", cache_group: "" }));

it("joins the parts of the address without empty ones, and returns null if there is no address", () => {
  expect(formatPatientAddress(patient, { ...allTurnedOff, usesAddress: true })).toBe("Via Mazzini Verona ");
  // With no parts the joined text is an empty string, which the function turns into null.
  expect(formatPatientAddress({}, { ...allTurnedOff, usesAddress: true })).toBeNull();
});
