import type { Kiv } from "../../core/kiv.ts";
import { isInvitationRoute } from "../../core/session/pending-verification.ts";
import { getBookingDraft } from "../../scheduling/booking-draft.ts";
import { canOperatorCreatePatient, canOperatorUpdatePatient } from "../../staff/staff-permissions.ts";
import { t } from "../../translations/translator.ts";
import { getPageAfterInvitation } from "./after-invitation.ts";

export interface ProfileAccessContext {
  route: string;
  user: "nobody" | "patient" | "one-time" | "back-office";
  allowsRegistration: boolean;
  allowsFamilies: boolean;
  canCreatePatients: boolean;
  canUpdatePatients: boolean;
  /** Whether the user is booking an appointment, which may require a saved payment card. */
  isBooking?: boolean;
}

export type ProfileAccess =
  | "open"
  | "search"
  /** Opens the first page of the user's menu. */
  | "landing"
  /** Opens the profile instead of the registration, because the user is signed in. */
  | "editor"
  /** Opens the sign-in, and the profile after that. */
  | "sign-in"
  /**
   * Opens the sign-in, and this route after that. After an expired invitation, opens the search or the appointments
   * instead.
   */
  | "sign-in-and-return";

const SIGN_IN_AND_RETURN = "sign-in-and-return";

/**
 * Defines who may open which route. The first matching pattern counts. "if allowed", "creates" and "updates" depend on
 * settings and rights. Staff cannot open the pages for family members, missing data and advanced options, because they
 * have their own pages for patients.
 */
const ACCESS_RULES: readonly [
  route: RegExp,
  access: {
    visitor: ProfileAccess | "if allowed";
    patient: ProfileAccess | "if allowed";
    staff: ProfileAccess | "creates" | "updates";
  },
][] = [
  [/^profile(\/register)?$/, { visitor: "if allowed", patient: "editor", staff: "editor" }],
  [/^profile\/ot_registration$/, { visitor: "open", patient: "editor", staff: "editor" }],
  [/^profile\/(renew-password|spid)/, { visitor: "open", patient: "open", staff: "open" }],
  [/^profile\/admin\/profile\/new$/, { visitor: SIGN_IN_AND_RETURN, patient: "landing", staff: "creates" }],
  [/^profile\/admin\/profile/, { visitor: SIGN_IN_AND_RETURN, patient: "landing", staff: "updates" }],
  [/^profile\/admin/, { visitor: SIGN_IN_AND_RETURN, patient: "landing", staff: "open" }],
  // Both routes can open the form for a new family member. `profile/family` does so if the user has no family members
  // yet.
  [/^profile\/family(\/new)?$/, { visitor: SIGN_IN_AND_RETURN, patient: "if allowed", staff: "landing" }],
  [/^profile\/(family|complete|advanced_options)/, { visitor: SIGN_IN_AND_RETURN, patient: "open", staff: "landing" }],
  [/^profile/, { visitor: SIGN_IN_AND_RETURN, patient: "open", staff: "open" }],
];

export function getProfileAccess(accessContext: ProfileAccessContext): ProfileAccess {
  const { route, user } = accessContext;
  // One-time users can only open the payment card during a booking, and the password pages, because they have no
  // profile.
  if (user === "one-time") {
    const isCardNeeded = accessContext.isBooking && route === "profile/payment_method";
    return isCardNeeded || /^profile\/(expired|renew-password)/.test(route) ? "open" : "search";
  }
  const rule = ACCESS_RULES.find(([pattern]) => pattern.test(route))?.[1];
  if (!rule) return "landing";
  if (user === "patient") {
    if (rule.patient !== "if allowed") return rule.patient;
    return accessContext.allowsFamilies ? "open" : "landing";
  }
  if (user === "nobody") {
    if (rule.visitor !== "if allowed") return rule.visitor;
    return accessContext.allowsRegistration ? "open" : "sign-in";
  }
  if (rule.staff === "creates") return accessContext.canCreatePatients ? "open" : "landing";
  if (rule.staff === "updates") return accessContext.canUpdatePatients ? "open" : "landing";
  return rule.staff;
}

function getProfileAccessContext(KIV: Kiv): ProfileAccessContext {
  const signedInUser = KIV.isAdminLoggedIn() ? "back-office" : KIV.isOneTimeUser() ? "one-time" : "patient";
  return {
    route: KIV.getCurrentRoute() ?? "",
    user: KIV.isLoggedIn() ? signedInUser : "nobody",
    allowsRegistration: KIV.config.isAllowedGuestRegistration(),
    allowsFamilies: KIV.config.allowFamilies(),
    canCreatePatients: canOperatorCreatePatient(KIV),
    canUpdatePatients: canOperatorUpdatePatient(KIV),
    isBooking: getBookingDraft(KIV, "interruptedBookingSlot") !== undefined,
  };
}

/** Checks access to the profile and redirects if necessary. Runs after the app's general route guard. */
export function guardProfile(KIV: Kiv): boolean {
  const accessContext = getProfileAccessContext(KIV);
  switch (getProfileAccess(accessContext)) {
    case "open":
      return true;
    case "search":
      KIV.changePage("search");
      return false;
    case "landing": {
      if (KIV.isAdminLoggedIn()) {
        KIV.notUserLandingPageAfterLogin();
        return false;
      }
      const { page, route } = KIV.getFirstActivePage();
      KIV.changePage(page, route);
      return false;
    }
    case "editor":
      // Replaces the registration in the history. Otherwise going back would open it and redirect again.
      KIV.navigate("profile/edit", { trigger: true, replace: true });
      return false;
    case "sign-in":
      KIV.changePage("login", null, { anchor: { page: "profile", route: "profile/edit" } });
      return false;
    case "sign-in-and-return": {
      const anchor = { page: "profile", route: accessContext.route };
      if (isInvitationRoute(accessContext.route)) {
        const alert = { type: "info" as const, msg: t("Kiv Invitation Expired") };
        KIV.changePage("login", null, { anchor: getPageAfterInvitation(accessContext.route), alert });
      } else {
        KIV.changePage("login", null, { anchor });
      }
      return false;
    }
  }
}
