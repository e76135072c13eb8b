import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { getClinicSignInRoute } from "../../../core/session/insurer-portal.ts";
import { savePendingFamilyMember } from "../../../core/storage/pending-family-member.ts";
import { showChoiceDialog } from "../../../shell/choice-dialog.ts";
import { t } from "../../../translations/translator.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { toUserRecord } from "../form/form-values.ts";
import type { FormHandle, FormValues } from "../form/types.ts";
import { showRegistrationError } from "../registration-error.ts";
import { getDefaultReturnPageOptions } from "../return-page.ts";
import { removeBlankValues } from "../validation/index.ts";
import {
  checkDuplicates,
  type DuplicateCheckResult,
  getDuplicateErrorText,
  parseDuplicateCheckResult,
} from "./duplicate-check.ts";

export {
  checkDuplicates,
  getDuplicateErrorText,
  getSimilarPatients,
  parseDuplicateCheckResult,
  type SimilarPatient,
} from "./duplicate-check.ts";

const { STRONG_MATCHING, CONTACT_MATCHING, UNIQUE_MATCHING } = constants;

export const REGISTRATION_DRAFT_NAME = "registration";

/**
 * The platform sends this marker instead of a message if the owner of the contact cannot add family members. The dialog
 * then does not offer to add the visitor to that family.
 */
const PASSWORD_RECOVERY_MARKER = "FORGOT_PASSWORD";

/**
 * Assigns the registration draft to the last page that the visitor has opened outside the profile, because a sign-in
 * only keeps the drafts of that page.
 */
function keepRegistrationDraftForSignIn({ localStorage }: Kiv): void {
  const { [REGISTRATION_DRAFT_NAME]: registrationDraft, ...otherDrafts } = localStorage.get("drafts") ?? {};
  const page = localStorage.get("visitedPage") ?? "";
  if (registrationDraft)
    localStorage.set("drafts", { ...otherDrafts, [REGISTRATION_DRAFT_NAME]: { ...registrationDraft, page } });
}

function openPasswordRecovery(KIV: Kiv, username?: string): void {
  // Keeps the registration draft for the sign-in, because the clinic's record may lack some of the typed data.
  keepRegistrationDraftForSignIn(KIV);
  const route = username ? `login/forgot/username/${encodeQuery(username)}` : "login/forgot";
  KIV.changePage("login", route, getDefaultReturnPageOptions(KIV, "profile"));
}

/** Saves the new family member. After the sign-in, they are added to the family of the contact's owner. */
function rememberRelativeAndLogin(KIV: Kiv, { password: _, ...data }: FormValues, holderName?: string): void {
  savePendingFamilyMember(KIV, toUserRecord(data), holderName);
  KIV.changePage("login", getClinicSignInRoute(KIV), getDefaultReturnPageOptions(KIV));
}

async function askForPasswordRecovery(KIV: Kiv, message: string): Promise<void> {
  const clickedAction = await showChoiceDialog(KIV, message, [
    { action: "ko", label: t("Cancel") },
    { action: "ok", label: t("Kiv Recover Password") },
  ]);
  if (clickedAction === "ok") openPasswordRecovery(KIV);
}

/**
 * Explains that the contact belongs to another account. Otherwise visitors might recover that account, change somebody
 * else's password and book under that name.
 */
async function showUsedContactDialog(
  KIV: Kiv,
  [contact = "", message = ""]: string[],
  data: FormValues,
  form: FormHandle,
): Promise<void> {
  const canAddToFamily = KIV.config.allowFamilies() && message && message !== PASSWORD_RECOVERY_MARKER;
  const explanation = canAddToFamily ? `${message}<br>${t("Kiv Contact Perhaps Own")}` : t("Address already exist");
  const text = `<strong>${escapeHtml(contact)}</strong><br>${explanation}`;
  const clickedAction = await showChoiceDialog(KIV, text, [
    { action: "change", label: t("Kiv Change Contact"), look: "secondary" },
    { action: "recover", label: t("Forgot My User Password"), look: canAddToFamily ? "secondary" : "primary" },
    ...(canAddToFamily ? [{ action: "add" as const, label: t("Kiv Sign In To Go On") }] : []),
  ]);
  if (clickedAction === "change")
    form.showErrors({ [contact.includes("@") ? "email" : "phone"]: t("Kiv Contact Of Another Account") });
  if (clickedAction === "recover") openPasswordRecovery(KIV, contact);
  if (clickedAction === "add") rememberRelativeAndLogin(KIV, data, contact);
}

/**
 * Explains that the document number belongs to another account. It may be the visitor's own, under a previous name.
 * Registering with another document would create a duplicate.
 */
async function showUsedDocumentDialog(KIV: Kiv, number: string): Promise<void> {
  const clickedAction = await showChoiceDialog(KIV, t("Kiv Document Perhaps Own", [escapeHtml(number)]), [
    { action: "check", label: t("Kiv Check Document") },
    { action: "signIn", label: t("Kiv Sign In To Go On") },
  ]);
  if (clickedAction !== "signIn") return;
  keepRegistrationDraftForSignIn(KIV);
  KIV.localStorage.set("forgotPasswordOptions", { phone: number });
  KIV.changePage("login", getClinicSignInRoute(KIV), getDefaultReturnPageOptions(KIV));
}

const showError = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

/**
 * Shows the dialog or alert for a match. If the visitor's record has no account yet, returns the data for the
 * registration instead.
 */
async function handleDuplicateCheckResult(
  KIV: Kiv,
  match: DuplicateCheckResult,
  data: FormValues,
  form: FormHandle,
  msg?: string,
): Promise<FormValues | undefined> {
  const { code, details } = match;
  const [id = "", message] = details;
  switch (code) {
    case STRONG_MATCHING:
      // The clinic has a record of the visitor but no account, so the new account uses that record.
      if (!message) return { ...(removeBlankValues(data) as FormValues), userid: id };
      await askForPasswordRecovery(KIV, message);
      return undefined;
    case CONTACT_MATCHING:
      await showUsedContactDialog(KIV, details, data, form);
      return undefined;
    case UNIQUE_MATCHING:
      if (data.idnumber && KIV.config.isSettingOn("idnumberKivRegistration")) {
        await showUsedDocumentDialog(KIV, String(data.idnumber));
        return undefined;
      }
      showError(KIV, t("User Signup Unique Matching"));
      return undefined;
    default:
      showError(KIV, getDuplicateErrorText(match, msg));
      return undefined;
  }
}

/**
 * Checks before a registration whether the clinic knows the visitor already. Resolves with the data to register, or
 * with undefined if the visitor has to do something else first. Calls `onRefused` with the reason.
 */
export async function checkDuplicatesBeforeRegistration(
  KIV: Kiv,
  data: FormValues,
  form: FormHandle,
  onRefused: (reason: string) => void,
  requestContext: RequestContext,
): Promise<FormValues | undefined> {
  const response = await checkDuplicates(KIV, data);
  if (!response) return undefined;
  // Only shows an alert if the visitor has left the page, because a dialog would cover another page.
  if (!requestContext.isStillOnPage()) {
    requestContext.notify({ type: "warning", msg: t("Kiv Registration Left") });
    return undefined;
  }
  if (response.result !== "OK") {
    const errors = typeof response.return === "object" ? response.return : {};
    const names = Object.keys(errors);
    if (response.exception === "VELQUIN_VALIDATION_ERROR") onRefused(`Invalid fields: ${names.join(",")}`);
    if (names.length) form.showErrors(errors, response.msg);
    else showRegistrationError(requestContext, response, form);
    return undefined;
  }
  const match = parseDuplicateCheckResult(response.return);
  if (!match) return data;
  onRefused("User duplicate");
  return handleDuplicateCheckResult(KIV, match, data, form, response.msg);
}
