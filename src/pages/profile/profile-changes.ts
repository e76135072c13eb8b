import type { Kiv } from "../../core/kiv.ts";
import type { ChangeCheckResult, ChangeKind } from "../../core/page/change-tracker.ts";
import type { SharedDataKind } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { isInvitationAccepted } from "../../core/session/pending-verification.ts";
import { convertToResponseFields, type UserFields } from "../../records/user-fields.ts";
import { fetchSignedInUser, fetchUserInBackground, isUserDataSaved } from "../../records/user-requests.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pickKeys } from "../../utilities/record-keys.ts";

/** Kinds of changes to a person's data, password or consents, for the change tracker. */

export interface ChangedData {
  userid: Id;
  /** The fields as they are sent, but never a password. */
  fields: Record<string, unknown>;
}

/** Exceptions that mean: the data are saved, and a verification code was sent to the new contact. */
export const CODE_SENT_EXCEPTIONS = [
  "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
  "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED",
];
/** Exception that means: the data are saved, and the health record was locked again. */
const HEALTH_RECORD_RELOCKED_EXCEPTION = "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED";

/** Sets the result to "OK" for exceptions which mean that the data are saved, but another step is required. */
export const treatSavedAsOk = (response: ResponseEnvelope | undefined): ResponseEnvelope | undefined =>
  response && [...CODE_SENT_EXCEPTIONS, HEALTH_RECORD_RELOCKED_EXCEPTION].includes(response.exception ?? "")
    ? { ...response, result: "OK" }
    : response;

export const isSignedInUser = (KIV: Kiv, userid: Id | undefined) => String(userid) === String(KIV.getLoggedUserId());

const CONTACT_FIELDS = ["phone", "email"] as const;
export const getChangedContactFields = (fields: object) => CONTACT_FIELDS.filter((name) => name in fields);

/** Whether the clinic may have to verify a contact that the signed-in user has changed. */
export const mayNeedVerification = (KIV: Kiv, { userid, fields }: ChangedData): boolean =>
  isSignedInUser(KIV, userid) && KIV.isValidationEnabled() && getChangedContactFields(fields).length > 0;

/** Whether the user's record shows that a changed contact is not verified yet. */
export const isVerificationPending = (KIV: Kiv, data: ChangedData, currentUser: UserFields | undefined): boolean =>
  currentUser !== undefined && mayNeedVerification(KIV, data) && empty(currentUser.validated);

const getSuccessText = () => t("Your request was processed successfully.");
const getPasswordSavedText = () => t("Password Update Completed");

const createDataChange = (
  name: string,
  /**
   * Returns the error text if the platform refuses a value that must be unique, because it belongs to another person.
   */
  getDuplicateText: () => string,
  invalidates?: SharedDataKind,
): ChangeKind<ChangedData, UserFields> => ({
  name,
  ...(invalidates && { invalidates }),
  async check(KIV, { userid, fields }) {
    const currentUser = await fetchUserInBackground(KIV, userid);
    if (!currentUser) return undefined;
    const isMade = isUserDataSaved(currentUser, fields);
    // Updates the app's copy of the data, because the response that would have updated it was lost.
    if (isMade && isSignedInUser(KIV, userid))
      KIV.updateLoggedUserData({ ...convertToResponseFields(fields), validated: currentUser.validated });
    else if (isMade && String(userid) in (KIV.getLoggedUserData()?.parents ?? {})) {
      KIV.updateLoggedUserDataParents(userid, currentUser);
    }
    return { isMade, currentRecord: currentUser };
  },
  getAlert(KIV, data, { state, response, currentRecord }, isStillOnPage) {
    // The record does not contain the changed fields, so the result stays unknown. The text depends on whether the user
    // still sees the form and can save again.
    if (state === "unknown" && currentRecord)
      return { msg: t(isStillOnPage ? "Kiv Profile Change Unknown" : "Kiv Profile Change Unseen") };
    if (state === "made" && isVerificationPending(KIV, data, currentRecord))
      return { type: "info", msg: t("Vcode Pending Validation") };
    if (state === "made")
      return { type: response?.exception ? "info" : "success", msg: response?.msg || t("Kiv Changes Saved") };
    return response?.exception === "VELQUIN_USER_DUPLICATE" ? { msg: getDuplicateText() } : {};
  },
});

export const ownDataChange = createDataChange("ownDataChange", () => t("User Update Unique Matching"));
export const familyMemberDataChange = createDataChange(
  "familyMemberDataChange",
  () => t("Family Member Update Unique Matching"),
  "family",
);

const patientDataChangeWithDefaultAlert = createDataChange(
  "patientDataChange",
  () => t("User Update Unique Matching"),
  "patients",
);
export const patientDataChange: typeof patientDataChangeWithDefaultAlert = {
  ...patientDataChangeWithDefaultAlert,
  getAlert(KIV, data, result, isStillOnPage) {
    const { state, response } = result;
    if (state === "made" && !response?.exception) {
      return { type: "success", msg: t("Kiv Operator Update Patient Success Banner") };
    }
    return response?.msg
      ? { msg: response.msg }
      : (patientDataChangeWithDefaultAlert.getAlert?.(KIV, data, result, isStillOnPage) ?? {});
  },
};

/**
 * Tells the change tracker how to handle a new password. If the response is lost, the result cannot be checked, because
 * no record contains the password. The alert then says so, because the user must know which password is valid.
 */
export const newPasswordChange: ChangeKind<object> = {
  name: "newPasswordChange",
  check: async () => ({}),
  getAlert(_KIV, _data, { state }) {
    if (state === "unknown") return { msg: t("Kiv Expired Password Update Unknown") };
    return state === "made" ? { msg: getPasswordSavedText() } : {};
  },
};

/** Fields that decide which steps the signed-in user still has to complete. */
const ACCOUNT_STATUS_FIELDS = ["privacy", "privacy_history", "pwd_expired", "validated"] as const;

async function refreshUserAndCheckChange(
  KIV: Kiv,
  isMade: (currentUser: UserFields) => boolean,
): Promise<ChangeCheckResult<UserFields> | undefined> {
  const currentUser = await fetchSignedInUser(KIV);
  if (!currentUser) return undefined;
  KIV.updateLoggedUserData(pickKeys(currentUser, ACCOUNT_STATUS_FIELDS));
  return { isMade: isMade(currentUser), currentRecord: currentUser };
}

/** Tells the change tracker how to check whether an expired password was replaced. */
export const expiredPasswordChange: ChangeKind<object, UserFields> = {
  name: "expiredPasswordChange",
  check: (KIV) => refreshUserAndCheckChange(KIV, ({ pwd_expired }) => empty(pwd_expired)),
  getAlert: (_KIV, _data, { state }) => (state === "made" ? { msg: getPasswordSavedText() } : {}),
};

export const invitationChange: ChangeKind<object, UserFields> = {
  name: "invitationChange",
  async check(KIV) {
    const checkResult = await refreshUserAndCheckChange(KIV, (currentUser) => isInvitationAccepted(KIV, currentUser));
    // If the clinic does not verify contacts, the record may not show whether a password was set, so the result stays
    // unknown.
    return checkResult?.isMade || KIV.isValidationEnabled() ? checkResult : checkResult && {};
  },
  getAlert: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Kiv Invite User Validation Success") } : {}),
};

/**
 * Tells the change tracker how to check whether the clinic's new privacy policy was accepted. `before` is the date of
 * the previous acceptance.
 */
export const privacyPolicyChange: ChangeKind<{ before: string }, UserFields> = {
  name: "privacyPolicyChange",
  check: (KIV, { before }) =>
    refreshUserAndCheckChange(KIV, () => String(KIV.getPrivacyHistoryPrivacyModified()) !== before),
  getAlert: (_KIV, _data, { state }) => (state === "made" ? { msg: getSuccessText() } : {}),
};
