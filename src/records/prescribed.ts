import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { plainCode } from "../utilities/text.ts";
import {
  hasNumber,
  isBooked,
  keepFoundPrescription,
  keptPrescription,
  ownDocument,
  type PrescribedActivity,
  type PrescriptionSearch,
  prescriptionSearch,
  setPrescriptionSearch,
} from "./prescription-search.ts";

interface Searched {
  activityid?: unknown;
  reservationid?: unknown;
  prescription_code?: unknown;
}

/**
 * What the platform has to know of the prescription when it looks for free times. It stays at hand for the other
 * services that it covers; what it does not cover, what is only moved, or searched with another prescription, has
 * nothing to do with it.
 */
export function prescribedFor(
  KIV: Kiv,
  { activityid, reservationid, prescription_code: code }: Searched,
): Partial<PrescriptionSearch> {
  const search = prescriptionSearch(KIV);
  const covered: Searched[] = search?.activities?.filter((one) => !isBooked(one)) ?? [{ ...search }];
  const isForAnother = !empty(activityid) && !covered.some((one) => String(one.activityid) === String(activityid));
  const isOther = !empty(code) && plainCode(code) !== plainCode(search?.prescription_code);
  if (!search || isForAnother || isOther || !empty(reservationid)) return {};
  const names = ["prescription_code", "prescription_priority", "providerSessionId"] as const;
  return Object.fromEntries(names.filter((name) => !empty(search[name])).map((name) => [name, search[name]]));
}

interface Patient {
  userid?: Id | null | undefined;
  idnumber?: string | null | undefined;
}

/** A prescription covers visits of its own patient only. Whoever's number nobody knows may be that one. */
function isForPatient(KIV: Kiv, { user_idnumber }: PrescriptionSearch, { userid, idnumber }: Patient): boolean {
  // Clinics with priorities of their own do not ask for it.
  if (!user_idnumber) return true;
  const own = hasNumber(ownDocument(KIV), user_idnumber);
  const isOwn = String(userid) === String(KIV.getLoggedUserId());
  if (isOwn) return own !== false;
  return (idnumber ? hasNumber({ idnumber }, user_idnumber) : undefined) ?? !own;
}

/**
 * Once a prescribed service is booked or cancelled, the next search asks which one it is for. After a cancellation the
 * prescription service begins anew, too.
 */
export function notePrescribed(
  KIV: Kiv,
  activityids: readonly (Id | null | undefined)[],
  patient: Patient,
  booked: 0 | 1,
): void {
  const search = keptPrescription(KIV);
  if (!search || !isForPatient(KIV, search, patient)) return;
  const ids = activityids.map(String);
  const isMeant = ({ activityid }: PrescribedActivity) => ids.includes(String(activityid));
  const { activityid, providerSessionId, ...kept } = search;
  // What is booked beside a prescription changes nothing of it.
  if (booked && !search.activities?.some(isMeant)) return;
  const activities = search.activities?.map((one) => (isMeant(one) ? { ...one, booked } : one));
  const keep = prescriptionSearch(KIV) ? setPrescriptionSearch : keepFoundPrescription;
  keep(KIV, {
    ...kept,
    ...(booked && providerSessionId && { providerSessionId }),
    ...(activities && { activities }),
  });
}
