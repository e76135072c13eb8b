/*
 * Operations behind the access steps, each taking `KIV` and returning a function for the store to
 * run. Access data lives in two places: the stored data, read with `getDossierAuth`, and a copy in
 * the store that the page follows. Lasting changes go to the stored data first and are then copied
 * by `followDossierAuth`, while temporary ones touch the copy alone.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { resetDossierAuth, setDossierAuth } from "../../../core/session/dossier-auth.ts";
import { getDossierAuth } from "../../../health-record/access.ts";
import {
  BIOMETRICS_ACTIVE,
  BIOMETRICS_DECLINED,
  BIOMETRICS_INACTIVE,
  BIOMETRICS_NOT_PASSED,
} from "../../../health-record/constants.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { tellPatient } from "../refusal.ts";
import { type Operation, setDossierAuthCopy } from "../store.ts";

/** The page goes on by what is stored. */
export const followDossierAuth =
  (KIV: Kiv): Operation<void> =>
  (dispatch) =>
    void dispatch(setDossierAuthCopy(getDossierAuth(KIV)));

/** Resolves with where the code went, or with nothing when none was sent. */
export const sendOTP =
  (KIV: Kiv, reset: boolean): Operation<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    // Happens before sending, so the old access data is gone even if no new code can be sent.
    if (reset) {
      const closed = resetDossierAuth(KIV);
      if (closed) dispatch(setDossierAuthCopy(closed));
    }
    try {
      const answer = await healthRecordUser(KIV)._sendOTPVerification(getState().currentUserId ?? "");
      // Keeps "sent, receiver unknown" (an empty string) apart from "not sent" (undefined).
      return String((answer.return as { receiver?: string } | undefined)?.receiver ?? "");
    } catch (refusal) {
      tellPatient(KIV, refusal);
      return undefined;
    }
  };

/** Whether face or finger may stand in for the code from now on. */
export const setUserBiometrics =
  (KIV: Kiv, isWanted: boolean, doNotAskAgain: boolean): Operation<void> =>
  (dispatch) => {
    const declined = doNotAskAgain ? BIOMETRICS_DECLINED : BIOMETRICS_INACTIVE;
    // Spreading the current data keeps its other fields, such as `otp_expiration`. Wanted gives
    // active, whatever `doNotAskAgain` says; unwanted gives declined with it and inactive without
    // it.
    setDossierAuth(KIV, { ...getDossierAuth(KIV), biometrics_active: isWanted ? BIOMETRICS_ACTIVE : declined });
    dispatch(followDossierAuth(KIV));
  };

export const setOTPBiometricsPassed =
  (KIV: Kiv): Operation<void> =>
  (dispatch) => {
    healthRecordUser(KIV)._renewDossierOTPExpiration();
    dispatch(followDossierAuth(KIV));
  };

/** Only for as long as the page is open. */
export const setTempOTPBiometricsNotPassed =
  (KIV: Kiv): Operation<void> =>
  (dispatch) =>
    void dispatch(setDossierAuthCopy({ ...getDossierAuth(KIV), biometrics_active: BIOMETRICS_NOT_PASSED }));

/**
 * Only the copy loses its `otp_expiration`; the stored one remains and comes back with the next
 * `followDossierAuth`.
 */
export const redirectToOtpBiometrics =
  (KIV: Kiv): Operation<void> =>
  (dispatch) =>
    void dispatch(
      setDossierAuthCopy({ ...getDossierAuth(KIV), otp_expiration: null, biometrics_active: BIOMETRICS_ACTIVE }),
    );

export const submitSubSessionPassword =
  (KIV: Kiv, password: string): Operation =>
  async (dispatch) => {
    if (!password) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("Dossier Fields Alert") });
      return;
    }
    // The copy is refreshed only after the confirmation succeeds. A refusal leaves it unchanged,
    // so the user can try again.
    try {
      await healthRecordUser(KIV)._confirmSubSessionPassword({ password });
      KIV.execute("KIV:clearAlert");
      dispatch(followDossierAuth(KIV));
    } catch (refusal) {
      tellPatient(KIV, refusal);
    }
  };

export const submitSubSessionBiometrics =
  (KIV: Kiv): Operation =>
  async (dispatch) => {
    await healthRecordUser(KIV)._confirmSubSessionBiometrics();
    dispatch(followDossierAuth(KIV));
  };
