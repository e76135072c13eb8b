import type { Kiv } from "./kiv.ts";

/**
 * Throws if the application object is missing. Templates and scripts of clinics call these functions without type
 * checks.
 */
export function requireApp(
  KIV: Kiv | undefined | null,
  message = "The KIV parameter is mandatory",
): asserts KIV is Kiv {
  if (!KIV) throw new ReferenceError(message);
}
