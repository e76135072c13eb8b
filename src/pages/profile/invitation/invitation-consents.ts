/*
 * Chooses the consent fields of the invitation form by comparing the signed-in user's stored
 * answers with the clinic's settings.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import {
  createPrivacyConsentField,
  createPromotionConsentField,
  createSurveyConsentField,
} from "../form/consent-fields.ts";
import type { FormField } from "../form/index.tsx";

/** Creates the privacy consent, and the optional consents that the user has not given yet. */
export function createInvitationConsentFields(KIV: Kiv): FormField[] {
  const user = KIV.getLoggedUserData() ?? {};
  // A stored 1 drops the field even if the setting is on. A stored 0 keeps it, provided that the
  // setting is on.
  const isConsentMissing = (setting: "kivPrivacyPromotion" | "kivPrivacySurvey", currentValue: unknown) =>
    toInteger(currentValue) !== 1 && KIV.config.isSettingOn(setting);
  return [
    createPrivacyConsentField({ KIV, user, settings: { variant: "invitation" } }),
    ...(isConsentMissing("kivPrivacyPromotion", user.privacy_promotions) ? [createPromotionConsentField()] : []),
    ...(isConsentMissing("kivPrivacySurvey", user.privacy_review) ? [createSurveyConsentField()] : []),
  ];
}
