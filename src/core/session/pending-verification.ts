import { empty, toInteger } from "../../utilities/index.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import { getSessionStores } from "./browser-session.ts";
import { saveFrameSession } from "./frame-session.ts";

/** A step that a signed-in user must complete before using the app. */
export type VerificationStep = "login code" | "invitation" | "new password" | "contact code";

export const requiresLoginCode = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && isFlagOn(KIV.config.getInstanceConfig("externalUserOTPValidation")?.enabled);

export const isPasswordExpired = (KIV: Kiv): boolean => !empty(KIV.getLoggedUserDataField("pwd_expired"));

/**
 * Returns whether a contact is still unconfirmed, and whether the clinic demands the confirmation, reminds of it or
 * ignores it.
 */
export function getContactVerificationState(KIV: Kiv): "none" | "demanded" | "reminded" | "ignored" {
  // Returns "none" for one-time users, who need no confirmed contact, and for sessions from a link, which may be on the
  // way back from a payment.
  if (KIV.linkSession || !KIV.isValidationEnabled() || KIV.isLoggedUserValidated() || KIV.isOneTimeUser())
    return "none";
  const required = toInteger(KIV.config.getInstanceConfig("validation_required"));
  if (required === 1) return "demanded";
  return required === 2 ? "ignored" : "reminded";
}

/** Whether the account has a password, its user's consent and a confirmed contact. */
export function isInvitationAccepted(KIV: Kiv, { pwd_expired, privacy, validated }: UserFields): boolean {
  // Also requires a confirmed contact, because the front desk may have entered the consent of a new patient.
  const hasConfirmedContact = KIV.isSamlUser() || !empty(validated);
  return empty(pwd_expired) && toInteger(privacy) === 1 && hasConfirmedContact;
}

export const isInvitationRoute = (route = ""): boolean => route.startsWith("profile/invitation");

/** Returns the route of the invitation that has opened the session, if it is not accepted yet. */
export function getPendingInvitationRoute(KIV: Kiv): string | undefined {
  const route = getSessionStores(KIV)
    .find((store) => store.has("invitation"))
    ?.get("invitation");
  return route && !isInvitationAccepted(KIV, KIV.getLoggedUserData() ?? {}) ? route : undefined;
}

export function deletePendingInvitation(KIV: Kiv): void {
  for (const store of getSessionStores(KIV)) store.unset("invitation");
  saveFrameSession(KIV, KIV.getSessionid());
}

/** Whether a stored session still lacks a verification, or was left without one. */
export const isStoredSessionUnverified = ({
  loginCodePending,
  invitation,
  wasLeftUnverified,
}: Partial<SharedValues>): boolean => Boolean(loginCodePending || invitation || wasLeftUnverified);

/** Returns the first step that is still required, or undefined if there is none. */
export function getPendingVerification(KIV: Kiv): VerificationStep | undefined {
  // Requires no verification in a session from a link. Its user cannot verify anything, and can only open few pages.
  if (!KIV.isLoggedIn() || KIV.linkSession) return undefined;
  if (requiresLoginCode(KIV) && KIV.isLoginCodePending()) return "login code";
  // Checks the invitation before the password, because an invited user has no password yet.
  if (getPendingInvitationRoute(KIV)) return "invitation";
  if (isPasswordExpired(KIV)) return "new password";
  return getContactVerificationState(KIV) === "demanded" ? "contact code" : undefined;
}

const hasUnverifiedIdentity = (KIV: Kiv) => ["login code", "invitation"].includes(getPendingVerification(KIV) ?? "");

/**
 * Whether the user might be anybody who has the link or the password. The app then neither shows nor requests data of
 * the account. Also true while a sign-in is being processed.
 */
export const isUnverified = (KIV: Kiv): boolean =>
  KIV.permanentLocalStorage.get("sessionid") !== KIV.getSessionid() || hasUnverifiedIdentity(KIV);

/**
 * Whether a verified user with an account is signed in. False for sessions from a link, which anybody may have opened,
 * and for one-time users, who have no account.
 */
export const hasVerifiedAccount = (KIV: Kiv): boolean =>
  KIV.isLoggedIn() && !KIV.linkSession && !KIV.isOneTimeUser() && !hasUnverifiedIdentity(KIV);
