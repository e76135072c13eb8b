/*
 * Supplies the sign-in form with its messages about a sent password and with the click handlers
 * for getting another one. A new password is requested either for the typed user name or for a
 * corrected address asked for in a dialog. Both ways meet in `askForNewPassword`, which reports a
 * failure as an alert and otherwise hands the platform's answer to the sign-in page.
 */
import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { View, ViewEvents } from "../../../screen/index.ts";
import { extractForgotPasswordOptions } from "../../../services/forgot-password.ts";
import { readPhoneNumber } from "../../../utilities/phone-number.ts";
import { validator } from "../../../utilities/validator.ts";
import { askForAddress } from "../contact-code/dialogs.ts";
import { requestNewPassword } from "../requests.ts";
import type { SignInParameters } from "../sign-in/context.ts";
import { tellOnSignIn } from "../single-sign-on/portal.ts";
import { shownBlocks } from "./messages.ts";
import "./sent-password.css";
import "./sent-password.hbs";
import "./wrong-contact.hbs";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Offers help to somebody who has twice been sent a new password in vain. */
    notReceivedPasswordNotification: Flag;
  }
}

/**
 * Turns block ids into flags by name: status "register", media "sms" and attempt 1 give `{
 * "forgot-first-attempt-registration": true, "forgot-first-attempt": true }`. A block that is not
 * shown has no key.
 */
export function sentPasswordContext(KIV: Kiv, parameters: SignInParameters) {
  const { translate1, translate2, fromRegister } = parameters;
  return {
    fromRegister,
    sentMessages: Object.fromEntries(shownBlocks(parameters).map((block) => [block, true])),
    translate1,
    translate2,
    showsNotReceivedHelp: KIV.config.isSettingOn("notReceivedPasswordNotification"),
  };
}

/**
 * The two shapes share no key, so `in` checks tell later which way the request came.
 */
type Request = { username: string } | { pwd_address: string; new_address: string };

/** Has a new password sent; the sign-in page then tells what the platform did. */
async function askForNewPassword(KIV: Kiv, request: Request): Promise<void> {
  const answer = await requestNewPassword(KIV, request);
  KIV.execute("KIV:dialog:destroy");
  if (answer.result !== "OK") {
    KIV.execute("KIV:alert:danger", { msg: answer.msg });
    return;
  }
  const options = extractForgotPasswordOptions(answer);
  // With the status "duplicates" the new address is not stored, so an earlier `fromRegister` stays
  // as it was.
  const isCorrected = "new_address" in request && options.status !== "duplicates";
  if (isCorrected) KIV.localStorage.set("fromRegister", request.new_address);
  // This is the address before the correction. A request by user name passes on an empty string.
  const fromForgot = "pwd_address" in request ? request.pwd_address : "";
  tellOnSignIn(KIV, { ...options, fromForgot, phone: answer.phone });
}

const userName = (view: View) => view.find<HTMLInputElement>("#inputUserAddress")?.value ?? "";

/** For whoever has just registered with that contact: with anybody else's it would open their account. */
export function askForOtherAddress(KIV: Kiv, pwd_address: string | undefined, isTaken = false): void {
  if (!pwd_address) {
    KIV.execute("KIV:alert:danger", { msg: t("KIV Forgot User Not Retrieved") });
    return;
  }
  // The mobile number is compulsory if the old address reads as a phone number. If no number can
  // be read from it, an empty string is tested instead.
  const address = {
    isTaken,
    isForPassword: true,
    isMobileCompulsory: validator.isPhoneNumber(readPhoneNumber(pwd_address) ?? ""),
    phoneNumber: pwd_address,
  };
  askForAddress(KIV, address, (new_address) => askForNewPassword(KIV, { pwd_address, new_address }));
}

/**
 * `fromRegister` is fixed when the handlers are made, but the user name is read at each click, so
 * later typing counts.
 */
export function sentPasswordEvents(KIV: Kiv, view: View, { fromRegister }: SignInParameters): ViewEvents {
  return {
    "click .new-forgot-trigger": () => askForNewPassword(KIV, { username: userName(view) }),
    "click .showable": (_, { dataset }) => KIV.TM.invertVisibility(view.find(`#${dataset.showable}`) ?? []),
    "click .js-contact-center-request": () => KIV.changePage("contactus"),
    "click .change-address-trigger": () => askForOtherAddress(KIV, fromRegister),
  };
}
