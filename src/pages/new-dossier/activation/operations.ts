/*
 * These thunks carry a patient through opening a dossier: fetching the field to ask for, saving
 * the accepted terms and proving identity. `checkTwoFactor` sends the identity data and either
 * finishes the activation or, if a code was sent, stores that data and sets `otpView` to "verify".
 * `verifyOtpCode` then needs the stored `authData`, so it has to come after such an attempt. Both
 * end in `finishActivation`, which clears the activation state and reloads the dossier users. The
 * patient concerned is the store's `currentUserId`, who may differ from the logged-in user.
 */
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { awaitAccess, missingDatumText } from "../../../health-record/outcomes.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { getUserById } from "../../../records/user-requests.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { asRefusal, tellPatient } from "../refusal.ts";
import { type ActivationData, type Operation, refreshUsers, setActivation } from "../store.ts";

/** What a patient proves their identity with, and what the clinic knows of it already. */
export interface PatientDatum {
  key: string;
  value: string;
}

const alert = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

export const refreshDossierUsers =
  (KIV: Kiv): Operation<void> =>
  (dispatch) =>
    void dispatch(refreshUsers(healthRecordUser(KIV)._getDossierUsers()));

/** On the page the next step says that this one was taken. */
function tellIfLeft(outcome: Outcome): void {
  if (!outcome.isHere()) outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
}

const fetchDossierActivationConfig = (
  KIV: Kiv,
): Promise<ResponseEnvelope<{ fieldToUseForDossierActivation?: string }>> =>
  KIV.ajaxRest({
    searchPath: "init_kiv",
    querystring: { module: "dossier" },
    ajax: { options: { method: "GET" } },
    preventThrowException: true,
  });

/** Rejects when it cannot be had now. */
export const fetchPatientDatum =
  (KIV: Kiv): Operation<Promise<PatientDatum>> =>
  async (_, getState) => {
    // Read before the first await, so a later change of patient in the store does not mix two
    // people in one result.
    const { currentUserId } = getState();
    const answer = await fetchDossierActivationConfig(KIV);
    // The optional chaining lets a missing answer reject as well, so callers must expect the
    // rejection value to be undefined.
    if (answer?.result !== "OK") throw answer;
    const named = answer.return?.fieldToUseForDossierActivation ?? "";
    // The activation setting says "birthdate" where the user record is read by "birthday", so
    // "birthdate" becomes "birthday" and "idnumber" stays as it is.
    const key = named === "birthdate" ? "birthday" : named;
    // Both ids are turned into strings because their types may differ: 12 and "12" count as the
    // same user. The user's own data is already at hand, while another person's record has to be
    // requested.
    const isOwn = String(currentUserId) === String(KIV.getLoggedUserId());
    const person = isOwn ? KIV.getLoggedUserData() : await getUserById(KIV, currentUserId ?? "");
    const value = (person as Record<string, unknown> | undefined)?.[key];
    return { key, value: empty(value) ? "" : String(value) };
  };

/** Resolves with whether the terms are accepted now. */
export const submitPrivacy =
  (KIV: Kiv): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    KIV.execute("KIV:clearAlert");
    const { currentUserId } = getState();
    // Created before the request and passed into it, so the same object can tell afterwards
    // whether the patient is still here.
    const outcome = awaitAccess(KIV, currentUserId);
    try {
      await healthRecordUser(KIV)._confirmDossierPrivacy(currentUserId ?? "", outcome);
      dispatch(refreshDossierUsers(KIV));
      tellIfLeft(outcome);
      return true;
    } catch (refusal) {
      // Of an exception the patient has been told.
      if (refusal) tellPatient(KIV, refusal, outcome);
      // A refusal resolves with false instead of rejecting, so a caller can simply use the result
      // as the new state of its checkbox.
      return false;
    }
  };

const finishActivation =
  (KIV: Kiv): Operation<void> =>
  (dispatch) => {
    // Once `authData` is null, `verifyOtpCode` returns without a request and `checkTwoFactor`
    // without `given` ends in the alert.
    dispatch(setActivation({ otpView: null, authData: null, wrongOtpError: false }));
    dispatch(refreshDossierUsers(KIV));
  };

/** Proves who the patient is. Without data it repeats the last attempt, for another code of the clinic's system. */
export const checkTwoFactor =
  (KIV: Kiv, given?: ActivationData): Operation =>
  async (dispatch, getState) => {
    const { currentUserId, activation } = getState();
    const data = given ?? activation.authData;
    KIV.execute("KIV:clearAlert");
    // Missing data, an empty field and a field of spaces all stop here, before any request. A
    // repeat with no stored attempt ends here too.
    if (!data?.userIdNumber.trim() || !data.episodeLegacyId.trim()) {
      alert(KIV, t("Dossier Fields Alert"));
      return;
    }
    dispatch(setActivation({ wrongOtpError: false }));
    const outcome = awaitAccess(KIV, currentUserId);
    try {
      const user = healthRecordUser(KIV);
      await user._confirmDossierTwoFactor(currentUserId ?? "", data.userIdNumber.trim(), data.episodeLegacyId.trim());
      dispatch(finishActivation(KIV));
      tellIfLeft(outcome);
    } catch (refusal) {
      const { exception, msg = "" } = asRefusal(refusal);
      if (exception === "VELQUIN_DOSSIER_OTP_SENT_FOR_LEGACY_PHONE_VALIDATION") {
        // A repeat has no `given`, so the spread adds nothing and the update leaves `authData` and
        // `otpSentMessage` out. The first attempt supplies both, and `verifyOtpCode` depends on
        // that `authData`.
        dispatch(setActivation({ otpView: "verify", ...(given && { authData: given, otpSentMessage: msg }) }));
      } else if (exception === "VELQUIN_USER_TEMPORARY_BLOCKED") {
        dispatch(setActivation({ otpView: "blocked" }));
      } else {
        tellPatient(KIV, refusal, outcome, missingDatumText(KIV, currentUserId, refusal));
      }
    }
  };

/**
 * The caller reads `result` and `exception` from the answer itself, which is why the usual check
 * of the response is bypassed.
 */
const verifyLegacyFallbackOtp = (
  KIV: Kiv,
  userId: unknown,
  { userIdNumber, episodeLegacyId }: ActivationData,
  otp: string,
): Promise<ResponseEnvelope<UserFields & { userid: string }>> =>
  KIV.ajaxRest({
    searchPath: `users/${pathSegment(userId)}/_dossier_legacy_fallback_otp_verification`,
    ajax: {
      options: { method: "POST" },
      data: { user_identification_field: userIdNumber, episode_legacyid: episodeLegacyId, otp },
    },
    bypassCheckResponse: true,
    handlesNoAnswer: true,
  });

/** The code that went to the number in the clinic's own system. Resolves with whether it was refused. */
export const verifyOtpCode =
  (KIV: Kiv, code: string): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { currentUserId, activation } = getState();
    // False means only that no wrong code was reported. It is also the result without stored data,
    // for a blocked user and after a general failure.
    if (!activation.authData) return false;
    KIV.execute("KIV:clearAlert");
    dispatch(setActivation({ wrongOtpError: false }));
    const outcome = awaitAccess(KIV, currentUserId);
    const answer = await verifyLegacyFallbackOtp(KIV, currentUserId, activation.authData, code);
    // An "OK" without `return` is not enough, because the user's fields in it are needed in the
    // next step. It falls through to the branches below.
    if (answer.result === "OK" && answer.return) {
      const user = healthRecordUser(KIV);
      // This must precede `finishActivation`, which reloads the store from the health record user
      // and would otherwise miss the new fields.
      user._setDossierTwoFactor(answer.return);
      // Nobody is asked for another code right after this one.
      user._renewDossierOTPExpiration();
      dispatch(finishActivation(KIV));
      tellIfLeft(outcome);
    } else if (answer.exception === "VELQUIN_USER_TEMPORARY_BLOCKED") {
      dispatch(setActivation({ otpView: "blocked" }));
    } else if (answer.exception === "VELQUIN_DOSSIER_OTP_NOT_VERIFIED") {
      dispatch(setActivation({ wrongOtpError: true }));
      return true;
    } else if (!followAppWideRefusal(KIV, answer)) {
      // The general message appears only if `followAppWideRefusal` reports that it has not dealt
      // with the answer.
      outcome.tell({ type: "danger", msg: t("Something Went Wrong") });
    }
    return false;
  };
