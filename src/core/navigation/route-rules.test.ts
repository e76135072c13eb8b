import { expect, test } from "vitest";
import { type Ruling, ruleOn, type Visit } from "./route-rules.ts";

const patient: Visit = {
  page: "search",
  route: "search",
  user: "patient",
  owesLoginCode: false,
  isPasswordExpired: false,
  isFromKez111: false,
  hasPhone: true,
  backOfficeCodes: false,
  contactCode: "none",
  mustSignIn: false,
  registersOneTimeUsersFirst: false,
};
const visitor: Visit = { ...patient, user: "nobody" };
const operator: Visit = { ...patient, user: "back-office", backOfficeCodes: true };
const expired = { isPasswordExpired: true };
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
  ["a one-time visitor who has been here", { ...visitor, registersOneTimeUsersFirst: true, ...at("login") }, "open"],
  ["a code that is owed", { ...patient, owesLoginCode: true, ...expired }, "otp"],
  ["the code page itself", { ...patient, owesLoginCode: true, ...expired, ...at("login/otp") }, "settled"],
  [
    "a code that would go to an unconfirmed contact",
    { ...patient, owesLoginCode: true, contactCode: "demanded" },
    "vcode",
  ],
  [
    "confirming the contact before the code",
    { ...patient, owesLoginCode: true, contactCode: "reminded", ...at("login/vcode") },
    "settled",
  ],
  ["a contact page that has nothing to confirm", { ...patient, owesLoginCode: true, ...at("login/vcode") }, "otp"],
  ["a back-office user is never asked for the patients' code", { ...operator, owesLoginCode: true }, "open"],
  ["an expired password", { ...patient, ...expired }, "profile/expired +"],
  ["an expired password on the profile", { ...patient, ...expired, ...at("profile") }, "open"],
  ["an expired password from the emergency line", { ...patient, ...expired, isFromKez111: true }, "open"],
  ["renewing a password that is in force", { ...patient, ...at("profile/expired") }, "landing"],
  ["an operator without phone", { ...operator, hasPhone: false, ...expired }, "profile/admin/phone +"],
  [
    "an operator entering the phone",
    { ...operator, hasPhone: false, ...expired, ...at("profile/admin/phone") },
    "open",
  ],
  ["an operator with an expired password", { ...operator, ...expired, ...at("profile") }, "profile/expired/otp +"],
  ["a contact that must be confirmed", { ...patient, contactCode: "demanded" }, "vcode"],
  ["a contact that may be confirmed", { ...patient, contactCode: "reminded" }, "open, reminded"],
  ["a closed menu on the profile", { ...patient, contactCode: "demanded", ...at("profile/edit") }, "open, reminded"],
  ["no reminder on the profile", { ...patient, contactCode: "reminded", ...at("profile") }, "open"],
])("%s", (_case, visit, expected) => expect(summary(ruleOn(visit))).toBe(expected));
