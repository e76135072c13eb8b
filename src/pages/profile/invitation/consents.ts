/*
 * Builds the consent fields of the invitation form, starting with the privacy consent, from the
 * signed-in user's record and the clinic's settings.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { privacyField, promotionField, surveyConsentField } from "../form/consent-fields.ts";
import type { FormField } from "../form/index.tsx";

/** The privacy consent, and the voluntary ones that the person has not given before. */
export function invitationConsents(KIV: Kiv): FormField[] {
  const user = KIV.getLoggedUserData() ?? {};
  // A stored value of 0 leaves the consent open and 1 closes it, but an open one is still asked
  // for only if its setting is on.
  const isOpen = (setting: "kivPrivacyPromotion" | "kivPrivacySurvey", given: unknown) =>
    wholeNumber(given) !== 1 && KIV.config.isSettingOn(setting);
  return [
    privacyField({ KIV, user, settings: { variant: "invitation" } }),
    ...(isOpen("kivPrivacyPromotion", user.privacy_promotions) ? [promotionField()] : []),
    ...(isOpen("kivPrivacySurvey", user.privacy_review) ? [surveyConsentField()] : []),
  ];
}
