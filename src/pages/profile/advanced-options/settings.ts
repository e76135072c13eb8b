import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange, tellFailure } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserData } from "../../../records/user.ts";
import { ownData } from "../changes.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Whether a patient can change these consents later. */
    kivPrivacyPromotionOnUpdate: Flag;
    kivPrivacySurveyOnUpdate: Flag;
    enableProfileNotificationSettings: Flag;
    /** Patients can have their data removed. */
    enableOblivion: Flag;
    enableBiometricRecognition: Flag;
  }
}

/** Stores one answer of the signed-in patient. Resolves with nothing while nobody can tell whether it is stored. */
export async function saveAnswer(KIV: Kiv, fields: UserData): Promise<boolean | undefined> {
  const { state } = await makeChange(KIV, ownData, {
    matter: `answer:${Object.keys(fields)[0]}`,
    about: t("Kiv Profile Privacy"),
    data: { userid: KIV.getLoggedUserId() ?? "", fields },
    show: tellFailure,
    send: (outcome) => KIV.getLoggedUser().updateUserData(fields, { outcome }),
  });
  return state === "unknown" ? undefined : state === "made";
}
