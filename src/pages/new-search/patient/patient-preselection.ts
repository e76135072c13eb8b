import type { UserFields } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";

export interface PatientPreselectionSettings {
  usesLastInsurance: boolean;
  usesLastLocation: boolean;
  searchesProvinces: boolean;
  searchesRegions: boolean;
  /** True if the patients come from the clinic's own system, which needs the insurance plan. */
  usesClinicSystem: boolean;
  /** True if the operator can search for slots near an address. */
  usesAddress: boolean;
}

export interface ClinicPatient extends UserFields {
  insurance_plan?: string;
}

const ADDRESS_FIELDS = ["address", "street_number", "cp", "city", "province", "country"] as const;

/** Returns the patient's address in one line, or null if the patient has none or the search does not need it. */
export const formatPatientAddress = (
  patient: ClinicPatient,
  { usesAddress }: PatientPreselectionSettings,
): string | null =>
  (usesAddress &&
    ADDRESS_FIELDS.filter((name) => !empty(patient[name]))
      .map((name) => `${patient[name]} `)
      .join("")) ||
  null;

const SEARCH_FIELDS_WITHOUT_PATIENT = {
  userid: "",
  insuranceid: "",
  areaid: "",
  province: "",
  region: "",
  searchByAddress: "",
};

/** Returns the search fields that change with the patient. They are empty if `patient` is undefined. */
export function getPatientPreselection(patient: ClinicPatient | undefined, settings: PatientPreselectionSettings) {
  if (!patient) return { ...SEARCH_FIELDS_WITHOUT_PATIENT, cache_group: "" };
  const { usesLastInsurance, usesLastLocation, searchesProvinces, searchesRegions, usesClinicSystem } = settings;
  const { memberid, insuranceid, insurance_plan: plan, preSelectLastBookedArea: lastLocation } = patient;
  return {
    ...SEARCH_FIELDS_WITHOUT_PATIENT,
    userid: memberid ?? "",
    insuranceid: (usesLastInsurance && insuranceid) || "",
    areaid: (usesLastLocation && lastLocation?.areaid) || "",
    province: (usesLastLocation && searchesProvinces && lastLocation?.province) || "",
    region: (usesLastLocation && searchesRegions && lastLocation?.region) || "",
    ...(formatPatientAddress(patient, settings) && { searchByAddress: "1" }),
    ...(usesClinicSystem && !empty(plan) && { cache_group: String(plan) }),
  };
}
