import type { Kiv } from "../core/kiv.ts";
import { announceChange } from "../core/page/outcome.ts";
import { isUnproven } from "../core/session/owed-proof.ts";
import { askForSession } from "../core/session/sign-in-anew.ts";
import type { UserFields } from "../records/user-fields.ts";
import { lookUpOwner } from "../records/user-requests.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { pickKeys } from "../utilities/record-keys.ts";

/** What may be changed on another device, or by the clinic. What the session rests on stays as the sign-in has said it. */
const DETAILS = [
  "fname",
  "social_name",
  "lname",
  "lname2",
  "lname_2",
  "birthday",
  "phone",
  "email",
  "address",
  "street_number",
  "cp",
  "city",
  "province",
  "custom_0",
  "custom_1",
  "custom_2",
  "custom_3",
  "custom_4",
  "privacy_promotions",
  "privacy_review",
  "communication",
  "wants_sms",
  "wants_email",
  "wants_voice",
  "parents",
  "favorite_resources",
  "user_payment",
] as const;

type Family = UserFields["parents_info"];

/** A pass to a relative's health record is good for one time, and does not come back with the relative. */
const withoutNewPasses = (now: Family, before: Family): Family =>
  now &&
  Object.fromEntries(
    Object.entries(now).map(([id, { legacy_otp_validated: _, ...relative }]) => {
      const pass = before?.[id]?.legacy_otp_validated;
      return [id, pass === undefined ? relative : { ...relative, legacy_otp_validated: pass }];
    }),
  );

/** The own details, with the family, belong to no page: every page finds them with the signed-in person. */
export async function rereadOwnDetails(KIV: Kiv): Promise<boolean> {
  if (!KIV.isLoggedIn() || KIV.isAdminLoggedIn() || KIV.isOneTimeUser() || isUnproven(KIV)) return true;
  const family = () => KIV.getLoggedUserDataField("parents_info");
  const shown = () => JSON.stringify(pickKeys(KIV.getLoggedUserData(), DETAILS));
  const before = [shown(), family()];
  const own = await lookUpOwner(KIV);
  // The phone keeps the app for days, and nobody should wait for a new session once they do something.
  if (!own && isMobileApp()) await askForSession(KIV);
  // What was saved meanwhile is newer.
  if (!own || shown() !== before[0] || family() !== before[1]) return false;
  KIV.updateLoggedUserData({
    ...pickKeys(own, DETAILS),
    ...(own.parents_info && { parents_info: withoutNewPasses(own.parents_info, family()) }),
  });
  if (shown() !== before[0]) announceChange(KIV, "family");
  return true;
}
