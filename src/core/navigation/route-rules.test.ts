/*
 * Checks `decideRoute` with a table of situations, each made of a base user, some changes to it
 * and the expected decision as a short text. The constants below hold the recurring states, and
 * several combine more than one open duty on purpose, so that a case shows which duty comes first.
 * `formatDecision` turns the returned object into the text that is compared.
 */
import { expect, test } from "vitest";
import { decideRoute, type RouteDecision, type RouteDecisionInput } from "./route-rules.ts";

/**
 * A signed-in patient with nothing left to do. The other inputs are spread from this one, so a
 * case names only what differs from it.
 */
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
/**
 * With `requiresStaffCode` an expired password leads to `profile/expired/otp`. One case below
 * turns it off and expects `profile/expired` instead.
 */
const operator: RouteDecisionInput = { ...patient, user: "back-office", requiresStaffCode: true };
/**
 * Both values belong together: the case that sets only `isPasswordExpired`, without a pending
 * verification, expects the page to open.
 */
const expiredPassword = { pendingVerification: "new password", isPasswordExpired: true } as const;
/**
 * The password stays expired here, so the expected `otp` also shows that the login code comes
 * before the password change.
 */
const pendingLoginCode = { ...expiredPassword, pendingVerification: "login code" } as const;
/**
 * Three duties at once: an invitation, an expired password and a contact to confirm. The cases
 * expect the invitation's own route, so it comes before the other two.
 */
const pendingInvitation = {
  ...expiredPassword,
  pendingVerification: "invitation",
  invitation: "profile/invitation/search-fallback/query/activityid%3D201",
  contactVerification: "demanded",
} as const;
const unconfirmedContact = { pendingVerification: "contact code", contactVerification: "demanded" } as const;
/**
 * The page is the first segment of the route: `profile/admin/phone` gives the page `profile`.
 * Spread it after the base user, or the base user's `search` would win.
 */
const createRoute = (route: string) => ({ page: route.split("/")[0] ?? "", route });

const formatDecision = (decision: RouteDecision): string => {
  // The mark ` +` means that the user returns to the requested page afterwards. The redirect's
  // route is shown if it has one, otherwise its page, so `login +` is a redirect to the sign-in
  // with a return.
  if (decision.kind === "redirect")
    return `${decision.redirect.route ?? decision.redirect.page}${decision.redirect.shouldReturn ? " +" : ""}`;
  // Other decisions appear by their kind alone, such as `settled` or `landing`.
  return decision.kind === "open" && decision.shouldRemindOfContact ? "open, reminded" : decision.kind;
};

// Each row holds the test's title, the input and the expected text. The texts must match exactly,
// so a plain `open` also proves that there is no reminder, and a redirect without ` +` that the
// user does not return. In a row, later spreads override earlier ones: in the case with
// `contactVerification: "reminded"` and a pending login code, the contact page stays `settled`,
// while the same page without a contact to confirm leads to `otp`.
test.each<[string, RouteDecisionInput, string]>([
  ["a visitor can open a page", visitor, "open"],
  ["a visitor must sign in first if the clinic requires it", { ...visitor, requiresSignIn: true }, "login +"],
  [
    "a visitor must register first if the clinic requires it",
    { ...visitor, requiresOneTimeRegistration: true },
    "profile/ot_registration +",
  ],
  [
    "a visitor who must register does not return to another registration form",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("profile/register") },
    "profile/ot_registration",
  ],
  [
    "a visitor who must register can open the sign-in page",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("login") },
    "open",
  ],
  [
    "a visitor who must register can finish an external sign-in",
    { ...visitor, requiresOneTimeRegistration: true, ...createRoute("profile/spid/token") },
    "open",
  ],
  ["a pending login code must be entered first", { ...patient, ...pendingLoginCode }, "otp"],
  [
    "the page for the login code stays open while the code is pending",
    { ...patient, ...pendingLoginCode, ...createRoute("login/otp") },
    "settled",
  ],
  [
    "an unconfirmed contact must be confirmed before the login code",
    { ...patient, ...pendingLoginCode, contactVerification: "demanded" },
    "vcode",
  ],
  [
    "a contact can be confirmed before the login code",
    { ...patient, ...pendingLoginCode, contactVerification: "reminded", ...createRoute("login/vcode") },
    "settled",
  ],
  [
    "the page for confirming a contact redirects to the login code if there is no contact to confirm",
    { ...patient, ...pendingLoginCode, ...createRoute("login/vcode") },
    "otp",
  ],
  ["an expired password must be changed first", { ...patient, ...expiredPassword }, "profile/expired +"],
  ["the profile opens with an expired password", { ...patient, ...expiredPassword, ...createRoute("profile") }, "open"],
  ["a session from a link ignores an expired password", { ...patient, isPasswordExpired: true }, "open"],
  [
    "the page for expired passwords redirects a user with a valid password",
    { ...patient, ...createRoute("profile/expired") },
    "landing",
  ],
  [
    "an operator without a phone number must enter it first",
    { ...operator, hasPhone: false, ...expiredPassword },
    "profile/admin/phone +",
  ],
  [
    "an operator without a phone number can open the page for entering it",
    { ...operator, hasPhone: false, ...expiredPassword, ...createRoute("profile/admin/phone") },
    "open",
  ],
  [
    "an operator with an expired password must change it with a code",
    { ...operator, ...expiredPassword, ...createRoute("profile") },
    "profile/expired/otp +",
  ],
  [
    "an operator must change an expired password before editing a patient's data",
    { ...operator, requiresStaffCode: false, ...expiredPassword, ...createRoute("profile/admin/profile/1001") },
    "profile/expired +",
  ],
  [
    "an operator must confirm a contact before editing a patient's data",
    { ...operator, ...unconfirmedContact, ...createRoute("profile/admin/profile/1001") },
    "vcode",
  ],
  [
    "an operator with an unconfirmed contact can edit their own profile, and is reminded",
    { ...operator, ...unconfirmedContact, ...createRoute("profile/edit") },
    "open, reminded",
  ],
  ["a pending invitation must be accepted first", { ...patient, ...pendingInvitation }, pendingInvitation.invitation],
  [
    "a pending invitation must be accepted before the password is changed",
    { ...patient, ...pendingInvitation, ...createRoute("profile/expired") },
    pendingInvitation.invitation,
  ],
  [
    "the page of an invitation stays open while the invitation is pending",
    { ...patient, ...pendingInvitation, ...createRoute("profile/invitation") },
    "settled",
  ],
  [
    "the support page can open while an invitation is pending",
    { ...patient, ...pendingInvitation, ...createRoute("contactus/support") },
    "settled",
  ],
  ["a contact must be confirmed first if the clinic demands it", { ...patient, ...unconfirmedContact }, "vcode"],
  [
    "a user is reminded of a contact that may stay unconfirmed",
    { ...patient, contactVerification: "reminded" },
    "open, reminded",
  ],
  [
    "a user with an unconfirmed contact can edit the profile, and is reminded",
    { ...patient, ...unconfirmedContact, ...createRoute("profile/edit") },
    "open, reminded",
  ],
  [
    "the profile shows no reminder of a contact that may stay unconfirmed",
    { ...patient, contactVerification: "reminded", ...createRoute("profile") },
    "open",
  ],
])("%s", (_case, input, expected) => expect(formatDecision(decideRoute(input))).toBe(expected));
