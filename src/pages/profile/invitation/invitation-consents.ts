import type { Kiv } from "../../../core/kiv.ts";
import { toWholeNumber } from "../../../utilities/numbers.ts";
import { createPrivacyField, createPromotionField, createSurveyConsentField } from "../form/consent-fields.ts";
import type { FormField } from "../form/index.tsx";

/** Creates the privacy consent, and the optional consents that the user has not given yet. */
export function createInvitationConsents(KIV: Kiv): FormField[] {
  const user = KIV.getLoggedUserData() ?? {};
  const isConsentMissing = (setting: "kivPrivacyPromotion" | "kivPrivacySurvey", currentValue: unknown) =>
    toWholeNumber(currentValue) !== 1 && KIV.config.isSettingOn(setting);
  return [
    createPrivacyField({ KIV, user, settings: { variant: "invitation" } }),
    ...(isConsentMissing("kivPrivacyPromotion", user.privacy_promotions) ? [createPromotionField()] : []),
    ...(isConsentMissing("kivPrivacySurvey", user.privacy_review) ? [createSurveyConsentField()] : []),
  ];
}
