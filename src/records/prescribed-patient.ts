import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import {
  FOUND_PRESCRIPTION,
  type PrescriptionSearch,
  plainCode,
  prescriptionSearch,
  setPrescriptionSearch,
} from "./prescription-search.ts";
import { lookUpUser } from "./user-requests.ts";

/** The platform need not tell the numbers of relatives with the patient's own record. */
async function numberOf(KIV: Kiv, userid: string): Promise<string> {
  const known = KIV.getLoggedUserData()?.parents_info?.[userid]?.idnumber;
  return plainCode(known || (await lookUpUser(KIV, userid).catch(() => undefined))?.idnumber);
}

/** Who of the signed-in patient's family is known to have the identity number of a prescription. */
export async function patientWithNumber(KIV: Kiv, idnumber: unknown): Promise<Id | undefined> {
  const wanted = plainCode(idnumber);
  if (!wanted || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  if (plainCode(KIV.getLoggedUserDataField("idnumber")) === wanted) return KIV.getLoggedUserId();
  const relatives = Object.keys({ ...KIV.getLoggedUserData()?.parents });
  const numbers = await Promise.all(relatives.map((userid) => numberOf(KIV, userid)));
  return relatives[numbers.indexOf(wanted)];
}

const isFamilyKnown = (KIV: Kiv): boolean =>
  !empty(KIV.getLoggedUserDataField("idnumber")) || !empty(KIV.getLoggedUserData()?.parents);

/**
 * Whom a prescription is for where the patient may book for the family. Null when it is for nobody whose number is known:
 * only the patient can tell. Nothing where there is no choice.
 */
export async function prescribedPatient(KIV: Kiv, idnumber: unknown): Promise<Id | null | undefined> {
  if (!plainCode(idnumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return undefined;
  const found = await patientWithNumber(KIV, idnumber);
  return found ?? (isFamilyKnown(KIV) ? null : undefined);
}

/** On a shared screen, what a visitor has found steers nobody else's search: it stays with its patient's family only. */
export async function leaveOthersPrescription(KIV: Kiv): Promise<void> {
  const search = prescriptionSearch(KIV) ?? KIV.localStorage.get<PrescriptionSearch | null>(FOUND_PRESCRIPTION);
  const wanted = plainCode(search?.user_idnumber);
  // Clinics with priorities of their own do not ask for it.
  if (!wanted) return;
  const isAnyKnown = isFamilyKnown(KIV) || KIV.isAdminLoggedIn();
  if (isAnyKnown && !(await patientWithNumber(KIV, wanted))) setPrescriptionSearch(KIV, undefined);
}
