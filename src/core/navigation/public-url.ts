import type { Kiv } from "../kiv.ts";
import { requireApp } from "../require-app.ts";

/** Returns the clinic's name for URLs. It is also the scheme that opens the clinic's phone app. */
export function getPublicURL(KIV: Kiv): string {
  requireApp(KIV);
  return KIV.getDbName().replaceAll("_", "");
}
