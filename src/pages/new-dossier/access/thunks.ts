import type { Kiv } from "../../../core/kiv.ts";
import { resetDossierAuth, setDossierAuth } from "../../../core/session/dossier-auth.ts";
import { getDossierAuth } from "../../../health-record/access.ts";
import {
  BIOMETRICS_ACTIVE,
  BIOMETRICS_DECLINED,
  BIOMETRICS_INACTIVE,
  BIOMETRICS_NOT_PASSED,
} from "../../../health-record/constants.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { t } from "../../../translations/translator.ts";
import { notifyError } from "../response-errors.ts";
import { type DossierThunk, setDossierAuthCopy } from "../store.ts";

/** Copies the access data from browser storage to the page's store, so that the next step appears. */
export const syncDossierAuth =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) =>
    void dispatch(setDossierAuthCopy(getDossierAuth(KIV)));

/**
 * Sends a one-time code. Resolves with its receiver, or with undefined if sending failed. With `shouldResetAuth`, an
 * earlier code no longer counts, and biometrics are switched off.
 */
export const sendOTP =
  (KIV: Kiv, shouldResetAuth: boolean): DossierThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    if (shouldResetAuth) {
      const clearedAuth = resetDossierAuth(KIV);
      if (clearedAuth) dispatch(setDossierAuthCopy(clearedAuth));
    }
    try {
      const response = await getLoggedHealthRecordUser(KIV)._sendOTPVerification(getState().currentUserId ?? "");
      return String((response.return as { receiver?: string } | undefined)?.receiver ?? "");
    } catch (errorResponse) {
      notifyError(KIV, errorResponse);
      return undefined;
    }
  };

/** Saves whether biometrics replace the one-time code from now on. */
export const setUserBiometrics =
  (KIV: Kiv, isEnabled: boolean, doNotAskAgain: boolean): DossierThunk<void> =>
  (dispatch) => {
    const disabledValue = doNotAskAgain ? BIOMETRICS_DECLINED : BIOMETRICS_INACTIVE;
    setDossierAuth(KIV, { ...getDossierAuth(KIV), biometrics_active: isEnabled ? BIOMETRICS_ACTIVE : disabledValue });
    dispatch(syncDossierAuth(KIV));
  };

export const setOTPBiometricsPassed =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) => {
    getLoggedHealthRecordUser(KIV)._renewDossierOTPExpiration();
    dispatch(syncDossierAuth(KIV));
  };

/** Changes only the page's store, not browser storage, so that the user can try biometrics again after a reload. */
export const setTempOTPBiometricsNotPassed =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) =>
    void dispatch(setDossierAuthCopy({ ...getDossierAuth(KIV), biometrics_active: BIOMETRICS_NOT_PASSED }));

export const redirectToOtpBiometrics =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) =>
    void dispatch(
      setDossierAuthCopy({ ...getDossierAuth(KIV), otp_expiration: null, biometrics_active: BIOMETRICS_ACTIVE }),
    );

export const submitSubSessionPassword =
  (KIV: Kiv, password: string): DossierThunk =>
  async (dispatch) => {
    if (!password) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("Dossier Fields Alert") });
      return;
    }
    try {
      await getLoggedHealthRecordUser(KIV)._confirmSubSessionPassword({ password });
      KIV.execute("KIV:clearAlert");
      dispatch(syncDossierAuth(KIV));
    } catch (errorResponse) {
      notifyError(KIV, errorResponse);
    }
  };

export const submitSubSessionBiometrics =
  (KIV: Kiv): DossierThunk =>
  async (dispatch) => {
    await getLoggedHealthRecordUser(KIV)._confirmSubSessionBiometrics();
    dispatch(syncDossierAuth(KIV));
  };
