import { expect, test } from "vitest";
import { type Ruling, ruleOn, type Visit } from "./route-rules.ts";

const patient: Visit = {
  page: "search",
  route: "search",
  user: "patient",
  owes: undefined,
  isPasswordExpired: false,
  hasPhone: true,
  backOfficeCodes: false,
  contactCode: "none",
  mustSignIn: false,
  registersOneTimeUsersFirst: false,
};
const visitor: Visit = { ...patient, user: "nobody" };
const operator: Visit = { ...patient, user: "back-office", backOfficeCodes: true };
const expired = { owes: "new password", isPasswordExpired: true } as const;
const code = { ...expired, owes: "login code" } as const;
const invited = {
  ...expired,
  owes: "invitation",
  invitation: "profile/invitation/search-fallback/query/activityid%3D201",
  contactCode: "demanded",
} as const;
const unconfirmed = { owes: "contact code", contactCode: "demanded" } as const;
const at = (route: string) => ({ page: route.split("/")[0] ?? "", route });

const summary = (ruling: Ruling): string => {
  if (ruling.kind === "detour")
    return `${ruling.detour.route ?? ruling.detour.page}${ruling.detour.returns ? " +" : ""}`;
  return ruling.kind === "open" && ruling.remindsOfContactCode ? "open, reminded" : ruling.kind;
};

test.each<[string, Visit, string]>([
  ["a visitor", visitor, "open"],
  ["a visitor where sign-in comes first", { ...visitor, mustSignIn: true }, "login +"],
  ["a one-time visitor", { ...visitor, registersOneTimeUsersFirst: true }, "profile/ot_registration +"],
  [
    "a one-time visitor at a form that is not theirs",
    { ...visitor, registersOneTimeUsersFirst: true, ...at("profile/register") },
    "profile/ot_registration",
  ],
  ["a one-time visitor who has been here", { ...visitor, registersOneTimeUsersFirst: true, ...at("login") }, "open"],
  [
    "a one-time visitor with a public identity that is new to the clinic",
    { ...visitor, registersOneTimeUsersFirst: true, ...at("profile/spid/token") },
    "open",
  ],
  ["a code that is owed", { ...patient, ...code }, "otp"],
  ["the code page itself", { ...patient, ...code, ...at("login/otp") }, "settled"],
  ["a code that would go to an unconfirmed contact", { ...patient, ...code, contactCode: "demanded" }, "vcode"],
  [
    "confirming the contact before the code",
    { ...patient, ...code, contactCode: "reminded", ...at("login/vcode") },
    "settled",
  ],
  ["a contact page that has nothing to confirm", { ...patient, ...code, ...at("login/vcode") }, "otp"],
  ["an expired password", { ...patient, ...expired }, "profile/expired +"],
  ["an expired password on the profile", { ...patient, ...expired, ...at("profile") }, "open"],
  ["an expired password from the emergency line", { ...patient, isPasswordExpired: true }, "open"],
  ["renewing a password that is in force", { ...patient, ...at("profile/expired") }, "landing"],
  ["an operator without phone", { ...operator, hasPhone: false, ...expired }, "profile/admin/phone +"],
  [
    "an operator entering the phone",
    { ...operator, hasPhone: false, ...expired, ...at("profile/admin/phone") },
    "open",
  ],
  ["an operator with an expired password", { ...operator, ...expired, ...at("profile") }, "profile/expired/otp +"],
  [
    "an operator with an expired password at a patient's form",
    { ...operator, backOfficeCodes: false, ...expired, ...at("profile/admin/profile/1001") },
    "profile/expired +",
  ],
  ["an operator's unconfirmed contact", { ...operator, ...unconfirmed, ...at("profile/admin/profile/1001") }, "vcode"],
  ["an operator's own data meanwhile", { ...operator, ...unconfirmed, ...at("profile/edit") }, "open, reminded"],
  ["an invitation", { ...patient, ...invited }, invited.invitation],
  [
    "a new password in place of the invitation",
    { ...patient, ...invited, ...at("profile/expired") },
    invited.invitation,
  ],
  ["the invitation itself", { ...patient, ...invited, ...at("profile/invitation") }, "settled"],
  ["help with an invitation", { ...patient, ...invited, ...at("contactus/support") }, "settled"],
  ["a contact that must be confirmed", { ...patient, ...unconfirmed }, "vcode"],
  ["a contact that may be confirmed", { ...patient, contactCode: "reminded" }, "open, reminded"],
  ["a closed menu on the profile", { ...patient, ...unconfirmed, ...at("profile/edit") }, "open, reminded"],
  ["no reminder on the profile", { ...patient, contactCode: "reminded", ...at("profile") }, "open"],
])("%s", (_case, visit, expected) => expect(summary(ruleOn(visit))).toBe(expected));
