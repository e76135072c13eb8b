import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { findFamilyByIdNumber, findPrescriptionPatient } from "../../records/prescription-patient.ts";
import { User } from "../../records/user.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { getBookingDraft } from "../booking-draft.ts";

/**
 * Returns the patient who was chosen for this booking: a patient of staff, or a family member. Returns undefined if
 * nobody was chosen.
 */
export function getDraftPatientId(KIV: Kiv): Id | undefined {
  const isStaff = KIV.isAdminLoggedIn();
  // The clinic's own system can open the app for one patient.
  const linkPatientId = isStaff ? KIV.querystring.userid : undefined;
  const userid = linkPatientId || (getBookingDraft(KIV, "answers")?.patient?.fields.userid as Id | undefined);
  if (empty(userid)) return undefined;
  return isStaff || String(userid) in User.getReservationUsersByPatient(KIV) ? userid : undefined;
}

/**
 * Returns the patient of a request: the chosen patient, the patient of the prescription, or the signed-in user. Returns
 * undefined if the user has to choose, because staff never send requests for themselves, and a prescription may belong
 * to an unknown person.
 */
export async function findDeferredRequestPatientId(
  KIV: Kiv,
  { user_idnumber }: DeferredRequest,
): Promise<Id | undefined> {
  const draftPatientId = getDraftPatientId(KIV);
  if (draftPatientId !== undefined || KIV.isAdminLoggedIn()) return draftPatientId;
  const prescribedPatientId = await findPrescriptionPatient(KIV, user_idnumber);
  return prescribedPatientId === undefined ? KIV.getLoggedUserId() : (prescribedPatientId ?? undefined);
}

/** Whether the user still has to choose the patient, which needs a page. */
export const isDeferredRequestPatientMissing = async (KIV: Kiv, request: DeferredRequest): Promise<boolean> =>
  KIV.isLoggedIn() && (await findDeferredRequestPatientId(KIV, request)) === undefined;

/** Removes the prescription from the request if it belongs to another patient. */
export async function omitOtherPatientsPrescription(
  KIV: Kiv,
  request: DeferredRequest,
  patientId: Id | undefined,
): Promise<DeferredRequest> {
  const { owner, others } = await findFamilyByIdNumber(KIV, request.user_idnumber);
  const isRequestPatient = (id: Id) => String(id) === String(patientId);
  const isOtherPatientsPrescription = owner === undefined ? others.some(isRequestPatient) : !isRequestPatient(owner);
  return isOtherPatientsPrescription ? omitKeys(request, ["prescription_code", "prescription_priority"]) : request;
}
