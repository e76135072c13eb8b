import type { PortalInstance } from "../navigation/page-loader.ts";

/**
 * The built-in list of centres that patients of a portal can choose from. `KIV_globals.portalInstances` replaces it.
 */
export const portalInstances: readonly PortalInstance[] = [];
