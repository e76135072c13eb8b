import type { Kiv } from "../../../core/kiv.ts";
import { notifyIfFailed, submitChange } from "../../../core/page/change-tracker.ts";
import type { Flag } from "../../../core/platform-data.ts";
import type { ProfileFormData } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { ownDataChange } from "../profile-changes.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Whether patients can change their consents to promotions and surveys after the registration. */
    kivPrivacyPromotionOnUpdate: Flag;
    kivPrivacySurveyOnUpdate: Flag;
    enableProfileNotificationSettings: Flag;
    /** Whether patients can request the removal of their data. */
    enableOblivion: Flag;
    enableBiometricRecognition: Flag;
  }
}

/** Saves one option of the signed-in user. Resolves with undefined if the result is unknown. */
export async function savePrivacyOption(KIV: Kiv, fields: ProfileFormData): Promise<boolean | undefined> {
  const { state } = await submitChange(KIV, ownDataChange, {
    subject: `answer:${Object.keys(fields)[0]}`,
    subjectName: t("Kiv Profile Privacy"),
    data: { userid: KIV.getLoggedUserId() ?? "", fields },
    show: notifyIfFailed,
    send: (requestContext) => KIV.getLoggedUser().updateUserData(fields, { requestContext }),
  });
  return state === "unknown" ? undefined : state === "made";
}
