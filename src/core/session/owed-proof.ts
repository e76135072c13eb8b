import { empty, wholeNumber } from "../../utilities/index.ts";
import { isOn } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import type { SharedValues } from "../memory/remembered.ts";
import { storesOfSession } from "./browser-session.ts";
import { keepFrameSession } from "./frame-session.ts";

/** What somebody signed in has to prove before the app is theirs. */
export type Proof = "login code" | "invitation" | "new password" | "contact code";

export const asksForLoginCode = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && isOn(KIV.config.getInstanceConfig("externalUserOTPValidation")?.enabled);

export const isPasswordDue = (KIV: Kiv): boolean => !empty(KIV.getLoggedUserDataField("pwd_expired"));

/** A contact that is still to be confirmed: the clinic insists on it, reminds of it, or leaves it at that. */
export function contactCode(KIV: Kiv): "none" | "demanded" | "reminded" | "ignored" {
  // The registration for one visit asks for none, nor may a reload on the way back from a payment.
  if (KIV.linkSession || !KIV.isValidationEnabled() || KIV.isLoggedUserValidated() || KIV.isOneTimeUser())
    return "none";
  const required = wholeNumber(KIV.config.getInstanceConfig("validation_required"));
  if (required === 1) return "demanded";
  return required === 2 ? "ignored" : "reminded";
}

/** An account that has its password and its holder's consent has nothing more to ask of anybody. */
export function isInvitationUsed(KIV: Kiv, { pwd_expired, privacy, validated }: UserFields): boolean {
  // The front desk may have had the consent of somebody new, who has not confirmed a contact so far.
  const isKnown = KIV.isSamlUser() || !empty(validated);
  return empty(pwd_expired) && wholeNumber(privacy) === 1 && isKnown;
}

export const isInvitation = (route = ""): boolean => route.startsWith("profile/invitation");

/** The route of an invitation that has signed somebody in, who has yet to accept it. */
export function owedInvitation(KIV: Kiv): string | undefined {
  const route = storesOfSession(KIV)
    .find((store) => store.has("invitation"))
    ?.get("invitation");
  return route && !isInvitationUsed(KIV, KIV.getLoggedUserData() ?? {}) ? route : undefined;
}

export function endInvitation(KIV: Kiv): void {
  for (const store of storesOfSession(KIV)) store.unset("invitation");
  keepFrameSession(KIV, KIV.getSessionid());
}

/** A session that may still turn out to be nobody's, or has. */
export const isSessionUnproven = ({ loginCodePending, invitation, leftUnproven }: Partial<SharedValues>): boolean =>
  Boolean(loginCodePending || invitation || leftUnproven);

/** The first of what is still owed. Everybody asks here: the routes, the header and what runs in the background. */
export function owedProof(KIV: Kiv): Proof | undefined {
  // Whoever has come by a link can prove nothing, and gets nowhere else by it.
  if (!KIV.isLoggedIn() || KIV.linkSession) return undefined;
  if (asksForLoginCode(KIV) && KIV.isLoginCodePending()) return "login code";
  // Whoever has an invitation has no password that could be due.
  if (owedInvitation(KIV)) return "invitation";
  if (isPasswordDue(KIV)) return "new password";
  return contactCode(KIV) === "demanded" ? "contact code" : undefined;
}

const mayBeAnybody = (KIV: Kiv) => ["login code", "invitation"].includes(owedProof(KIV) ?? "");

/**
 * It may be anybody who has the link, or the password: nothing of the account is shown to them, nor asked for. Who is just
 * being signed in may turn out to owe something.
 */
export const isUnproven = (KIV: Kiv): boolean =>
  KIV.permanentLocalStorage.get("sessionid") !== KIV.getSessionid() || mayBeAnybody(KIV);

/** Whoever has come by a link of the clinic's may be anybody, too, and whoever is here for one visit has no account. */
export const isAccountHolder = (KIV: Kiv): boolean =>
  KIV.isLoggedIn() && !KIV.linkSession && !KIV.isOneTimeUser() && !mayBeAnybody(KIV);
