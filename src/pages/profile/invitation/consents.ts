import type { Kiv } from "../../../core/kiv.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { privacyField, promotionField, surveyConsentField } from "../form/consent-fields.ts";
import type { FormField } from "../form/index.tsx";

/** The privacy consent, and the voluntary ones that the person has not given before. */
export function invitationConsents(KIV: Kiv): FormField[] {
  const user = KIV.getLoggedUserData() ?? {};
  const isOpen = (setting: "kivPrivacyPromotion" | "kivPrivacySurvey", given: unknown) =>
    empty(given) && KIV.config.isSettingOn(setting);
  return [
    privacyField({ KIV, user, settings: { variant: "invitation" } }),
    ...(isOpen("kivPrivacyPromotion", user.privacy_promotions) ? [promotionField()] : []),
    ...(isOpen("kivPrivacySurvey", user.privacy_review) ? [surveyConsentField()] : []),
  ];
}
