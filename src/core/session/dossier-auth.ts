import { usesNewerPage } from "../config/newer-pages.ts";
import type { Kiv } from "../kiv.ts";
import { parseStoredRecord } from "../storage/web-storage.ts";

/** Describes how the newer health record is protected. Times are in Unix seconds. */
export interface DossierAuth {
  /** The record is protected by the password or the biometrics of the phone app. */
  subsession: boolean;
  /** The record is protected by a one-time code. */
  otp: boolean;
  biometrics_active: number;
  /** The time at which the last code was confirmed. */
  otp_expiration: number | null;
  /** The time at which the password was last confirmed. */
  subsession_expiration: number | null;
  force_otp_attempts: number;
}

const requiresDossierCode = (KIV: Kiv) => KIV.config.isSettingOn("dossierOTPVerification");

export function getDefaultDossierAuth(KIV: Kiv): DossierAuth {
  const otp = requiresDossierCode(KIV);
  return {
    subsession: !otp,
    otp,
    biometrics_active: 0,
    otp_expiration: null,
    subsession_expiration: null,
    force_otp_attempts: 0,
  };
}

/** Returns the stored record or the defaults. The kind of protection always comes from the clinic's setting. */
export function loadDossierAuth(KIV: Kiv): DossierAuth {
  const storedRecord = parseStoredRecord(KIV.permanentLocalStorage.get("dossierAuth") ?? null);
  const { subsession, otp, ...defaults } = getDefaultDossierAuth(KIV);
  return { ...defaults, ...storedRecord, subsession, otp };
}

export const setDossierAuth = (KIV: Kiv, record: DossierAuth): void => {
  KIV.permanentLocalStorage.set("dossierAuth", JSON.stringify(record));
};

/**
 * Makes the health record ask for the one-time code again. A confirmed password stays valid. After an automatic sign-in
 * of the phone app the biometrics stay on.
 */
export function resetDossierAuth(KIV: Kiv, keepsBiometrics = false): DossierAuth | undefined {
  if (!usesNewerPage(KIV, "dossier")) {
    KIV.permanentLocalStorage.unset("dossierOTPVerification");
    return undefined;
  }
  const previousRecord = loadDossierAuth(KIV);
  const closedRecord = {
    ...previousRecord,
    otp_expiration: null,
    biometrics_active: keepsBiometrics ? previousRecord.biometrics_active : 0,
  };
  setDossierAuth(KIV, closedRecord);
  return closedRecord;
}

/** Whether the user of the phone opens the health record with face or fingerprint. */
export const isDossierBiometricsActive = (KIV: Kiv): boolean =>
  parseStoredRecord(KIV.permanentLocalStorage.get("dossierAuth") ?? null)?.biometrics_active === 1;

/** Switches biometrics off, or opens the page for the code that switches them on. */
export function requireDossierAuth(KIV: Kiv): void {
  if (isDossierBiometricsActive(KIV)) resetDossierAuth(KIV);
  else KIV.changePage("dossier", `dossier/user/${KIV.getLoggedUserId()}/auth/otp`);
}
