import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { getPrescriptionCriteria } from "../../../records/prescription-criteria.ts";
import { compareFamilyIdNumbers, findPrescriptionPatient } from "../../../records/prescription-patient.ts";
import { getPrescriptionSearch } from "../../../records/prescription-search.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { type BookingData, getBookableUsers, type SearchCriteria } from "../../../scheduling/store/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getSearchedPrescription } from "../rules.ts";

/** Returns the identity number on the prescription of this booking. */
function getPrescriptionIdNumber(KIV: Kiv, slot: Availability | undefined): unknown {
  const searchedNumber = KIV.AvailabilitiesApp.searchObject?.get("user_idnumber");
  if (!empty(searchedNumber)) return searchedNumber;
  return empty(getPrescriptionCriteria(KIV, { activityid: slot?.activityid }))
    ? undefined
    : getPrescriptionSearch(KIV)?.user_idnumber;
}

/**
 * Returns the patient who is saved for the prescription of these slots. If no patient is saved yet, saves `patient`.
 * Returns undefined without a prescription.
 */
export function getOrSavePrescriptionPatientId(
  KIV: Kiv,
  slots: readonly Availability[],
  patient: Id | null,
): Id | undefined {
  const { prescription_code: code } = getSearchedPrescription(KIV, slots);
  if (!code) return undefined;
  const savedUse = KIV.localStorage.get("prescriptionPatient");
  if (savedUse?.code === code) return savedUse.userid;
  return empty(patient) ? undefined : savePrescriptionPatientId(KIV, slots, patient as Id);
}

/**
 * Saves to which patient the prescription belongs. Replaces the previous patient, whom staff may have chosen by
 * mistake, such as somebody with the same name.
 */
export function savePrescriptionPatientId(KIV: Kiv, slots: readonly Availability[], userid: Id): Id {
  const { prescription_code: code } = getSearchedPrescription(KIV, slots);
  KIV.localStorage.set("prescriptionPatient", { code, userid });
  return userid;
}

/** Returns the patient to whom the prescription of these slots belongs, and family members to whom it does not. */
export async function getPrescriptionOwnership(
  KIV: Kiv,
  slots: readonly Availability[],
  patient: Id | null,
): Promise<Pick<BookingData, "prescribedPatientId" | "excludedPatientIds">> {
  const { prescription_code, user_idnumber } = getSearchedPrescription(KIV, slots);
  if (!prescription_code) return {};
  if (KIV.isAdminLoggedIn()) return { prescribedPatientId: getOrSavePrescriptionPatientId(KIV, slots, patient) };
  const { owner, others } = await compareFamilyIdNumbers(KIV, user_idnumber);
  return { prescribedPatientId: owner, excludedPatientIds: others };
}

/** Returns the patient for whom staff have searched. */
export function getSearchedPatientId(KIV: Kiv, { userid }: SearchCriteria): Id | null {
  if (!empty(userid)) return userid as Id;
  const searchedUserid = KIV.AvailabilitiesApp.searchObject?.get("userid");
  return empty(searchedUserid) ? null : (searchedUserid as Id);
}

/** Whether staff now book for another caller than `previousUserid`, whose booking continues in the background. */
export const isForOtherCaller = (KIV: Kiv, previousUserid: unknown, patient: Id | null): boolean =>
  KIV.isAdminLoggedIn() && !empty(previousUserid) && String(previousUserid) !== String(patient ?? "");

/**
 * Returns the patient with whom the booking form starts, or null if the user has to choose one. Patients can only book
 * for their own family, so other ids in the URL are ignored. They may come from a previous user of this browser.
 */
export async function getInitialPatientId(
  KIV: Kiv,
  criteria: SearchCriteria,
  [slot]: readonly Availability[],
): Promise<Id | null> {
  if (KIV.isAdminLoggedIn()) return getSearchedPatientId(KIV, criteria);
  const familyMember = getBookableUsers(KIV).find(({ id }) => String(id) === String(criteria.userid));
  if (familyMember) return familyMember.id;
  const prescriptionPatientId = await findPrescriptionPatient(KIV, getPrescriptionIdNumber(KIV, slot));
  return prescriptionPatientId === undefined ? (KIV.getLoggedUserId() ?? null) : prescriptionPatientId;
}
