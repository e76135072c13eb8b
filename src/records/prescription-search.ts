import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import type { ActivityFields } from "./catalogue.ts";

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

interface Searched {
  activityid?: unknown;
  reservationid?: unknown;
}

const KEY = "searchByPrescription";
/** What has been found but not yet chosen from. It outlives a reload, though not the session, and no search knows of it. */
export const FOUND_PRESCRIPTION = "foundPrescription";

export const prescriptionSearch = (KIV: Kiv): PrescriptionSearch | undefined =>
  KIV.localStorage.get<PrescriptionSearch | null>(KEY) ?? undefined;

/** It tells of a person's health, so it goes when that person signs out. */
export function setPrescriptionSearch(KIV: Kiv, search: PrescriptionSearch | undefined): void {
  KIV.localStorage.unset(KEY, FOUND_PRESCRIPTION);
  if (!search) return;
  KIV.localStorage.set(KEY, search);
  KIV.setLocalStorageDisposable(KEY);
}

export const isBooked = ({ booked }: PrescribedActivity): boolean => Number(booked) === 1;

/**
 * What the platform has to know of the prescription when it looks for free times. It stays at hand for the other
 * services that it covers; what it does not cover, or what is only moved, has nothing to do with it.
 */
export function prescribedFor(KIV: Kiv, { activityid, reservationid }: Searched): Partial<PrescriptionSearch> {
  const search = prescriptionSearch(KIV);
  const covered: Searched[] = search?.activities?.filter((one) => !isBooked(one)) ?? [{ ...search }];
  const isForAnother = !empty(activityid) && !covered.some((one) => String(one.activityid) === String(activityid));
  if (!search || isForAnother || !empty(reservationid)) return {};
  const names = ["prescription_code", "prescription_priority", "providerSessionId"] as const;
  return Object.fromEntries(names.filter((name) => !empty(search[name])).map((name) => [name, search[name]]));
}

/** The search that begins next is for another service. The prescription's own page still knows what it covers. */
export function leavePrescribed(KIV: Kiv, activityid?: unknown): void {
  const search = prescriptionSearch(KIV);
  if (!search || empty(search.activityid) || String(search.activityid) === String(activityid)) return;
  setPrescriptionSearch(KIV, { ...search, activityid: null });
}

/**
 * Once a prescribed service is booked or cancelled, the next search asks which one it is for. After a cancellation the
 * prescription service begins anew, too.
 */
export function notePrescribed(KIV: Kiv, activityids: readonly (Id | null | undefined)[], booked: 0 | 1): void {
  const search = prescriptionSearch(KIV);
  if (!search) return;
  const ids = activityids.map(String);
  const isMeant = ({ activityid }: PrescribedActivity) => ids.includes(String(activityid));
  const { activityid, providerSessionId, ...kept } = search;
  // What is booked beside a prescription changes nothing of it.
  if (booked && !search.activities?.some(isMeant)) return;
  const activities = search.activities?.map((one) => (isMeant(one) ? { ...one, booked } : one));
  setPrescriptionSearch(KIV, {
    ...kept,
    ...(booked && providerSessionId && { providerSessionId }),
    ...(activities && { activities }),
  });
}
