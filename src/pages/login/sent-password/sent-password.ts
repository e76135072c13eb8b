/*
 * Prepares the template data about a sent password and handles the clicks that request another.
 * The username in the form and a corrected contact from the dialog lead to the same request
 * function. That function closes the dialog, then either shows the platform's error or opens the
 * sign-in page with the details of the response.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import type { View, ViewEvents } from "../../../framework/index.ts";
import { extractForgotPasswordOptions } from "../../../services/forgot-password.ts";
import { t } from "../../../translations/translator.ts";
import { parsePhoneDigits } from "../../../utilities/phone-number.ts";
import { validator } from "../../../utilities/validator.ts";
import { showChangeContactDialog } from "../contact-code/contact-dialogs.ts";
import { requestNewPassword } from "../requests.ts";
import type { SignInParameters } from "../sign-in/sign-in-template-data.ts";
import { openSignInWithMessage } from "../single-sign-on/open-sign-in.ts";
import { getSentPasswordMessageIds } from "./message-ids.ts";
import "./sent-password.css";
import "./sent-password.hbs";
import "./wrong-contact.hbs";

/**
 * Merges the setting into the shared interface for type checking only; nothing of this exists at
 * run time.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Offers help if the user has requested a new password twice and received none. */
    notReceivedPasswordNotification: Flag;
  }
}

/**
 * The ids become keys with the value true: status "waiting" with attempt 2 gives `{
 * "forgot-second-waiting-attempt": true }`, and status "duplicates" gives an empty object.
 */
export function getSentPasswordTemplateData(KIV: Kiv, parameters: SignInParameters) {
  const { translate1, translate2, fromRegister } = parameters;
  return {
    fromRegister,
    sentMessages: Object.fromEntries(getSentPasswordMessageIds(parameters).map((block) => [block, true])),
    translate1,
    translate2,
    showsNotReceivedHelp: KIV.config.isSettingOn("notReceivedPasswordNotification"),
  };
}

/**
 * A request has either a username or both contacts, the old one to find the account and the new
 * one to replace it.
 */
type NewPasswordRequest = { username: string } | { pwd_address: string; new_address: string };

/** Requests a new password, then opens the sign-in page with a message about it. */
async function requestPasswordAndOpenSignIn(KIV: Kiv, request: NewPasswordRequest): Promise<void> {
  const response = await requestNewPassword(KIV, request);
  // Comes before the check of the result, so the dialog closes after an error response too.
  KIV.execute("KIV:dialog:destroy");
  if (response.result !== "OK") {
    KIV.execute("KIV:alert:danger", { msg: response.msg });
    return;
  }
  const options = extractForgotPasswordOptions(response);
  // Only a request with a new contact can change the stored `fromRegister`, and not if the
  // platform reports duplicates.
  const isContactCorrected = "new_address" in request && options.status !== "duplicates";
  if (isContactCorrected) KIV.localStorage.set("fromRegister", request.new_address);
  const fromForgot = "pwd_address" in request ? request.pwd_address : "";
  // `fromForgot` and `phone` stand after the spread, so they win over options of the same name.
  openSignInWithMessage(KIV, { ...options, fromForgot, phone: response.phone });
}

/**
 * Gives an empty string if the form has no such field; the request is then still sent.
 */
const getTypedUsername = (view: View) => view.find<HTMLInputElement>("#inputUserAddress")?.value ?? "";

/**
 * Asks for another contact, and sends the new password there. Only allowed right after a registration, otherwise it
 * would open somebody else's account.
 */
export function showPasswordContactCorrectionDialog(KIV: Kiv, pwd_address: string | undefined, isTaken = false): void {
  // Without the old contact the request could not name an account, so an alert replaces the
  // dialog.
  if (!pwd_address) {
    KIV.execute("KIV:alert:danger", { msg: t("KIV Forgot User Not Retrieved") });
    return;
  }
  const address = {
    isTaken,
    isForPassword: true,
    isMobileCompulsory: validator.isPhoneNumber(parsePhoneDigits(pwd_address) ?? ""),
    phoneNumber: pwd_address,
  };
  // The callback keeps the old contact, because the request needs both.
  showChangeContactDialog(KIV, address, (new_address) =>
    requestPasswordAndOpenSignIn(KIV, { pwd_address, new_address }),
  );
}

/**
 * The contact correction uses the `fromRegister` given here, not what is typed in the form. A
 * "showable" element names in its data attribute the id of the element to toggle.
 */
export function createSentPasswordEvents(KIV: Kiv, view: View, { fromRegister }: SignInParameters): ViewEvents {
  return {
    "click .new-forgot-trigger": () => requestPasswordAndOpenSignIn(KIV, { username: getTypedUsername(view) }),
    "click .showable": (_, { dataset }) => KIV.TM.invertVisibility(view.find(`#${dataset.showable}`) ?? []),
    "click .js-contact-center-request": () => KIV.changePage("contactus"),
    "click .change-address-trigger": () => showPasswordContactCorrectionDialog(KIV, fromRegister),
  };
}
