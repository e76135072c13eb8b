import { expect, it } from "vitest";
import {
  formatPatientAddress,
  getPatientSearchFields,
  type PatientSearchFieldSettings,
} from "./patient-search-fields.ts";

const allTurnedOff: PatientSearchFieldSettings = {
  usesLastInsurance: false,
  usesLastLocation: false,
  searchesProvinces: false,
  searchesRegions: false,
  usesClinicSystem: false,
  usesAddress: false,
};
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

it.each<[string, Partial<PatientSearchFieldSettings>, Record<string, string>]>([
  ["only the patient by itself", {}, {}],
  ["the insurance", { usesLastInsurance: true }, { insuranceid: "2" }],
  ["the place", { usesLastLocation: true }, { areaid: "4" }],
  ["the province", { usesLastLocation: true, searchesProvinces: true }, { areaid: "4", province: "Verona" }],
  ["the region", { usesLastLocation: true, searchesRegions: true }, { areaid: "4", region: "Veneto" }],
  ["no province without the place", { searchesProvinces: true, searchesRegions: true }, {}],
  ["that an address is searched", { usesAddress: true }, { searchByAddress: "1" }],
  ["the plan that the clinic's system wants", { usesClinicSystem: true }, { cache_group: "A%B" }],
])("adds %s to the search", (_, settings, expectedFields) =>
  expect(getPatientSearchFields(patient, { ...allTurnedOff, ...settings })).toEqual({
    ...emptyFields,
    ...expectedFields,
  }),
);

it("clears all fields of the previous patient", () =>
  expect(getPatientSearchFields(undefined, allTurnedOff)).toEqual({ ...emptyFields, userid: "", cache_group: "" }));

it("joins the parts of the address and leaves out empty ones", () => {
  expect(formatPatientAddress(patient, { ...allTurnedOff, usesAddress: true })).toBe("Via Mazzini Verona ");
  expect(formatPatientAddress({}, { ...allTurnedOff, usesAddress: true })).toBeNull();
});
