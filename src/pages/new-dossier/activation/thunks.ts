import type { Kiv } from "../../../core/kiv.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { createHealthRecordRequestContext, getMissingIdentityDataText } from "../../../health-record/alerts.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { getUserById } from "../../../records/user-requests.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { notifyError, toErrorResponse } from "../response-errors.ts";
import { type DossierThunk, type IdentityData, setActivation, setUsers } from "../store.ts";

/** The field that verifies the patient's identity, for example "birthday", and its value if the clinic knows it. */
export interface IdentityField {
  key: string;
  value: string;
}

const showErrorAlert = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

export const refreshDossierUsers =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) =>
    void dispatch(setUsers(getLoggedHealthRecordUser(KIV)._getDossierUsers()));

/** Shows a success message if the patient has left the page. On the page, the next step already shows the success. */
function notifySuccessIfPageLeft(requestContext: RequestContext): void {
  if (!requestContext.isStillOnPage())
    requestContext.notify({ type: "success", msg: t("Your request was processed successfully.") });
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

/** Returns the field that verifies the patient's identity. Rejects if the platform does not say which field it is. */
export const fetchIdentityField =
  (KIV: Kiv): DossierThunk<Promise<IdentityField>> =>
  async (_, getState) => {
    const { currentUserId } = getState();
    const response = await fetchDossierActivationConfig(KIV);
    if (response?.result !== "OK") throw response;
    const fieldName = response.return?.fieldToUseForDossierActivation ?? "";
    const key = fieldName === "birthdate" ? "birthday" : fieldName;
    const isOwnRecord = String(currentUserId) === String(KIV.getLoggedUserId());
    const person = isOwnRecord ? KIV.getLoggedUserData() : await getUserById(KIV, currentUserId ?? "");
    const value = (person as Record<string, unknown> | undefined)?.[key];
    return { key, value: empty(value) ? "" : String(value) };
  };

/** Resolves with true if the platform has saved that the terms are accepted. */
export const submitPrivacy =
  (KIV: Kiv): DossierThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    KIV.execute("KIV:clearAlert");
    const { currentUserId } = getState();
    const requestContext = createHealthRecordRequestContext(KIV, currentUserId);
    try {
      await getLoggedHealthRecordUser(KIV)._confirmDossierPrivacy(currentUserId ?? "", requestContext);
      dispatch(refreshDossierUsers(KIV));
      notifySuccessIfPageLeft(requestContext);
      return true;
    } catch (errorResponse) {
      // `errorResponse` is empty if the patient has been notified already.
      if (errorResponse) notifyError(KIV, errorResponse, requestContext);
      return false;
    }
  };

const clearActivationAndRefreshUsers =
  (KIV: Kiv): DossierThunk<void> =>
  (dispatch) => {
    dispatch(setActivation({ otpView: null, authData: null, wrongOtpError: false }));
    dispatch(refreshDossierUsers(KIV));
  };

/**
 * Verifies the patient's identity. Without `newData` it repeats the last attempt, so that the clinic's system sends
 * another code.
 */
export const checkTwoFactor =
  (KIV: Kiv, newData?: IdentityData): DossierThunk =>
  async (dispatch, getState) => {
    const { currentUserId, activation } = getState();
    const data = newData ?? activation.authData;
    KIV.execute("KIV:clearAlert");
    if (!data?.userIdNumber.trim() || !data.episodeLegacyId.trim()) {
      showErrorAlert(KIV, t("Dossier Fields Alert"));
      return;
    }
    dispatch(setActivation({ wrongOtpError: false }));
    const requestContext = createHealthRecordRequestContext(KIV, currentUserId);
    try {
      const user = getLoggedHealthRecordUser(KIV);
      await user._confirmDossierTwoFactor(currentUserId ?? "", data.userIdNumber.trim(), data.episodeLegacyId.trim());
      dispatch(clearActivationAndRefreshUsers(KIV));
      notifySuccessIfPageLeft(requestContext);
    } catch (errorResponse) {
      const { exception, msg = "" } = toErrorResponse(errorResponse);
      if (exception === "VELQUIN_DOSSIER_OTP_SENT_FOR_LEGACY_PHONE_VALIDATION") {
        dispatch(setActivation({ otpView: "verify", ...(newData && { authData: newData, otpSentMessage: msg }) }));
      } else if (exception === "VELQUIN_USER_TEMPORARY_BLOCKED") {
        dispatch(setActivation({ otpView: "blocked" }));
      } else {
        notifyError(KIV, errorResponse, requestContext, getMissingIdentityDataText(KIV, currentUserId, errorResponse));
      }
    }
  };

const verifyLegacyFallbackOtp = (
  KIV: Kiv,
  userId: unknown,
  { userIdNumber, episodeLegacyId }: IdentityData,
  otp: string,
): Promise<ResponseEnvelope<UserFields & { userid: string }>> =>
  KIV.ajaxRest({
    searchPath: `users/${encodePathSegment(userId)}/_dossier_legacy_fallback_otp_verification`,
    ajax: {
      options: { method: "POST" },
      data: { user_identification_field: userIdNumber, episode_legacyid: episodeLegacyId, otp },
    },
    bypassCheckResponse: true,
    handlesNoResponse: true,
  });

/** Checks the code that the clinic's own system has sent. Resolves with true if the code is wrong. */
export const verifyOtpCode =
  (KIV: Kiv, code: string): DossierThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { currentUserId, activation } = getState();
    if (!activation.authData) return false;
    KIV.execute("KIV:clearAlert");
    dispatch(setActivation({ wrongOtpError: false }));
    const requestContext = createHealthRecordRequestContext(KIV, currentUserId);
    const response = await verifyLegacyFallbackOtp(KIV, currentUserId, activation.authData, code);
    if (response.result === "OK" && response.return) {
      const user = getLoggedHealthRecordUser(KIV);
      user._setDossierTwoFactor(response.return);
      // The code of the clinic's own system also counts as a one-time code, so that the user is not asked for a second
      // code right away.
      user._renewDossierOTPExpiration();
      dispatch(clearActivationAndRefreshUsers(KIV));
      notifySuccessIfPageLeft(requestContext);
    } else if (response.exception === "VELQUIN_USER_TEMPORARY_BLOCKED") {
      dispatch(setActivation({ otpView: "blocked" }));
    } else if (response.exception === "VELQUIN_DOSSIER_OTP_NOT_VERIFIED") {
      dispatch(setActivation({ wrongOtpError: true }));
      return true;
    } else if (!handleAppWideError(KIV, response)) {
      requestContext.notify({ type: "danger", msg: t("Something Went Wrong") });
    }
    return false;
  };
