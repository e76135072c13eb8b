import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import type { View, ViewEvents } from "../../../screen/index.ts";
import { extractForgotPasswordOptions } from "../../../services/forgot-password.ts";
import { t } from "../../../translations/translator.ts";
import { parsePhoneNumber } from "../../../utilities/phone-number.ts";
import { validator } from "../../../utilities/validator.ts";
import { showContactDialog } from "../contact-code/contact-dialogs.ts";
import { requestNewPassword } from "../requests.ts";
import type { SignInParameters } from "../sign-in/sign-in-context.ts";
import { openSignInWithMessage } from "../single-sign-on/open-sign-in.ts";
import { getMessageBlocks } from "./message-blocks.ts";
import "./sent-password.css";
import "./sent-password.hbs";
import "./wrong-contact.hbs";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Offers help if the user has requested a new password twice and received none. */
    notReceivedPasswordNotification: Flag;
  }
}

export function getSentPasswordContext(KIV: Kiv, parameters: SignInParameters) {
  const { translate1, translate2, fromRegister } = parameters;
  return {
    fromRegister,
    sentMessages: Object.fromEntries(getMessageBlocks(parameters).map((block) => [block, true])),
    translate1,
    translate2,
    showsNotReceivedHelp: KIV.config.isSettingOn("notReceivedPasswordNotification"),
  };
}

type NewPasswordRequest = { username: string } | { pwd_address: string; new_address: string };

/** Sends a new password, then opens the sign-in page with a message about it. */
async function sendNewPassword(KIV: Kiv, request: NewPasswordRequest): Promise<void> {
  const response = await requestNewPassword(KIV, request);
  KIV.execute("KIV:dialog:destroy");
  if (response.result !== "OK") {
    KIV.execute("KIV:alert:danger", { msg: response.msg });
    return;
  }
  const options = extractForgotPasswordOptions(response);
  const isContactCorrected = "new_address" in request && options.status !== "duplicates";
  if (isContactCorrected) KIV.localStorage.set("fromRegister", request.new_address);
  const fromForgot = "pwd_address" in request ? request.pwd_address : "";
  openSignInWithMessage(KIV, { ...options, fromForgot, phone: response.phone });
}

const getUserName = (view: View) => view.find<HTMLInputElement>("#inputUserAddress")?.value ?? "";

/**
 * Sends the password to another contact. Only allowed right after a registration, otherwise it would open somebody
 * else's account.
 */
export function showOtherContactDialog(KIV: Kiv, pwd_address: string | undefined, isTaken = false): void {
  if (!pwd_address) {
    KIV.execute("KIV:alert:danger", { msg: t("KIV Forgot User Not Retrieved") });
    return;
  }
  const address = {
    isTaken,
    isForPassword: true,
    isMobileCompulsory: validator.isPhoneNumber(parsePhoneNumber(pwd_address) ?? ""),
    phoneNumber: pwd_address,
  };
  showContactDialog(KIV, address, (new_address) => sendNewPassword(KIV, { pwd_address, new_address }));
}

export function createSentPasswordEvents(KIV: Kiv, view: View, { fromRegister }: SignInParameters): ViewEvents {
  return {
    "click .new-forgot-trigger": () => sendNewPassword(KIV, { username: getUserName(view) }),
    "click .showable": (_, { dataset }) => KIV.TM.invertVisibility(view.find(`#${dataset.showable}`) ?? []),
    "click .js-contact-center-request": () => KIV.changePage("contactus"),
    "click .change-address-trigger": () => showOtherContactDialog(KIV, fromRegister),
  };
}
