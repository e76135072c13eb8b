import type { Kiv } from "../core/kiv.ts";
import { invalidateData } from "../core/page/request-context.ts";
import { isUnverified } from "../core/session/pending-verification.ts";
import { checkAndRenewSession } from "../core/session/renew-session.ts";
import type { UserFields } from "../records/user-fields.ts";
import { fetchSignedInUser } from "../records/user-requests.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { pickKeys } from "../utilities/record-keys.ts";

/**
 * Fields that the user may have changed on another device. Most other fields are not refreshed, because the session
 * depends on them.
 */
const REFRESHED_FIELDS = [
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

/**
 * Returns the new family members with the saved one-time passes for their health records. Ignores passes in the
 * response, because only a code that the user has entered in the app creates a pass.
 */
const keepPreviousRecordAccess = (newFamily: Family, previousFamily: Family): Family =>
  newFamily &&
  Object.fromEntries(
    Object.entries(newFamily).map(([id, { legacy_otp_validated: _, ...familyMember }]) => {
      const recordAccess = previousFamily?.[id]?.legacy_otp_validated;
      return [id, recordAccess === undefined ? familyMember : { ...familyMember, legacy_otp_validated: recordAccess }];
    }),
  );

/**
 * Fetches the signed-in user's details and family members again. Returns false if they could not be updated. Does
 * nothing and returns true unless a verified patient with an account is signed in.
 */
export async function refreshUserDetails(KIV: Kiv): Promise<boolean> {
  if (!KIV.isLoggedIn() || KIV.isAdminLoggedIn() || KIV.isOneTimeUser() || isUnverified(KIV)) return true;
  const getFamily = () => KIV.getLoggedUserDataField("parents_info");
  const getDetailsJson = () => JSON.stringify(pickKeys(KIV.getLoggedUserData(), REFRESHED_FIELDS));
  const previousDetails = [getDetailsJson(), getFamily()];
  const newDetails = await fetchSignedInUser(KIV);
  // Renews an expired session now. The phone app stays open for days, and the user would otherwise have to wait later.
  if (!newDetails && isMobileApp()) await checkAndRenewSession(KIV);
  // Ignores the response if the user has saved newer details in the meantime.
  if (!newDetails || getDetailsJson() !== previousDetails[0] || getFamily() !== previousDetails[1]) return false;
  KIV.updateLoggedUserData({
    ...pickKeys(newDetails, REFRESHED_FIELDS),
    ...(newDetails.parents_info && { parents_info: keepPreviousRecordAccess(newDetails.parents_info, getFamily()) }),
  });
  if (getDetailsJson() !== previousDetails[0]) invalidateData(KIV, "family");
  return true;
}
