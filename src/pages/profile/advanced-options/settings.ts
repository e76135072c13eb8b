import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserData } from "../../../records/user.ts";
import { holdsData, lookUpUser } from "../../../records/user-requests.ts";
import { tellRefusal } from "../../../shell/refusals.ts";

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

let saved = 0;

/** Answers later whether something was saved, or began to be, since the call. */
export function watchSaving(): () => boolean {
  const before = saved;
  return () => saved !== before;
}

/** Stores one answer of the signed-in patient. False when it was refused, which the patient has been told. */
export async function saveAnswer(KIV: Kiv, data: UserData): Promise<boolean> {
  saved += 1;
  const isStored = await sendAnswer(KIV, data);
  saved += 1;
  return isStored;
}

async function sendAnswer(KIV: Kiv, data: UserData): Promise<boolean> {
  // What was said of an earlier attempt is no longer true.
  KIV.execute("KIV:clearAlert");
  const userid = KIV.getLoggedUserId();
  const outcome = awaitOutcome(KIV, { about: t("Kiv Profile Privacy") });
  const answer = await KIV.getLoggedUser()
    .updateUserData(data, false, outcome)
    .catch(() => undefined);
  if (answer?.result === "OK") return true;
  const stored = answer?.exception === NO_ANSWER && (await lookUpUser(KIV, userid ?? ""));
  if (stored && holdsData(stored, data) && KIV.getLoggedUserId() === userid) {
    KIV.updateLoggedUserData(data);
    return true;
  }
  tellRefusal(KIV, answer, "danger", outcome);
  return false;
}
