import { hasReturnRoute } from "../../../core/navigation/return-route.ts";
import "../../../shell/dialogs/index.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { isSameContact, updateSavedLoginContact } from "../../../core/session/login-contact.ts";
import { getPendingVerification } from "../../../core/session/pending-verification.ts";
import { saveCodeReceiverKind } from "../../../core/session/verification-code.ts";
import { View } from "../../../framework/index.ts";
import { syncReturnRouteWithHistory } from "../../../scheduling/booking-return-route.ts";
import { completProfileFlowToAddReservation } from "../../../services/instance.ts";
import { continueAfterSignIn } from "../../../shell/continue-after-sign-in.ts";
import { formatMinutesAndSeconds, startCountdown } from "../../../shell/timeouts/timers.ts";
import { linkClinicPhone } from "../../../translations/clinic-phone.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import { hasCountryCode } from "../../../utilities/phone-number.ts";
import { resendVerificationCode, verifyContactByCode } from "../requests.ts";
import { ResendVcodeDialog, showChangeContactDialog } from "./contact-dialogs.ts";
import "../../../shell/components/screen-card.css";
import "./login-vcode-form.hbs";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Minutes until the user may request another code, or skip the verification if it is optional. */
    validation_countdown: number | string;
  }
}

/** How long the success message is shown before the next page opens. */
const SUCCESS_MESSAGE_MS = 1000;

/**
 * Returns whether the user may correct the contact. Returns false while a login code is required, because a thief with
 * the password could redirect the code. Users who have just registered may still correct a typing error. Also returns
 * false for a day after two records of the patient were merged, because the merge can still be undone.
 */
function canCorrectContact(KIV: Kiv): boolean {
  const { mergeeid, created, phone, email } = KIV.getLoggedUserData() ?? {};
  const hasJustRegistered = [phone, email].some((contact) =>
    isSameContact(contact, KIV.localStorage.get("fromRegister")),
  );
  if (getPendingVerification(KIV) === "login code" && !hasJustRegistered) return false;
  const secondsSinceMerge = getTimestamp() - Number(created);
  return empty(mergeeid) || secondsSinceMerge >= KIV.constants.REVERT_HOT_FUSION_USER_CREATION_INTERVAL;
}

/** Verifies a phone number or email address with the code that was sent there. */
class Vcode extends View {
  override template = "login-vcode-form";
  private stopTimer = () => {};
  /** A corrected contact that the platform has not accepted. The dialog shows it again. */
  private rejectedContact = "";
  private readonly isRequired: boolean;
  /**
   * True if the user has just registered. Set at the start, because correcting the contact on this page also saves
   * "fromRegister".
   */
  private readonly hasRegistered: boolean;

  constructor(private readonly KIV: Kiv) {
    super();
    this.isRequired = KIV.config.isValidationRequired();
    this.hasRegistered = KIV.localStorage.has("fromRegister");
  }

  private isCompulsory(field: "kivMobile" | "kivEmail") {
    const { config } = this.KIV;
    return config.isCompulsory(config.getInstanceConfig("userInfoPolicy")?.[field]);
  }

  /**
   * Returns whether the code was sent by phone or email. If that is unknown, returns the kind of the user's only
   * contact, or the kind that the clinic requires. Returns undefined if neither helps.
   */
  private get receiverType(): "phone" | "email" | undefined {
    const savedReceiver = this.KIV.permanentLocalStorage.get("contactToConfirm");
    if (savedReceiver) return savedReceiver;
    const { phone, email } = this.KIV.getLoggedUserData() ?? {};
    if (empty(phone) !== empty(email)) return empty(phone) ? "email" : "phone";
    return this.isCompulsory("kivMobile") ? "phone" : this.isCompulsory("kivEmail") ? "email" : undefined;
  }

  /**
   * Returns the success message. It says that a phone number or email address was verified, because users might
   * otherwise think that their appointment is booked.
   */
  private get successText(): string {
    const { receiverType } = this;
    if (receiverType === "phone") return t("Kiv Vcode Phone Verified");
    return t(receiverType ? "Email Valid Registration Code Successful Message" : "Kiv Vcode Accepted");
  }

  override data() {
    const { receiverType } = this;
    const contact = receiverType && this.KIV.getLoggedUserData()?.[receiverType];
    // A number that was typed without a country code has got the clinic's country code, which is wrong for numbers from
    // abroad. The text then mentions this case.
    const prefix = this.KIV.config.getInstanceConfig("defaultPrefix") || "none";
    const mayBeAbroad = contact && (!hasCountryCode(contact) || contact.startsWith(prefix));
    const wrongNumberText = t(mayBeAbroad ? "Registration Number Wrong: from abroad" : "Registration Number Wrong");
    return {
      validationRequired: this.isRequired,
      sentTo: t(receiverType === "phone" ? "Registration Number" : "Registration Email Address"),
      isWrong: receiverType === "phone" ? wrongNumberText : t("Registration Email Wrong"),
      contact,
      offersCorrection: receiverType !== undefined && canCorrectContact(this.KIV),
      help: linkClinicPhone(t("Kiv Code Not Coming")),
    };
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submitVcode();
      },
      "click #vcode_resend": () => this.vcodeRequest(),
      "click #wrong_address": () => this.changeAddress(),
      "click #skip_vcode": () => continueAfterSignIn(this.KIV),
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
    // Shows the receiver of the code as soon as it is known, because the sign-in may still be sending the code.
    this.listenTo(this.KIV, "code:sent", this.showReceiver);
    // Continues the countdown after a reload.
    this.startVcodeTimer(this.KIV.localStorage.get("verificationCodeResendAt"));
    this.field?.focus({ preventScroll: true });
  }

  override onDestroy() {
    this.KIV.localStorage.unset("verificationCodeResendAt");
    this.stopTimer();
  }

  private showReceiver = (contact: string): void => {
    const { sentTo, isWrong, offersCorrection } = this.data();
    const [label, name, question] = this.findAll("#vcode_receiver > *, #vcode_correction > span");
    if (label) label.textContent = sentTo;
    if (name) name.textContent = contact;
    if (question) question.textContent = isWrong;
    this.find("#vcode_receiver")?.classList.remove("qv-hide");
    this.field?.setAttribute("aria-describedby", "vcode_receiver");
    this.find("#vcode_correction")?.classList.toggle("qv-hide", !offersCorrection);
  };

  private get field() {
    return this.find<HTMLInputElement>("#vcode_confirm");
  }

  private getResendTime(): number {
    return Date.now() + toIntegerOrZero(this.KIV.config.getInstanceConfig("validation_countdown")) * 60_000;
  }

  private startVcodeTimer(end = this.getResendTime()): void {
    const { TM } = this.KIV;
    const [button] = this.findAll<HTMLButtonElement>("#vcode_resend, #skip_vcode");
    const [timer, message] = [this.find("#vcode_timer"), this.find("#vcode_timer_message")];
    if (!button || !timer || !message) return;
    this.stopTimer();
    button.disabled = true;
    message.textContent = t(this.isRequired ? "Registration Resend Time" : "Registration Skip Time");
    TM.show([timer, message]);
    this.KIV.localStorage.set("verificationCodeResendAt", end);
    this.stopTimer = startCountdown(end, (seconds) => {
      timer.textContent = formatMinutesAndSeconds(seconds);
      if (seconds > 0) return;
      // Stops the countdown a moment later, because this function may run before `stopTimer` is assigned.
      queueMicrotask(() => this.stopTimer());
      button.disabled = false;
      TM.hide(timer);
      if (this.isRequired) TM.hide(message);
      else message.textContent = t("Registration Skip Warning");
    });
  }

  private async submitVcode(): Promise<void> {
    const { KIV, field } = this;
    // Removes blanks, because a copied code may contain them.
    const vcode = field?.value.replace(/\s/g, "") ?? "";
    if (empty(vcode)) {
      KIV.execute("KIV:alert:danger", { msg: t("Registration Empty Code") });
      field?.focus({ preventScroll: true });
      return;
    }
    KIV.execute("KIV:clearAlert");
    const userid = KIV.getLoggedUserId();
    const requestContext = createRequestContext(KIV, { subjectName: t("Contact Validation Title") });
    const response = await verifyContactByCode(KIV, userid ?? "", vcode, requestContext);
    if (response.result !== "OK") {
      requestContext.notify({ type: "danger", msg: response.msg });
      field?.focus({ preventScroll: true });
      return;
    }
    if (KIV.getLoggedUserId() === userid) KIV.updateLoggedUserData({ validated: response.return?.validated });
    if (requestContext.isStillOnPage() && !this.isDestroyed) this.leave();
    else requestContext.notify({ type: "success", msg: this.successText });
  }

  private leave(): void {
    const { KIV } = this;
    const store = KIV.localStorage;
    const isNew = store.has("fromRegister");
    const { successText } = this;
    // Deletes the data of the registration. Otherwise a later sign-in page would still show it.
    store.unset("fromRegister", "forgotPasswordOptions");
    KIV.permanentLocalStorage.unset("contactToConfirm");
    if (isNew && !hasReturnRoute(KIV)) {
      const msg = this.hasRegistered ? t("Kiv Account Ready") : successText;
      KIV.changePage("reservations", null, { alert: { type: "success", msg } });
      return;
    }
    const messageElement = this.find("#vcode-verified-text");
    if (messageElement) messageElement.textContent = successText;
    KIV.TM.hide(this.find("#vcode-main-container"));
    KIV.TM.show(this.find("#vcode-verified"));
    setTimeout(() => {
      if (this.isDestroyed) return;
      // Shows the message again on the next page, because it is visible here for only a second.
      store.set("alert", { type: "success", msg: successText });
      if (store.has("complete_profile_flow_params_to_add_reservation")) completProfileFlowToAddReservation(KIV);
      else continueAfterSignIn(KIV);
    }, SUCCESS_MESSAGE_MS);
  }

  private changeAddress(): void {
    const { KIV } = this;
    const dialogOptions = {
      isMobileCompulsory: this.receiverType === "phone",
      phoneNumber: this.find("#vcode_phone")?.textContent ?? "",
      typed: this.rejectedContact,
    };
    showChangeContactDialog(KIV, dialogOptions, (address) => {
      this.rejectedContact = address;
      KIV.execute("KIV:dialog:destroy");
      if (address) this.vcodeRequest(address);
      else KIV.execute("KIV:alert:danger", { msg: t("Empty Address") });
    });
  }

  private async vcodeRequest(newContact?: string): Promise<void> {
    const { KIV } = this;
    KIV.execute("KIV:clearAlert");
    const userid = KIV.getLoggedUserId();
    const requestContext = createRequestContext(KIV, { subjectName: t("Contact Validation Title") });
    const response = await resendVerificationCode(KIV, userid ?? "", requestContext, newContact);
    if (response.result !== "OK") {
      this.handleSendError(response, requestContext);
      return;
    }
    // Ignores the response if the user has signed out during the request.
    if (KIV.getLoggedUserId() !== userid) return;
    if (newContact) {
      this.rejectedContact = "";
      const name = newContact.includes("@") ? "email" : "phone";
      updateSavedLoginContact(KIV, KIV.getLoggedUserData()?.[name], newContact);
      KIV.updateLoggedUserData({ [name]: newContact });
      KIV.localStorage.set("fromRegister", newContact);
    }
    const receiver = response.return?.receiver || newContact;
    saveCodeReceiverKind(KIV, receiver);
    if (newContact) requestContext.notify({ type: "success", msg: t("KIV New Vcode Sent Success") });
    if (this.isRequired && !this.isDestroyed) this.showCodeSent(receiver ?? "", !newContact);
  }

  private handleSendError({ exception, msg }: ResponseEnvelope, requestContext: RequestContext): void {
    const isTooEarly = exception === "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND";
    requestContext.notify({ type: isTooEarly ? "warning" : "danger", msg: msg || t("Alert Title") });
    if (this.isDestroyed) return;
    // Restarts the countdown. The user can request another code when it ends.
    this.startVcodeTimer();
  }

  private showCodeSent(receiver: string, showsDialog: boolean): void {
    const { KIV } = this;
    this.startVcodeTimer();
    if (!showsDialog) return;
    const showWrongAddressOption = canCorrectContact(KIV);
    const dialog = new ResendVcodeDialog({ receiver, showWrongAddressOption }, () => this.changeAddress());
    KIV.execute("KIV:dialog:show", dialog);
  }
}

export function showVerificationPage(KIV: Kiv): void {
  syncReturnRouteWithHistory(KIV);
  // Skips the page if the contact was verified in another window, because the platform would reject any code.
  if (!KIV.isAdminLoggedIn() && KIV.isLoggedUserValidated()) continueAfterSignIn(KIV);
  else KIV.mainRegion.show(new Vcode(KIV), "never ages");
}
