import type { Kiv } from "../kiv.ts";

export const INSURER_PORTAL_DB_NAME = "qv_portal_orvessa";
export const TEST_INSURER_PORTAL_DB_NAME = "qv_portal_orvessa_test";

/** Whether this is the portal of an insurer, whose sign-in page leads to the insurer's own accounts. */
export const isInsurerPortal = (KIV: Kiv): boolean =>
  [INSURER_PORTAL_DB_NAME, TEST_INSURER_PORTAL_DB_NAME].includes(KIV.getDbName());

/**
 * Returns the route of the sign-in page for users who have a password or a code from the clinic. Null means the normal
 * sign-in page.
 */
export const getClinicSignInRoute = (KIV: Kiv): string | null => (isInsurerPortal(KIV) ? "login/forced" : null);
