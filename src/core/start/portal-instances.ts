import type { PortalInstance } from "../navigation/page-loader.ts";

/** The centres that a portal's patients choose from, one row a centre. Only these may be opened again at the next start. */
export const portalInstances: readonly PortalInstance[] = [];
