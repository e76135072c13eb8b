import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserData } from "../../../records/user.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

type Flag = import("../../../core/envelope.ts").Flag;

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

type SwitchedOn =
  "kivPrivacyPromotionOnUpdate" | "kivPrivacySurveyOnUpdate" | "enableOblivion" | "personalHealthRecord";

export const isOn = (KIV: Kiv, name: SwitchedOn): boolean => wholeNumber(KIV.config.getInstanceConfig(name)) === 1;

/** Stores one answer of the signed-in patient. False when it was refused, which the patient has been told. */
export async function saveAnswer(KIV: Kiv, data: UserData): Promise<boolean> {
  const answer = await KIV.getLoggedUser()
    .updateUserData(data)
    .catch(() => undefined);
  if (answer?.result === "OK") return true;
  KIV.execute("KIV:alert", { type: "danger", msg: answer?.msg || t("Something Went Wrong") });
  return false;
}
