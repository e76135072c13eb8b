import { expect, test } from "vitest";
import { decideRoute, type RouteDecision, type RouteDecisionInput } from "./route-rules.ts";

const patient: RouteDecisionInput = {
  page: "search",
  route: "search",
  user: "patient",
  pendingVerification: undefined,
  isPasswordExpired: false,
  hasPhone: true,
  requiresStaffCode: false,
  contactVerification: "none",
  requiresSignIn: false,
  requiresOneTimeRegistration: false,
};
const visitor: RouteDecisionInput = { ...patient, user: "nobody" };
const operator: RouteDecisionInput = { ...patient, user: "back-office", requiresStaffCode: true };
const expiredPassword = { pendingVerification: "new password", isPasswordExpired: true } as const;
const pendingLoginCode = { ...expiredPassword, pendingVerification: "login code" } as const;
const pendingInvitation = {
  ...expiredPassword,
  pendingVerification: "invitation",
  invitation: "profile/invitation/search-fallback/query/activityid%3D201",
  contactVerification: "demanded",
} as const;
const unconfirmedContact = { pendingVerification: "contact code", contactVerification: "demanded" } as const;
const createRoute = (route: string) => ({ page: route.split("/")[0] ?? "", route });

const formatDecision = (decision: RouteDecision): string => {
  if (decision.kind === "detour")
    return `${decision.detour.route ?? decision.detour.page}${decision.detour.shouldReturn ? " +" : ""}`;
  return decision.kind === "open" && decision.shouldRemindOfContact ? "open, reminded" : decision.kind;
};

test.each<[string, RouteDecisionInput, string]>([
  ["a visitor", visitor, "open"],
  ["a visitor if the clinic requires the sign-in", { ...visitor, requiresSignIn: true }, "login +"],
  ["a one-time user", { ...visitor, requiresOneTimeRegistration: true }, "profile/ot_registration +"],
  [
    "a one-time user on another registration form",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("profile/register") },
    "profile/ot_registration",
  ],
  [
    "a one-time user who signs in with a code",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("login") },
    "open",
  ],
  [
    "a one-time user with an external sign-in",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("profile/spid/token") },
    "open",
  ],
  ["a pending login code", { ...patient, ...pendingLoginCode }, "otp"],
  ["the code page itself", { ...patient, ...pendingLoginCode, ...createRoute("login/otp") }, "settled"],
  [
    "a login code for an unconfirmed contact",
    { ...patient, ...pendingLoginCode, contactVerification: "demanded" },
    "vcode",
  ],
  [
    "confirming the contact before the code",
    { ...patient, ...pendingLoginCode, contactVerification: "reminded", ...createRoute("login/vcode") },
    "settled",
  ],
  [
    "the contact page without a contact to confirm",
    { ...patient, ...pendingLoginCode, ...createRoute("login/vcode") },
    "otp",
  ],
  ["an expired password", { ...patient, ...expiredPassword }, "profile/expired +"],
  ["an expired password on the profile", { ...patient, ...expiredPassword, ...createRoute("profile") }, "open"],
  ["an expired password in a session from a link", { ...patient, isPasswordExpired: true }, "open"],
  [
    "the page for expired passwords with a valid password",
    { ...patient, ...createRoute("profile/expired") },
    "landing",
  ],
  ["an operator without phone", { ...operator, hasPhone: false, ...expiredPassword }, "profile/admin/phone +"],
  [
    "an operator entering the phone",
    { ...operator, hasPhone: false, ...expiredPassword, ...createRoute("profile/admin/phone") },
    "open",
  ],
  [
    "an operator with an expired password",
    { ...operator, ...expiredPassword, ...createRoute("profile") },
    "profile/expired/otp +",
  ],
  [
    "an operator with an expired password at a patient's form",
    { ...operator, requiresStaffCode: false, ...expiredPassword, ...createRoute("profile/admin/profile/1001") },
    "profile/expired +",
  ],
  [
    "an operator's unconfirmed contact",
    { ...operator, ...unconfirmedContact, ...createRoute("profile/admin/profile/1001") },
    "vcode",
  ],
  [
    "an operator's own profile with an unconfirmed contact",
    { ...operator, ...unconfirmedContact, ...createRoute("profile/edit") },
    "open, reminded",
  ],
  ["an invitation", { ...patient, ...pendingInvitation }, pendingInvitation.invitation],
  [
    "a new password instead of the invitation",
    { ...patient, ...pendingInvitation, ...createRoute("profile/expired") },
    pendingInvitation.invitation,
  ],
  ["the invitation itself", { ...patient, ...pendingInvitation, ...createRoute("profile/invitation") }, "settled"],
  ["help with an invitation", { ...patient, ...pendingInvitation, ...createRoute("contactus/support") }, "settled"],
  ["a contact that must be confirmed", { ...patient, ...unconfirmedContact }, "vcode"],
  ["a contact that may be confirmed", { ...patient, contactVerification: "reminded" }, "open, reminded"],
  [
    "the profile with an unconfirmed contact",
    { ...patient, ...unconfirmedContact, ...createRoute("profile/edit") },
    "open, reminded",
  ],
  [
    "the profile with an optional confirmation",
    { ...patient, contactVerification: "reminded", ...createRoute("profile") },
    "open",
  ],
])("%s", (_case, input, expected) => expect(formatDecision(decideRoute(input))).toBe(expected));
