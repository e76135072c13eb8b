import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { User } from "../../records/user.ts";
import { empty } from "../../utilities/emptiness.ts";
import { readVisit } from "../visit.ts";

/** Whom the visit is put together for: staff's patient, or one of the family; nothing when nobody was chosen. */
export function visitedPerson(KIV: Kiv): Id | undefined {
  const userid = readVisit(KIV, "answers")?.patient?.fields.userid as Id | undefined;
  if (empty(userid)) return undefined;
  return KIV.isAdminLoggedIn() || String(userid) in User.getReservationUsersByPatient(KIV) ? userid : undefined;
}
