import type { Kiv } from "../../../core/kiv.ts";
import { isInsurersPortal } from "../../../core/session/insurer-portal.ts";
import type { SignInParameters } from "../sign-in/context.ts";

/** Opens the clinic's own sign-in form, which tells what has become of a new password. */
export const tellOnSignIn = (KIV: Kiv, parameters: SignInParameters): void =>
  void KIV.trigger(isInsurersPortal(KIV) ? "login:index:forced" : "login:index", parameters);
