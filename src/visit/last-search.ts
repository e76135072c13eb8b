import type { Kiv } from "../core/kiv.ts";
import { ANCHOR } from "../core/navigation/way-back.ts";
import { empty } from "../utilities/emptiness.ts";
import { changeVisit, readVisit } from "./visit.ts";

const LEFTOVERS = [
  ...ANCHOR,
  "last_availabilities_searched",
  "last_availabilities_additional_parameters",
  "conflictWithDeviceCalendarDialog",
] as const;

/** What the last search left behind would lead the patient astray once a new one begins. */
export function forgetLastSearch(KIV: Kiv): void {
  KIV.localStorage.unset(...LEFTOVERS);
  // Staff may write before they have chosen the patient, and the next search is for the next caller.
  if (KIV.isAdminLoggedIn() && empty(readVisit(KIV, "form")?.bookingData.userid)) changeVisit(KIV, { form: undefined });
}
