/*
 * Checks which step a signed-in user must still complete, and whether the user counts as
 * unverified meanwhile. The tests set the route before they open a session, because an invitation
 * is remembered from the route on which the session began. The table takes one state of account,
 * route and settings per row. The tests after it follow an invitation through several sessions,
 * and show that a session from a link is exempt.
 */
import { expect, test } from "vitest";
import type { UserFields } from "../../records/user.ts";
import {
  deletePendingInvitation,
  getContactVerificationState,
  getPendingVerification,
  isUnverified,
} from "./pending-verification.ts";
import { fakeKivWithSession } from "./session-testing.ts";

const account: Partial<UserFields> = { privacy: 1, validated: 1 };
/**
 * Lacks all that an accepted invitation needs: consent, a valid password and a confirmed contact.
 */
const invitedAccount: Partial<UserFields> = { privacy: 0, pwd_expired: 1 };
const loginCodeSettings = { externalUserOTPValidation: { enabled: 1 } };

test.each<[string, string | undefined, boolean, Partial<UserFields>, { route?: string; settings?: object }]>([
  ["nothing from a user with a complete account", undefined, false, account, {}],
  ["a login code before anything else", "login code", true, invitedAccount, { settings: loginCodeSettings }],
  ["no login code for staff", undefined, false, { ...account, is_admin: 4 }, { settings: loginCodeSettings }],
  ["the invitation that has opened the session", "invitation", true, invitedAccount, { route: "profile/invitation" }],
  ["no invitation that was already accepted", undefined, false, account, { route: "profile/invitation" }],
  ["a new password if the old one has expired", "new password", false, { ...account, pwd_expired: 1 }, {}],
  [
    "the contact's code if the clinic demands it",
    "contact code",
    false,
    { privacy: 1 },
    { settings: { validation_required: 1 } },
  ],
  [
    "no contact's code if the clinic only reminds of it",
    undefined,
    false,
    { privacy: 1 },
    { settings: { validation_required: 0 } },
  ],
])("requires %s", (_, pendingVerification, isUserUnverified, user, { route = "login", settings = {} }) => {
  // A row's own `validation_required` replaces the -1, because it is spread last. Only 1 demands
  // the contact's code.
  const { KIV } = fakeKivWithSession({ settings: { validation_required: -1, ...settings } });
  KIV.getCurrentRoute = () => route;
  KIV.setSession("s1", { userid: 7, ...user }, null, () => "externalUserOTPValidation" in settings && !user.is_admin);
  // Only a login code or an invitation makes the user unverified. With "new password" or "contact
  // code" the identity counts as known, so the second value is false.
  expect([getPendingVerification(KIV), isUnverified(KIV)]).toEqual([pendingVerification, isUserUnverified]);
});

test("an invitation is pending until it is accepted, also after a reload on another page, but not for another user", () => {
  const { KIV } = fakeKivWithSession();
  KIV.getCurrentRoute = () => "profile/invitation";
  KIV.setSession("s1", { userid: 7, ...invitedAccount });
  KIV.getCurrentRoute = () => "reservations";
  // Setting the same session id on another route acts as the reload. The route no longer names the
  // invitation, so it must come from the stores.
  KIV.setSession("s1", { userid: 7, ...invitedAccount });
  expect(getPendingVerification(KIV)).toBe("invitation");
  deletePendingInvitation(KIV);
  // The expired password was hidden behind the invitation, which is checked first.
  expect(getPendingVerification(KIV)).toBe("new password");
  KIV.getCurrentRoute = () => "profile/invitation";
  KIV.setSession("s2", { userid: 7, ...invitedAccount });
  KIV.getCurrentRoute = () => "login";
  KIV.setSession("s3", { userid: 8, ...account });
  expect(getPendingVerification(KIV)).toBeUndefined();
});

test("sessions from a link require no verification and no new password", () => {
  const { KIV } = fakeKivWithSession({ settings: { validation_required: 1 } });
  KIV.getCurrentRoute = () => "profile/invitation";
  // In an ordinary session this account would have to accept the invitation.
  KIV.setSession("s1", { userid: 7, ...invitedAccount, auth_mode: "from_payment" });
  expect([getPendingVerification(KIV), getContactVerificationState(KIV)]).toEqual([undefined, "none"]);
});
