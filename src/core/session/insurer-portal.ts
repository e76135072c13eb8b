import type { Kiv } from "../kiv.ts";

export const PORTAL = "qv_portal_orvessa";
export const TEST_PORTAL = "qv_portal_orvessa_test";

/** Clinics of an insurer, whose sign-in page leads to the insurer's own accounts. */
export const isInsurersPortal = (KIV: Kiv): boolean => [PORTAL, TEST_PORTAL].includes(KIV.getDbName());

/** The route of the sign-in page for whoever has a password or a code of the clinic's own. */
export const ownSignIn = (KIV: Kiv): string | null => (isInsurersPortal(KIV) ? "login/forced" : null);
