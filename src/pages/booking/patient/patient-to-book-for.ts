import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { prescribedFor } from "../../../records/prescribed.ts";
import { familyWithNumber, prescribedPatient } from "../../../records/prescribed-patient.ts";
import { prescriptionSearch } from "../../../records/prescription-search.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import { type BookingData, getBookableUsers, type SearchCriteria } from "../../../visit/store/index.ts";
import { searchedPrescription } from "../rules.ts";

/** The identity number on the prescription that the visit is booked with. */
function prescribedNumber(KIV: Kiv, slot: Availability | undefined): unknown {
  const searched = KIV.AvailabilitiesApp.searchObject?.get("user_idnumber");
  if (!empty(searched)) return searched;
  return empty(prescribedFor(KIV, { activityid: slot?.activityid }))
    ? undefined
    : prescriptionSearch(KIV)?.user_idnumber;
}

/** For whom staff have first used the prescription that goes with these times; for `patient` when they do so only now. */
export function prescribedByStaff(KIV: Kiv, slots: readonly Availability[], patient: Id | null): Id | undefined {
  const { prescription_code: code } = searchedPrescription(KIV, slots);
  if (!code) return undefined;
  const first = KIV.localStorage.get("prescriptionUsedFor");
  if (first?.code === code) return first.userid;
  return empty(patient) ? undefined : keepPrescriptionFor(KIV, slots, patient as Id);
}

/** Staff say whose it is: a namesake may have been chosen by mistake. */
export function keepPrescriptionFor(KIV: Kiv, slots: readonly Availability[], userid: Id): Id {
  const { prescription_code: code } = searchedPrescription(KIV, slots);
  KIV.localStorage.set("prescriptionUsedFor", { code, userid });
  return userid;
}

/** Whom the prescription is for that a booking of these times takes along. */
export async function patientPrescribedTo(
  KIV: Kiv,
  slots: readonly Availability[],
  patient: Id | null,
): Promise<Pick<BookingData, "prescribedid" | "notPrescribed">> {
  const { prescription_code, user_idnumber } = searchedPrescription(KIV, slots);
  if (!prescription_code) return {};
  if (KIV.isAdminLoggedIn()) return { prescribedid: prescribedByStaff(KIV, slots, patient) };
  const { owner, others } = await familyWithNumber(KIV, user_idnumber);
  return { prescribedid: owner, notPrescribed: others };
}

/** Whom staff have searched for. */
export function searchedCaller(KIV: Kiv, { userid }: SearchCriteria): Id | null {
  if (!empty(userid)) return userid as Id;
  const searched = KIV.AvailabilitiesApp.searchObject?.get("userid");
  return empty(searched) ? null : (searched as Id);
}

/** Whether staff book for another caller by now than `before`, whose booking goes on by itself. */
export const isForOtherCaller = (KIV: Kiv, before: unknown, patient: Id | null): boolean =>
  KIV.isAdminLoggedIn() && !empty(before) && String(before) !== String(patient ?? "");

/**
 * Whom the form of a booking begins with; nobody when that has to be asked. Patients book for their own family only: an
 * address may still name the person who used this browser before.
 */
export async function patientToBookFor(
  KIV: Kiv,
  criteria: SearchCriteria,
  [slot]: readonly Availability[],
): Promise<Id | null> {
  if (KIV.isAdminLoggedIn()) return searchedCaller(KIV, criteria);
  const named = getBookableUsers(KIV).find(({ id }) => String(id) === String(criteria.userid));
  if (named) return named.id;
  const prescribed = await prescribedPatient(KIV, prescribedNumber(KIV, slot));
  return prescribed === undefined ? (KIV.getLoggedUserId() ?? null) : prescribed;
}
