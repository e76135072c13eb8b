import type { Kiv } from "./kiv.ts";

/**
 * Throws if the application object is missing. Functions that templates and the views of single clinics call need this
 * check, because those callers have no type checks.
 */
export function assertApp(KIV: Kiv | undefined | null, message = "The KIV parameter is mandatory"): asserts KIV is Kiv {
  if (!KIV) throw new ReferenceError(message);
}
