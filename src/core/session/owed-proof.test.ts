/*
 * Checks which proof a session owes first and whether its account stays hidden meanwhile. Each
 * test fakes the route before calling setSession, because an invitation is remembered from the
 * route at that moment. The table covers single sign-ins, and the tests after it change sessions
 * or come by a link.
 */
import { expect, test } from "vitest";
import type { UserFields } from "../../records/user.ts";
import { contactCode, endInvitation, isUnproven, owedProof } from "./owed-proof.ts";
import { sessionKiv } from "./session-testing.ts";

const account: Partial<UserFields> = { privacy: 1, validated: 1 };
/**
 * Either field alone keeps isInvitationUsed false, so the invitation still counts as owed.
 */
const invited: Partial<UserFields> = { privacy: 0, pwd_expired: 1 };
const codes = { externalUserOTPValidation: { enabled: 1 } };

test.each<[string, string | undefined, boolean, Partial<UserFields>, { route?: string; settings?: object }]>([
  ["nothing", undefined, false, account, {}],
  ["a code before anything else", "login code", true, invited, { settings: codes }],
  ["no code of staff", undefined, false, { ...account, is_admin: 4 }, { settings: codes }],
  ["the invitation that has signed them in", "invitation", true, invited, { route: "profile/invitation" }],
  ["no invitation that was accepted before", undefined, false, account, { route: "profile/invitation" }],
  ["a new password", "new password", false, { ...account, pwd_expired: 1 }, {}],
  [
    "the contact's code that the clinic insists on",
    "contact code",
    false,
    { privacy: 1 },
    { settings: { validation_required: 1 } },
  ],
  ["no code that it only reminds of", undefined, false, { privacy: 1 }, { settings: { validation_required: 0 } }],
])("somebody owes %s", (_, owed, isHidden, user, { route = "login", settings = {} }) => {
  // A row's own settings come last and win; with -1 no contact code is demanded.
  const { KIV } = sessionKiv({ settings: { validation_required: -1, ...settings } });
  KIV.getCurrentRoute = () => route;
  KIV.setSession("s1", { userid: 7, ...user }, null, () => "externalUserOTPValidation" in settings && !user.is_admin);
  // Only a login code or an invitation hides the account: a new password or contact code is owed
  // by somebody already known.
  expect([owedProof(KIV), isUnproven(KIV)]).toEqual([owed, isHidden]);
});

test("an invitation is owed until it is accepted, also after a reload elsewhere, and by nobody else", () => {
  const { KIV } = sessionKiv();
  KIV.getCurrentRoute = () => "profile/invitation";
  KIV.setSession("s1", { userid: 7, ...invited });
  KIV.getCurrentRoute = () => "reservations";
  // The same session id at another route stands for the reload; the invitation must come from the
  // stores now.
  KIV.setSession("s1", { userid: 7, ...invited });
  expect(owedProof(KIV)).toBe("invitation");
  endInvitation(KIV);
  // pwd_expired is still 1, so the next debt in the order surfaces.
  expect(owedProof(KIV)).toBe("new password");
  KIV.getCurrentRoute = () => "profile/invitation";
  KIV.setSession("s2", { userid: 7, ...invited });
  KIV.getCurrentRoute = () => "login";
  KIV.setSession("s3", { userid: 8, ...account });
  expect(owedProof(KIV)).toBeUndefined();
});

test("nobody who has come by a link is asked to prove anything, or could choose a new password", () => {
  const { KIV } = sessionKiv({ settings: { validation_required: 1 } });
  KIV.getCurrentRoute = () => "profile/invitation";
  // These fields and settings would otherwise owe an invitation, a new password and a contact
  // code; the link session makes both functions return before they look.
  KIV.setSession("s1", { userid: 7, ...invited, auth_mode: "from_payment" });
  expect([owedProof(KIV), contactCode(KIV)]).toEqual([undefined, "none"]);
});
