import { usesNewerPage } from "../config/front-ends.ts";
import type { Kiv } from "../kiv.ts";
import { readRecord } from "../memory/web-storage.ts";

/** State of the protection in front of the newer health record; moments in Unix seconds. */
export interface DossierAuth {
  /** The password or biometrics of the phone app protect the record. */
  subsession: boolean;
  /** A one-time code protects the record. */
  otp: boolean;
  biometrics_active: number;
  /** When the last code was confirmed. */
  otp_expiration: number | null;
  /** When the password was last confirmed. */
  subsession_expiration: number | null;
  force_otp_attempts: number;
}

const isProtectedByCode = (KIV: Kiv) => KIV.config.isSettingOn("dossierOTPVerification");

export function getDefaultDossierAuth(KIV: Kiv): DossierAuth {
  const otp = isProtectedByCode(KIV);
  return {
    subsession: !otp,
    otp,
    biometrics_active: 0,
    otp_expiration: null,
    subsession_expiration: null,
    force_otp_attempts: 0,
  };
}

/** The stored access record, or the standard one. What protects the record always follows the clinic's setting. */
export function readDossierAuth(KIV: Kiv): DossierAuth {
  const stored = readRecord(KIV.permanentLocalStorage.get("dossierAuth") ?? null);
  const { subsession, otp, ...standard } = getDefaultDossierAuth(KIV);
  return { ...standard, ...stored, subsession, otp };
}

export const setDossierAuth = (KIV: Kiv, record: DossierAuth): void => {
  KIV.permanentLocalStorage.set("dossierAuth", JSON.stringify(record));
};

/**
 * Closes the health record: the next visit has to pass its protection again. Whom the phone has signed in anew by itself
 * goes on with what they have chosen there.
 */
export function resetDossierAuth(KIV: Kiv, keepsChoice = false): DossierAuth | undefined {
  if (!usesNewerPage(KIV, "dossier")) {
    KIV.permanentLocalStorage.unset("dossierOTPVerification");
    return undefined;
  }
  const kept = readDossierAuth(KIV);
  const closed = { ...kept, otp_expiration: null, biometrics_active: keepsChoice ? kept.biometrics_active : 0 };
  setDossierAuth(KIV, closed);
  return closed;
}

/** Whether the phone's owner opens the health record with face or finger. */
export const isDossierBiometricsActive = (KIV: Kiv): boolean =>
  readRecord(KIV.permanentLocalStorage.get("dossierAuth") ?? null)?.biometrics_active === 1;

/** Switches biometrics off, or leads to the code that switches them on. */
export function requireDossierAuth(KIV: Kiv): void {
  if (isDossierBiometricsActive(KIV)) resetDossierAuth(KIV);
  else KIV.changePage("dossier", `dossier/user/${KIV.getLoggedUserId()}/auth/otp`);
}
