import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { isOfFamily } from "../../records/link-of-other.ts";
import { empty } from "../../utilities/emptiness.ts";

export const isPortalFamilySelectorVisible = (KIV: Kiv): boolean =>
  KIV.config.isPortalInstance() && !empty(KIV.getLoggedUserDataField("parents")) && !KIV.isFromKEZ111();

/**
 * Whose list an address opens. Where the patient can choose a person it is the named one; elsewhere one list holds the
 * whole family's appointments, and nobody would find the way back to it from a relative's alone. An address from another
 * patient's session or an e-mail may also name a stranger, of whom there would be no appointments.
 */
export function listOwner(KIV: Kiv, named: Id | undefined): Id | undefined {
  const own = KIV.getLoggedUserId();
  if (KIV.isFromKEZ111() || own === undefined) return named;
  const isChosen = isPortalFamilySelectorVisible(KIV) && isOfFamily(KIV, named);
  return isChosen ? named : own;
}
