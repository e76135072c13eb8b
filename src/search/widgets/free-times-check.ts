import type { Kiv } from "../../core/kiv.ts";
import type {} from "./settings.ts";

/** Whether a place or a doctor is only taken once the platform has found free times there. */
export function checksFreeTimes(KIV: Kiv): boolean {
  const kind = Number.parseInt(String(KIV.config.getInstanceConfig("checkAvailabilityType")), 10);
  return kind !== 0 && kind !== 2;
}
