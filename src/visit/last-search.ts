import type { Kiv } from "../core/kiv.ts";
import { ANCHOR } from "../core/navigation/way-back.ts";

const LEFTOVERS = [
  ...ANCHOR,
  "last_availabilities_searched",
  "last_availabilities_additional_parameters",
  "conflictWithDeviceCalendarDialog",
] as const;

/** What the last search left behind would lead the patient astray once a new one begins. */
export const forgetLastSearch = (KIV: Kiv): void => void KIV.localStorage.unset(...LEFTOVERS);
