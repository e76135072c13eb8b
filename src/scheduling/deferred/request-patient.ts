import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { compareFamilyIdNumbers, findPrescriptionPatient } from "../../records/prescription-patient.ts";
import { User } from "../../records/user.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { getBookingDraft } from "../booking-draft.ts";

/**
 * Returns the patient who was chosen for this booking. For staff this is one of their patients, for other users the
 * account holder or a family member. Returns undefined if no patient was chosen.
 */
export function findDraftPatientId(KIV: Kiv): Id | undefined {
  const isStaff = KIV.isAdminLoggedIn();
  // Staff may have opened the app for one patient from the clinic's own system.
  const linkPatientId = isStaff ? KIV.querystring.userid : undefined;
  const userid = linkPatientId || (getBookingDraft(KIV, "criteria")?.patient?.fields.userid as Id | undefined);
  if (empty(userid)) return undefined;
  return isStaff || String(userid) in User.getReservationUsersByPatient(KIV) ? userid : undefined;
}

/**
 * Returns the patient of a request: the chosen patient, the patient of the prescription, or the signed-in user. Returns
 * undefined if the user still has to choose a patient. Staff have to, because they never send requests for themselves.
 * Other users have to if the prescription may belong to an unknown person.
 */
export async function findDeferredRequestPatientId(
  KIV: Kiv,
  { user_idnumber }: DeferredRequest,
): Promise<Id | undefined> {
  const draftPatientId = findDraftPatientId(KIV);
  if (draftPatientId !== undefined || KIV.isAdminLoggedIn()) return draftPatientId;
  const prescribedPatientId = await findPrescriptionPatient(KIV, user_idnumber);
  return prescribedPatientId === undefined ? KIV.getLoggedUserId() : (prescribedPatientId ?? undefined);
}

/** Whether the signed-in user still has to choose the patient on the request page. */
export const isDeferredRequestPatientMissing = async (KIV: Kiv, request: DeferredRequest): Promise<boolean> =>
  KIV.isLoggedIn() && (await findDeferredRequestPatientId(KIV, request)) === undefined;

/** Removes the prescription from the request if it belongs to another patient. */
export async function omitOtherPatientsPrescription(
  KIV: Kiv,
  request: DeferredRequest,
  patientId: Id | undefined,
): Promise<DeferredRequest> {
  const { owner, others } = await compareFamilyIdNumbers(KIV, request.user_idnumber);
  const isRequestPatient = (id: Id) => String(id) === String(patientId);
  const isOtherPatientsPrescription = owner === undefined ? others.some(isRequestPatient) : !isRequestPatient(owner);
  return isOtherPatientsPrescription ? omitKeys(request, ["prescription_code", "prescription_priority"]) : request;
}
