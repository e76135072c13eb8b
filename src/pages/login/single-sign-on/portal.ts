import type { Kiv } from "../../../core/kiv.ts";
import type { SignInParameters } from "../sign-in/context.ts";

/** Clinics of an insurer, whose sign-in form leads to the insurer's own accounts. */
const PORTALS = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

export const hasPortalForm = (KIV: Kiv): boolean => PORTALS.includes(KIV.getDbName());

/** Opens the clinic's own sign-in form, which tells what has become of a new password. */
export const tellOnSignIn = (KIV: Kiv, parameters: SignInParameters): void =>
  void KIV.trigger(hasPortalForm(KIV) ? "login:index:forced" : "login:index", parameters);
