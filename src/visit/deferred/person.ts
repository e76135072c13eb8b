import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { familyWithNumber, prescribedPatient } from "../../records/prescribed-patient.ts";
import { User } from "../../records/user.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { readVisit } from "../visit.ts";

/** Whom the visit is put together for: staff's patient, or one of the family; nothing when nobody was chosen. */
export function visitedPerson(KIV: Kiv): Id | undefined {
  const isStaff = KIV.isAdminLoggedIn();
  // The clinic's own system opens the app for one patient.
  const named = isStaff ? KIV.querystring.userid : undefined;
  const userid = named || (readVisit(KIV, "answers")?.patient?.fields.userid as Id | undefined);
  if (empty(userid)) return undefined;
  return isStaff || String(userid) in User.getReservationUsersByPatient(KIV) ? userid : undefined;
}

/**
 * Whom a request is for as long as nobody has said otherwise. Nothing where only the sender can tell: staff never ask for
 * themselves, and nobody in the family may be known to have the number of a prescription.
 */
export async function personAskedFor(KIV: Kiv, { user_idnumber }: DeferredObject): Promise<Id | undefined> {
  const visited = visitedPerson(KIV);
  if (visited !== undefined || KIV.isAdminLoggedIn()) return visited;
  const prescribed = await prescribedPatient(KIV, user_idnumber);
  return prescribed === undefined ? KIV.getLoggedUserId() : (prescribed ?? undefined);
}

/** Only a page can find out for whom it is. */
export const isForNobodyYet = async (KIV: Kiv, request: DeferredObject): Promise<boolean> =>
  KIV.isLoggedIn() && (await personAskedFor(KIV, request)) === undefined;

/** Another patient's prescription does not go along. */
export async function withOwnPrescription(
  KIV: Kiv,
  request: DeferredObject,
  requestedFor: Id | undefined,
): Promise<DeferredObject> {
  const { owner, others } = await familyWithNumber(KIV, request.user_idnumber);
  const isSame = (id: Id) => String(id) === String(requestedFor);
  const isOthers = owner === undefined ? others.some(isSame) : !isSame(owner);
  return isOthers ? omitKeys(request, ["prescription_code", "prescription_priority"]) : request;
}
