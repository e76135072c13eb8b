import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { setDossierAuth } from "../core/session/dossier-auth.ts";
import { t } from "../phrases/translator.ts";
import { healthRecordUser } from "../records/health-record-user.ts";
import { followAppWideRefusal } from "../shell/refusals.ts";
import { neverSettles } from "../utilities/pending.ts";
import { getDossierAuth } from "./access.ts";
import { BIOMETRICS_ACTIVE } from "./constants.ts";

/** The code itself was wrong; without an answer, or when the platform fails, nobody knows. */
export function isRefusedCode(refusal: unknown): boolean {
  const { result, exception } = (refusal ?? {}) as Partial<ResponseEnvelope>;
  return result === "ERROR" && exception !== NO_ANSWER;
}

const FORCED_ATTEMPTS = 2;

/** Rejects with false when the device offers none. */
export async function isBiometricAvailable(KIV: Kiv): Promise<string> {
  return (await KIV.bridge.biometrics.availableKind().catch(() => undefined)) ?? Promise.reject(false);
}

/** Rejects with false when the person was not recognised, or does not want to be. */
export async function showBiometricPrompt(KIV: Kiv): Promise<true> {
  const isKnown = await KIV.bridge.biometrics.verify({ description: t("Kiv Enter Login Password") }).catch(() => false);
  return isKnown || Promise.reject(false);
}

/**
 * Confirms a one-time code of the newer front end. A `forced` one switches biometrics on and ends on the profile page,
 * where the person came from; so does the last of its attempts. The promise then stays pending. Rejects with whether the
 * code was refused.
 */
export async function confirmDossierOtp(KIV: Kiv, code: string, userid: Id, forced = false): Promise<true> {
  const update = (changes: Partial<ReturnType<typeof getDossierAuth>>) =>
    setDossierAuth(KIV, { ...getDossierAuth(KIV), ...changes });
  const route = KIV.getCurrentRoute();
  const toProfile = (type: "success" | "warning", msg: string) => {
    // Whoever has gone elsewhere meanwhile stays there.
    if (KIV.getCurrentRoute() === route)
      KIV.changePage("profile", "profile/advanced_options", { alert: { type, msg } });
    return neverSettles<true>();
  };

  if (!code) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Dossier Fields Alert") });
    return Promise.reject(false);
  }
  if (forced) update({ force_otp_attempts: getDossierAuth(KIV).force_otp_attempts + 1 });
  try {
    await healthRecordUser(KIV)._confirmOTPVerification(userid, code);
  } catch (refusal) {
    if (followAppWideRefusal(KIV, (refusal ?? {}) as Partial<ResponseEnvelope>)) return Promise.reject(false);
    if (getDossierAuth(KIV).force_otp_attempts >= FORCED_ATTEMPTS) {
      update({ force_otp_attempts: 0 });
      return toProfile("warning", t("OTP Max Retry Attempts"));
    }
    const { msg } = (refusal ?? {}) as Partial<ResponseEnvelope>;
    KIV.execute("KIV:alert", { type: "danger", msg: t(msg || "There were errors") });
    return Promise.reject(isRefusedCode(refusal));
  }
  update({ force_otp_attempts: 0, ...(forced && { biometrics_active: BIOMETRICS_ACTIVE }) });
  return forced ? toProfile("success", t("OTP Dossier Done")) : true;
}
