import type { Kiv } from "../core/kiv.ts";
import { RETURN_ROUTE_KEYS } from "../core/navigation/return-route.ts";

const PREVIOUS_SEARCH_STORAGE_KEYS = [
  ...RETURN_ROUTE_KEYS,
  "last_availabilities_searched",
  "last_availabilities_additional_parameters",
  "conflictWithDeviceCalendarDialog",
] as const;

/**
 * Deletes the stored slots of the previous search, the return route, and the patient's answer about the phone's
 * calendar. Call this when a new search begins.
 */
export function deletePreviousSearch(KIV: Kiv): void {
  KIV.localStorage.unset(...PREVIOUS_SEARCH_STORAGE_KEYS);
  // Also deletes the form that staff have filled in before choosing a patient, because the next search is for the next
  // caller.
  KIV.phoneCallForms?.deleteWithoutPatient("booking");
}
