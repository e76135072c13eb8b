import type { Kiv } from "../../../core/kiv.ts";
import { isInsurerPortal } from "../../../core/session/insurer-portal.ts";
import type { SignInParameters } from "../sign-in/sign-in-template-data.ts";

/**
 * Opens the sign-in form that can show a message about a new password. An insurer's clinics have their own form, so the
 * standard form is forced there.
 */
export const openSignInWithMessage = (KIV: Kiv, parameters: SignInParameters): void =>
  void KIV.trigger(isInsurerPortal(KIV) ? "login:index:forced" : "login:index", parameters);
