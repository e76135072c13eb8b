import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

/** Returns the clinic's name for URLs. It is also the scheme that opens the clinic's phone app. */
export function getPublicURL(KIV: Kiv): string {
  assertApp(KIV);
  return KIV.getDbName().replaceAll("_", "");
}
