import type { PortalInstance } from "../navigation/page-loader.ts";

/** The centres that patients of a portal can choose from. Only these can be opened again at the next start. */
export const portalInstances: readonly PortalInstance[] = [];
