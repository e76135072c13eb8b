import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

/** The clinic's word in addresses, which is also the scheme that opens its phone app. */
export function getPublicURL(KIV: Kiv): string {
  requireApp(KIV);
  return KIV.getDbName().replaceAll("_", "");
}
