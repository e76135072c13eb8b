import type { Kiv } from "../../../core/kiv.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { insuranceRequest } from "../deferred/activity-notice.ts";
import type {} from "./settings.ts";

/**
 * Whether a place or a doctor is only taken once the platform has found free times there. There are none for an insurance
 * whose appointments the clinic arranges.
 */
export function checksFreeTimes(KIV: Kiv): boolean {
  if (insuranceRequest(KIV)) return false;
  const kind = wholeNumber(KIV.config.getInstanceConfig("checkAvailabilityType"));
  return kind !== 0 && kind !== 2;
}
