import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { normalizeCode } from "../utilities/text.ts";
import {
  findEnteredPrescription,
  getPrescriptionSearch,
  getUserIdentityDocument,
  hasMatchingIdNumber,
  isPrescribedServiceBooked,
  type PrescribedActivity,
  type PrescriptionSearch,
  savePrescriptionSearch,
  savePrescriptionWithoutService,
} from "./prescription-search.ts";

interface SearchedService {
  activityid?: unknown;
  reservationid?: unknown;
  prescription_code?: unknown;
}

/**
 * Returns the prescription's fields for a search for slots. Returns an empty object if there is no prescription, if the
 * service is not on it or already booked, if the search already contains another prescription, or if an appointment is
 * being rescheduled.
 */
export function getPrescriptionCriteria(
  KIV: Kiv,
  { activityid, reservationid, prescription_code: code }: SearchedService,
): Partial<PrescriptionSearch> {
  const search = getPrescriptionSearch(KIV);
  const coveredServices: SearchedService[] = search?.activities?.filter(
    (activity) => !isPrescribedServiceBooked(activity),
  ) ?? [{ ...search }];
  const isOtherService =
    !empty(activityid) && !coveredServices.some((service) => String(service.activityid) === String(activityid));
  const isOtherPrescription = !empty(code) && normalizeCode(code) !== normalizeCode(search?.prescription_code);
  if (!search || isOtherService || isOtherPrescription || !empty(reservationid)) return {};
  const names = ["prescription_code", "prescription_priority", "providerSessionId"] as const;
  return Object.fromEntries(names.filter((name) => !empty(search[name])).map((name) => [name, search[name]]));
}

interface Patient {
  userid?: Id | null | undefined;
  idnumber?: string | null | undefined;
}

/**
 * Whether the prescription can belong to this patient. If another patient's identity number is unknown, returns false
 * only for a prescription with the signed-in user's own number.
 */
function canPrescriptionBelongToPatient(
  KIV: Kiv,
  { user_idnumber }: PrescriptionSearch,
  { userid, idnumber }: Patient,
): boolean {
  // Without an identity number, the prescription can belong to any patient. Some clinics do not ask for one.
  if (!user_idnumber) return true;
  const isUsersNumber = hasMatchingIdNumber(getUserIdentityDocument(KIV), user_idnumber);
  const isForUser = String(userid) === String(KIV.getLoggedUserId());
  if (isForUser) return isUsersNumber !== false;
  return (idnumber ? hasMatchingIdNumber({ idnumber }, user_idnumber) : undefined) ?? !isUsersNumber;
}

/**
 * Saves whether these services of the prescription are booked, and deselects the searched service, so that the next
 * search asks for a service. After a cancellation, also deletes the id of the session with the prescription service.
 */
export function savePrescribedServiceBookedStatus(
  KIV: Kiv,
  activityids: readonly (Id | null | undefined)[],
  patient: Patient,
  booked: 0 | 1,
): void {
  const search = findEnteredPrescription(KIV);
  if (!search || !canPrescriptionBelongToPatient(KIV, search, patient)) return;
  const ids = activityids.map(String);
  const isChangedService = ({ activityid }: PrescribedActivity) => ids.includes(String(activityid));
  const { activityid, providerSessionId, ...otherValues } = search;
  // Ignores bookings of services that are not on the prescription.
  if (booked && !search.activities?.some(isChangedService)) return;
  const activities = search.activities?.map((activity) =>
    isChangedService(activity) ? { ...activity, booked } : activity,
  );
  const save = getPrescriptionSearch(KIV) ? savePrescriptionSearch : savePrescriptionWithoutService;
  save(KIV, {
    ...otherValues,
    ...(booked && providerSessionId && { providerSessionId }),
    ...(activities && { activities }),
  });
}
