/*
 * Checks which search fields a patient fills under which settings, and how the address line is
 * built. Each row of the table turns on some settings over `off` and lists only the fields that
 * differ from `plain`. The comparison covers the whole result, so a value that slips in without
 * its setting fails too.
 */
import { expect, it } from "vitest";
import { type PatientSettings, patientAddress, patientSearchFields } from "./patient-fields.ts";

const off: PatientSettings = {
  takesInsurance: false,
  takesPlace: false,
  searchesProvinces: false,
  searchesRegions: false,
  usesClinicSystem: false,
  usesAddress: false,
};
const anna = {
  memberid: "1001",
  insuranceid: "2",
  insurance_plan: "A%B",
  preSelectLastBookedArea: { areaid: "4", province: "Verona", region: "Veneto" },
  address: "Via Mazzini",
  street_number: "0",
  city: "Verona",
};
/**
 * Has no cache_group, because the function adds that key for a patient only if the clinic's system
 * is used and a plan exists.
 */
const plain = { userid: "1001", insuranceid: "", areaid: "", province: "", region: "", searchByAddress: "" };

it.each<[string, Partial<PatientSettings>, Record<string, string>]>([
  ["only the patient by itself", {}, {}],
  ["the insurance", { takesInsurance: true }, { insuranceid: "2" }],
  ["the place", { takesPlace: true }, { areaid: "4" }],
  ["the province", { takesPlace: true, searchesProvinces: true }, { areaid: "4", province: "Verona" }],
  ["the region", { takesPlace: true, searchesRegions: true }, { areaid: "4", region: "Veneto" }],
  ["no province without the place", { searchesProvinces: true, searchesRegions: true }, {}],
  ["that an address is searched", { usesAddress: true }, { searchByAddress: "1" }],
  ["the plan that the clinic's system wants", { usesClinicSystem: true }, { cache_group: "A%B" }],
])("takes over %s", (_, settings, changes) =>
  expect(patientSearchFields(anna, { ...off, ...settings })).toEqual({ ...plain, ...changes }),
);

// Without a patient, cache_group is present but empty, so that loading these fields overwrites the
// previous plan.
it("leaves nothing of a patient who is dropped", () =>
  expect(patientSearchFields(undefined, off)).toEqual({ ...plain, userid: "", cache_group: "" }));

it("writes the address without its empty parts", () => {
  // The street number "0" counts as empty and drops out. Each remaining part brings its own space,
  // hence the one at the end.
  expect(patientAddress(anna, { ...off, usesAddress: true })).toBe("Via Mazzini Verona ");
  expect(patientAddress({}, { ...off, usesAddress: true })).toBeNull();
});
