import type { UserFields } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";

export interface PatientSettings {
  /** A patient's last insurance and place belong to the search. */
  takesInsurance: boolean;
  takesPlace: boolean;
  searchesProvinces: boolean;
  searchesRegions: boolean;
  /** Patients come from the clinic's own system, which answers by insurance plan. */
  usesClinicSystem: boolean;
  /** The operator looks for places around an address. */
  usesAddress: boolean;
}

export interface ClinicPatient extends UserFields {
  insurance_plan?: string;
}

const addressParts = ["address", "street_number", "cp", "city", "province", "country"] as const;

/** Where the patient lives, as one line; nothing when the search is not about that. */
export const patientAddress = (patient: ClinicPatient, { usesAddress }: PatientSettings): string | null =>
  (usesAddress &&
    addressParts
      .filter((name) => !empty(patient[name]))
      .map((name) => `${patient[name]} `)
      .join("")) ||
  null;

const nobody = { userid: "", insuranceid: "", areaid: "", province: "", region: "", searchByAddress: "" };

/** What choosing a patient, or nobody any more, changes in the search. */
export function patientSearchFields(patient: ClinicPatient | undefined, settings: PatientSettings) {
  if (!patient) return { ...nobody, cache_group: "" };
  const { takesInsurance, takesPlace, searchesProvinces, searchesRegions, usesClinicSystem } = settings;
  const { memberid, insuranceid, insurance_plan: plan, preSelectLastBookedArea: place } = patient;
  return {
    ...nobody,
    userid: memberid ?? "",
    insuranceid: (takesInsurance && insuranceid) || "",
    areaid: (takesPlace && place?.areaid) || "",
    province: (takesPlace && searchesProvinces && place?.province) || "",
    region: (takesPlace && searchesRegions && place?.region) || "",
    ...(patientAddress(patient, settings) && { searchByAddress: "1" }),
    ...(usesClinicSystem && !empty(plan) && { cache_group: String(plan) }),
  };
}
