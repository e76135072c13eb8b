import type { Kiv } from "../../../core/kiv.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type {} from "./settings.ts";

/** Whether a place or a doctor is only taken once the platform has found free times there. */
export function checksFreeTimes(KIV: Kiv): boolean {
  const kind = wholeNumber(KIV.config.getInstanceConfig("checkAvailabilityType"));
  return kind !== 0 && kind !== 2;
}
