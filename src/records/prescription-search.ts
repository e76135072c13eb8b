import { NATIONAL_DOCUMENT } from "../core/constants.ts";
import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import { plainCode } from "../utilities/text.ts";
import type { ActivityFields } from "./catalogue.ts";
import type { UserFields } from "./user-fields.ts";

export interface PrescribedActivity extends ActivityFields {
  /** 1: an appointment has been made with this prescription. */
  booked?: Flag;
}

/** What the patient has typed from an electronic prescription, and what it covers. */
export interface PrescriptionSearch {
  user_idnumber: string;
  prescription_code: string;
  /** Missing where the clinic has no priorities of its own. */
  prescription_priority?: string;
  providerSessionId?: string | null;
  /** The service that is being searched. */
  activityid?: Id | null;
  activities?: PrescribedActivity[];
}

export type IdentityDocument = Pick<UserFields, "idnumber" | "idtype">;

/** What can be compared with a prescription: the number of a passport says nothing about whose that is. */
const numberOf = ({ idnumber, idtype }: IdentityDocument = {}): string =>
  empty(idtype) || wholeNumber(idtype) === NATIONAL_DOCUMENT ? plainCode(idnumber) : "";

/** Nothing where it is not known. */
export function hasNumber(person: IdentityDocument, wanted: unknown): boolean | undefined {
  if (plainCode(person.idnumber) === plainCode(wanted)) return true;
  return numberOf(person) ? false : undefined;
}

export const ownDocument = (KIV: Kiv): IdentityDocument => ({
  idnumber: KIV.getLoggedUserDataField("idnumber"),
  idtype: KIV.getLoggedUserDataField("idtype"),
});

const KEY = "searchByPrescription";
const FOUND_PRESCRIPTION = "foundPrescription";

export const prescriptionSearch = (KIV: Kiv): PrescriptionSearch | undefined => KIV.localStorage.get(KEY) ?? undefined;

/** Whose codes need not be typed again. */
export const keptPrescription = (KIV: Kiv): PrescriptionSearch | undefined =>
  prescriptionSearch(KIV) ?? KIV.localStorage.get(FOUND_PRESCRIPTION) ?? undefined;

/** What has been found but not yet chosen from. It outlives a reload, though not the session, and no search knows of it. */
export function keepFoundPrescription(KIV: Kiv, found: PrescriptionSearch | undefined): void {
  setPrescriptionSearch(KIV, undefined);
  if (found) KIV.localStorage.set(FOUND_PRESCRIPTION, found);
}

/** It tells of a person's health, so it goes when that person signs out. */
export function setPrescriptionSearch(KIV: Kiv, search: PrescriptionSearch | undefined): void {
  KIV.localStorage.unset(KEY, FOUND_PRESCRIPTION);
  if (!search) return;
  KIV.localStorage.set(KEY, search);
}

/**
 * Somebody has signed in. A patient goes on with the visit that was begun, and is asked whose prescription it is; staff
 * book for somebody else.
 */
export function settlePrescription(KIV: Kiv): void {
  const search = keptPrescription(KIV);
  // Clinics with priorities of their own do not ask for the number.
  if (KIV.isAdminLoggedIn() && plainCode(search?.user_idnumber)) setPrescriptionSearch(KIV, undefined);
}

export const isBooked = ({ booked }: PrescribedActivity): boolean => !empty(booked);

/** The search that begins next is for another service. The prescription's own page still knows what it covers. */
export function leavePrescribed(KIV: Kiv, activityid?: unknown): void {
  const search = prescriptionSearch(KIV);
  if (!search || empty(search.activityid) || String(search.activityid) === String(activityid)) return;
  setPrescriptionSearch(KIV, { ...search, activityid: null });
}
