import { isInvitationRoute, type VerificationStep } from "../session/pending-verification.ts";

/**
 * The route that a user wants to open, and everything about the session and the account that decides whether it may
 * open.
 */
export interface RouteDecisionInput {
  page: string;
  route: string;
  user: "nobody" | "patient" | "back-office";
  pendingVerification: VerificationStep | undefined;
  /** The route of a pending invitation. */
  invitation?: string | undefined;
  isPasswordExpired: boolean;
  hasPhone: boolean;
  /** The clinic requires a code from back-office users too. */
  requiresStaffCode: boolean;
  contactVerification: "none" | "demanded" | "reminded" | "ignored";
  requiresSignIn: boolean;
  requiresOneTimeRegistration: boolean;
}

export interface Redirect {
  page: string;
  route?: string;
  shouldReturn?: boolean;
}

export type RouteDecision =
  | { kind: "redirect"; redirect: Redirect }
  /** Redirects to the user's landing page. */
  | { kind: "landing" }
  /** Allowed without any further checks. */
  | { kind: "settled" }
  | { kind: "open"; shouldRemindOfContact: boolean };

const createRedirect = (page: string, route?: string, shouldReturn = false): RouteDecision => ({
  kind: "redirect",
  redirect: { page, route, shouldReturn },
});

const EXPIRED_PASSWORD_ROUTES = ["profile/expired/otp", "profile/expired"];

/** Pages on which staff edit other people's data. */
const PATIENT_DATA_ROUTE_PATTERN = /^profile\/admin\/profile/;

/**
 * Pages that visitors can open before they register for one booking: the registration itself, the sign-in, an
 * appointment, and the pages for a new password and an external sign-in. On the sign-in page, a code from the clinic
 * leads back to the visitor's appointment.
 */
const ONE_TIME_USER_ROUTE_PATTERN = /^(login|profile\/(ot_registration$|renew-password|spid))|print/;

function decideForVisitor({ page, route, ...request }: RouteDecisionInput): RouteDecision | undefined {
  if (request.requiresOneTimeRegistration && !ONE_TIME_USER_ROUTE_PATTERN.test(route)) {
    // Does not return to another profile page, because one-time users must not use any other registration form.
    return createRedirect("profile", "profile/ot_registration", page !== "profile");
  }
  return request.requiresSignIn ? createRedirect("login", undefined, true) : undefined;
}

function decideForBackOffice({ route, ...request }: RouteDecisionInput): RouteDecision | undefined {
  if (!request.requiresStaffCode || route === "profile/admin/phone") return undefined;
  if (!request.hasPhone) return createRedirect("profile", "profile/admin/phone", true);
  const mustChangePassword = request.pendingVerification === "new password" && route !== "profile/expired/otp";
  return mustChangePassword ? createRedirect("profile", "profile/expired/otp", true) : undefined;
}

function decideForExpiredPassword({
  page,
  route,
  pendingVerification,
  isPasswordExpired,
}: RouteDecisionInput): RouteDecision | undefined {
  const isElsewhere = page !== "profile" || PATIENT_DATA_ROUTE_PATTERN.test(route);
  if (pendingVerification === "new password" && isElsewhere && !EXPIRED_PASSWORD_ROUTES.includes(route)) {
    return createRedirect("profile", "profile/expired", true);
  }
  return !isPasswordExpired && route === "profile/expired" ? { kind: "landing" } : undefined;
}

/** Pages on which users can edit their own data before they confirm a contact. */
const OWN_DATA_ROUTE_PATTERN = /^profile\/(edit|family|advanced_options)/;

function decideForContactVerification({
  page,
  route,
  contactVerification,
  isPasswordExpired,
}: RouteDecisionInput): RouteDecision {
  if (isPasswordExpired) return { kind: "open", shouldRemindOfContact: false };
  const isAccountPage = page === "login" || page === "profile" || route === "login/vcode";
  const isElsewhere = !isAccountPage || PATIENT_DATA_ROUTE_PATTERN.test(route);
  if (contactVerification !== "demanded") {
    return { kind: "open", shouldRemindOfContact: isElsewhere && contactVerification === "reminded" };
  }
  // Redirects to the code page. On the user's own profile pages a reminder links to the code page instead, because the
  // menu is closed until the contact is confirmed.
  return isElsewhere
    ? createRedirect("login", "vcode")
    : { kind: "open", shouldRemindOfContact: OWN_DATA_ROUTE_PATTERN.test(route) };
}

/** Decides whether the route may open. The first rule that applies wins. */
export function decideRoute(request: RouteDecisionInput): RouteDecision {
  if (request.user === "nobody") return decideForVisitor(request) ?? { kind: "open", shouldRemindOfContact: false };
  if (request.pendingVerification === "login code") {
    // Asks for the login code before the other steps, otherwise two redirects would lead to each other. Only an
    // unconfirmed contact comes first, because the login code would not arrive at a wrong contact.
    const canConfirmContact = request.contactVerification !== "none" && request.route === "login/vcode";
    if (request.route === "login/otp" || canConfirmContact) return { kind: "settled" };
    return createRedirect("login", request.contactVerification === "demanded" ? "vcode" : "otp");
  }
  if (request.pendingVerification === "invitation") {
    const isOpen = request.page === "contactus" || isInvitationRoute(request.route);
    return isOpen ? { kind: "settled" } : createRedirect("profile", request.invitation);
  }
  const backOfficeDecision = request.user === "back-office" ? decideForBackOffice(request) : undefined;
  return backOfficeDecision ?? decideForExpiredPassword(request) ?? decideForContactVerification(request);
}
