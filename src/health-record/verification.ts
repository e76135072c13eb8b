import type { Kiv } from "../core/kiv.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { setDossierAuth } from "../core/session/dossier-auth.ts";
import { getLoggedHealthRecordUser } from "../records/health-record-user.ts";
import { handleAppWideError } from "../shell/response-errors.ts";
import { t } from "../translations/translator.ts";
import { waitForever } from "../utilities/promises.ts";
import { getDossierAuth } from "./access.ts";
import { BIOMETRICS_ACTIVE } from "./constants.ts";

/** Whether the code was wrong. False after other errors, because the code may be right then. */
export function isWrongCodeError(refusal: unknown): boolean {
  const { result, exception } = (refusal ?? {}) as Partial<ResponseEnvelope>;
  return result === "ERROR" && exception !== NO_RESPONSE_EXCEPTION;
}

const MAX_BIOMETRICS_ACTIVATION_ATTEMPTS = 2;

/** Returns the kind of biometrics. Rejects with false if the device has none. */
export async function isBiometricAvailable(KIV: Kiv): Promise<string> {
  return (await KIV.bridge.biometrics.availableKind().catch(() => undefined)) ?? Promise.reject(false);
}

/** Rejects with false if the user was not recognised, or has cancelled. */
export async function showBiometricPrompt(KIV: Kiv): Promise<true> {
  const isRecognised = await KIV.bridge.biometrics
    .verify({ description: t("Kiv Enter Login Password") })
    .catch(() => false);
  return isRecognised || Promise.reject(false);
}

/**
 * Confirms a one-time code on the newer pages. Rejects with true if the code was wrong.
 *
 * With `isForced`, the user has come from the profile page to activate biometrics. After success, or after the last
 * failed attempt, the profile page opens again and the promise never settles.
 */
export async function confirmDossierOtp(KIV: Kiv, code: string, userid: Id, isForced = false): Promise<true> {
  const updateAuth = (changes: Partial<ReturnType<typeof getDossierAuth>>) =>
    setDossierAuth(KIV, { ...getDossierAuth(KIV), ...changes });
  const route = KIV.getCurrentRoute();
  const openProfile = (type: "success" | "warning", msg: string) => {
    // Does nothing if the user has opened another page meanwhile.
    if (KIV.getCurrentRoute() === route)
      KIV.changePage("profile", "profile/advanced_options", { alert: { type, msg } });
    return waitForever<true>();
  };

  if (!code) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Dossier Fields Alert") });
    return Promise.reject(false);
  }
  if (isForced) updateAuth({ force_otp_attempts: getDossierAuth(KIV).force_otp_attempts + 1 });
  try {
    await getLoggedHealthRecordUser(KIV)._confirmOTPVerification(userid, code);
  } catch (refusal) {
    if (handleAppWideError(KIV, (refusal ?? {}) as Partial<ResponseEnvelope>)) return Promise.reject(false);
    if (getDossierAuth(KIV).force_otp_attempts >= MAX_BIOMETRICS_ACTIVATION_ATTEMPTS) {
      updateAuth({ force_otp_attempts: 0 });
      return openProfile("warning", t("OTP Max Retry Attempts"));
    }
    const { msg } = (refusal ?? {}) as Partial<ResponseEnvelope>;
    KIV.execute("KIV:alert", { type: "danger", msg: t(msg || "There were errors") });
    return Promise.reject(isWrongCodeError(refusal));
  }
  updateAuth({ force_otp_attempts: 0, ...(isForced && { biometrics_active: BIOMETRICS_ACTIVE }) });
  return isForced ? openProfile("success", t("OTP Dossier Done")) : true;
}
