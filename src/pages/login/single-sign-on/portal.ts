import type { Kiv } from "../../../core/kiv.ts";

/** Clinics of an insurer, whose sign-in form leads to the insurer's own accounts. */
const PORTALS = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

export const hasPortalForm = (KIV: Kiv): boolean => PORTALS.includes(KIV.getDbName());
