import { NATIONAL_DOCUMENT_CODE } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import { normalizeCode } from "../utilities/text.ts";
import type { ActivityFields } from "./catalogue.ts";
import type { UserFields } from "./user-fields.ts";

export interface PrescribedActivity extends ActivityFields {
  /** 1: an appointment for this service was booked with the prescription. */
  booked?: Flag;
}

/** What the user has typed from an electronic prescription, and the services that it covers. */
export interface PrescriptionSearch {
  user_idnumber: string;
  prescription_code: string;
  /** The prescription's priority. Only set if the clinic has its own priorities for prescriptions. */
  prescription_priority?: string;
  providerSessionId?: string | null;
  /** The service for which the user is searching. */
  activityid?: Id | null;
  activities?: PrescribedActivity[];
}

export type IdentityDocument = Pick<UserFields, "idnumber" | "idtype">;

/**
 * Returns the person's identity number, or an empty text if it belongs to another document, such as a passport.
 * Prescriptions only contain national identity numbers.
 */
const getNationalIdNumber = ({ idnumber, idtype }: IdentityDocument = {}): string =>
  empty(idtype) || toInteger(idtype) === NATIONAL_DOCUMENT_CODE ? normalizeCode(idnumber) : "";

/**
 * Whether the person has this identity number. Returns undefined if the numbers differ, but the person's national
 * identity number is unknown.
 */
export function hasMatchingIdNumber(person: IdentityDocument, idNumber: unknown): boolean | undefined {
  if (normalizeCode(person.idnumber) === normalizeCode(idNumber)) return true;
  return getNationalIdNumber(person) ? false : undefined;
}

export const getUserIdentityDocument = (KIV: Kiv): IdentityDocument => ({
  idnumber: KIV.getLoggedUserDataField("idnumber"),
  idtype: KIV.getLoggedUserDataField("idtype"),
});

const PRESCRIPTION_SEARCH_STORAGE_KEY = "searchByPrescription";
const FOUND_PRESCRIPTION_STORAGE_KEY = "foundPrescription";

export const getPrescriptionSearch = (KIV: Kiv): PrescriptionSearch | undefined =>
  KIV.localStorage.get(PRESCRIPTION_SEARCH_STORAGE_KEY) ?? undefined;

/** Returns the prescription whose codes the user has already typed, even if no service is chosen yet. */
export const findEnteredPrescription = (KIV: Kiv): PrescriptionSearch | undefined =>
  getPrescriptionSearch(KIV) ?? KIV.localStorage.get(FOUND_PRESCRIPTION_STORAGE_KEY) ?? undefined;

/**
 * Saves a prescription that the platform has found, while the user has not chosen one of its services. Searches for
 * slots do not use it yet. The prescription survives a reload, but not the sign-out.
 */
export function savePrescriptionWithoutService(KIV: Kiv, prescription: PrescriptionSearch | undefined): void {
  savePrescriptionSearch(KIV, undefined);
  if (prescription) KIV.localStorage.set(FOUND_PRESCRIPTION_STORAGE_KEY, prescription);
}

/**
 * Saves the prescription that searches for slots use, or deletes it if `search` is undefined. It stays saved only until
 * the user signs out, because a prescription is health data.
 */
export function savePrescriptionSearch(KIV: Kiv, search: PrescriptionSearch | undefined): void {
  KIV.localStorage.unset(PRESCRIPTION_SEARCH_STORAGE_KEY, FOUND_PRESCRIPTION_STORAGE_KEY);
  if (!search) return;
  KIV.localStorage.set(PRESCRIPTION_SEARCH_STORAGE_KEY, search);
}

/**
 * Deletes a visitor's prescription if staff have signed in, because they book for other patients. Patients continue
 * with their prescription. Call this after each sign-in.
 */
export function deletePrescriptionAfterStaffSignIn(KIV: Kiv): void {
  const search = findEnteredPrescription(KIV);
  // Keeps a prescription without an identity number, because it can belong to any patient.
  if (KIV.isAdminLoggedIn() && normalizeCode(search?.user_idnumber)) savePrescriptionSearch(KIV, undefined);
}

export const isPrescribedServiceBooked = ({ booked }: PrescribedActivity): boolean => !empty(booked);

/** Deselects the prescribed service if the user now searches for another one. The prescription itself stays saved. */
export function deselectPrescribedService(KIV: Kiv, activityid?: unknown): void {
  const search = getPrescriptionSearch(KIV);
  if (!search || empty(search.activityid) || String(search.activityid) === String(activityid)) return;
  savePrescriptionSearch(KIV, { ...search, activityid: null });
}
