import type { Kiv } from "../../core/kiv.ts";
import { type ChangeResult, submitChange } from "../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { getPendingChanges } from "../../core/page/pending-change-storage.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { restoreSessionCookie } from "../../core/session/browser-session.ts";
import { resetDossierAuth } from "../../core/session/dossier-auth.ts";
import { updateSavedLoginContact } from "../../core/session/login-contact.ts";
import { getDossierOTPVerification } from "../../health-record/settings.ts";
import type { ProfileFormData, User, UserFields } from "../../records/user.ts";
import { fetchUserInBackground } from "../../records/user-requests.ts";
import { t } from "../../translations/translator.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { CHANNEL_FIELDS } from "./communication-channels.ts";
import type { FieldErrors, FormHandle, FormValues, Submission } from "./form/types.ts";
import {
  type ChangedData,
  CODE_SENT_EXCEPTIONS,
  getChangedContactFields,
  isSignedInUser,
  isVerificationPending,
  mayNeedVerification,
  type ownDataChange,
  treatSavedAsOk,
} from "./profile-changes.ts";
import { parseEmptyData } from "./validation/index.ts";

/** Returns the platform's errors by field name. */
const getFieldErrors = (response: ResponseEnvelope | undefined): FieldErrors =>
  // For a duplicate, `return` contains the other users and no field errors.
  response?.return && typeof response.return === "object" && response.exception !== "VELQUIN_USER_DUPLICATE"
    ? (response.return as FieldErrors)
    : {};

/**
 * Sends the form's data. If the platform also demands unchanged fields, sends all values of the form. Returns undefined
 * if a field is invalid or the request fails; the user has then seen an error.
 */
export async function sendUserRecord(
  KIV: Kiv,
  record: User,
  data: FormValues,
  form: FormHandle,
  isFamilyMember = false,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope | undefined> {
  // Restores the session cookie if the response is discarded, because the response for a one-time user has replaced the
  // cookie.
  const onResponseDiscarded = () => data.onetime_user && restoreSessionCookie(KIV);
  const save = (fields: FormValues) =>
    record.save(fields as ProfileFormData, isFamilyMember, { requestContext, onResponseDiscarded });
  const savingPromise = save(data);
  if (!savingPromise) {
    const errors = Object.entries(record.validationError as FieldErrors);
    form.showErrors(Object.fromEntries(errors.map(([name, key]) => [name, t(key)])));
    return undefined;
  }
  KIV.TM.blockLoading();
  let response = await savingPromise.catch(() => undefined);
  const isRefused = treatSavedAsOk(response)?.result !== "OK";
  if (isRefused && Object.keys(getFieldErrors(response)).some((name) => !(name in data)) && !record.isNew()) {
    const secondAttempt = save({ ...parseEmptyData(omitKeys(form.values, CHANNEL_FIELDS)), ...data });
    if (secondAttempt) response = await secondAttempt.catch(() => undefined);
  }
  // Only removes the loader of this page, not that of another one.
  if (!requestContext || requestContext.isStillOnPage()) KIV.TM.unblockLoading();
  return response;
}

const getUserChangeSubject = (userid: Id) => `person:${userid}`;

/**
 * Returns the changed fields. If a previous save has no known result yet, its fields are sent again, even if they have
 * their old values now.
 */
export function getFieldsToSend(KIV: Kiv, userid: Id, { values, changes }: Submission): FormValues {
  const pendingChange = getPendingChanges(KIV).find(({ subject }) => subject === getUserChangeSubject(userid))?.data as
    | ChangedData
    | undefined;
  const pendingFields = Object.entries(values).filter(([name]) => name in (pendingChange?.fields ?? {}));
  return { ...Object.fromEntries(pendingFields), ...changes };
}

/** Marks the fields that the platform has refused, and shows the reason. */
export function showSaveError(
  form: FormHandle,
  { response }: ChangeResult,
  alert: AlertOptions,
  requestContext: RequestContext,
): void {
  if (response?.exception !== "VELQUIN_USER_DUPLICATE") form.showErrors(getFieldErrors(response));
  requestContext.notify(alert);
}

interface SaveOptions {
  userid: Id;
  subjectName: string;
  data: FormValues;
  form: FormHandle;
  send(requestContext: RequestContext): Promise<ResponseEnvelope | undefined>;
  /**
   * Called after the data are saved, if the user is still on this page, has typed nothing new and need not verify a
   * contact.
   */
  openNextPage(alert: AlertOptions, requestContext: RequestContext): void;
  /** Called if the platform refuses the data. Returns true if the screen has handled the refusal. */
  onRefused?(response: ResponseEnvelope, requestContext: RequestContext): boolean;
}

/**
 * Adds an exception to the response if a contact is not verified yet. After a save without response, a second save
 * changes nothing and gets a plain "OK", although the verification is still pending.
 */
async function addVerificationExceptionToResponse(KIV: Kiv, data: ChangedData, response: ResponseEnvelope | undefined) {
  const isPlainSuccess = response?.result === "OK" && !response.exception;
  if (!isPlainSuccess || !mayNeedVerification(KIV, data)) return response;
  const currentUser = await fetchUserInBackground(KIV, data.userid).catch(() => undefined);
  return isVerificationPending(KIV, data, currentUser)
    ? { ...response, exception: CODE_SENT_EXCEPTIONS[0], msg: t("Vcode Pending Validation") }
    : response;
}

/**
 * Saves the changed data of an existing user. Then opens the page for the verification code if one was sent, or the
 * next page.
 */
export function saveUserChanges(
  KIV: Kiv,
  kind: typeof ownDataChange,
  { userid, subjectName, data, form, send, openNextPage, onRefused }: SaveOptions,
): Promise<ChangeResult<UserFields>> {
  const { password: _, ...fields } = data;
  const changedData = { userid, fields };
  const previousUser = isSignedInUser(KIV, userid) ? { ...KIV.getLoggedUserData() } : {};
  let hasNewInput = false;
  return submitChange(KIV, kind, {
    subject: getUserChangeSubject(userid),
    subjectName,
    data: changedData,
    send: async (requestContext) =>
      addVerificationExceptionToResponse(KIV, changedData, treatSavedAsOk(await send(requestContext))),
    onOutcomeKnown({ state, response }) {
      if (state !== "made") return;
      hasNewInput = form.markSaved();
      for (const name of getChangedContactFields(fields))
        updateSavedLoginContact(KIV, previousUser[name], fields[name]);
      const isRecordLocked = response?.exception && isSignedInUser(KIV, userid);
      if (isRecordLocked && getDossierOTPVerification(KIV)) resetDossierAuth(KIV);
    },
    show(result, alert, requestContext) {
      const { state, response, currentRecord } = result;
      const isCodeSent = CODE_SENT_EXCEPTIONS.includes(response?.exception ?? "") && isSignedInUser(KIV, userid);
      if (state === "made" && (isCodeSent || isVerificationPending(KIV, changedData, currentRecord))) {
        const [contact, otherContact] = getChangedContactFields(fields);
        KIV.permanentLocalStorage.set("contactToConfirm", otherContact ? undefined : contact);
        KIV.changePage("login", "vcode", { alert });
      } else if (state === "made" && hasNewInput) {
        // Only shows an alert, because the user has typed something new while the data were being saved.
        requestContext.notify(alert);
      } else if (state === "made") openNextPage(alert, requestContext);
      else if (!response || !onRefused?.(response, requestContext)) showSaveError(form, result, alert, requestContext);
    },
  });
}
