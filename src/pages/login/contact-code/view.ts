import { isOnTheWay } from "../../../core/navigation/way-back.ts";
import "../../../shell/dialogs/index.ts";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { noteCodeReceiver } from "../../../core/session/contact-code.ts";
import { followContact, isSameContact } from "../../../core/session/login-name.ts";
import { owedProof } from "../../../core/session/owed-proof.ts";
import { tapPhone } from "../../../phrases/clinic-phone.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { completProfileFlowToAddReservation } from "../../../services/instance.ts";
import { goOn } from "../../../shell/go-on.ts";
import { clockText, countDown } from "../../../shell/timeouts/clock.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { hasCountryCode } from "../../../utilities/phone-number.ts";
import { keepWayBack } from "../../../visit/behind-sign-in.ts";
import { sendContactCode, validateContact } from "../requests.ts";
import { askForAddress, ResendVcodeDialog } from "./dialogs.ts";
import "../../../shell/components/screen-card.css";
import "./login-vcode-form.hbs";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Minutes until somebody who waits for a code may ask for another one, or go on without. */
    validation_countdown: number | string;
  }
}

/** Long enough to read that it worked. */
const VERIFIED_SHOWN_MS = 1000;

/**
 * Whoever knows only the password would have the sign-in code sent to themselves, too. A record that was merged into another
 * can be taken apart for a day, and so has to keep its contact.
 */
function mayCorrectContact(KIV: Kiv): boolean {
  const { mergeeid, created, phone, email } = KIV.getLoggedUserData() ?? {};
  const hasJustRegistered = [phone, email].some((one) => isSameContact(one, KIV.localStorage.get("fromRegister")));
  if (owedProof(KIV) === "login code" && !hasJustRegistered) return false;
  const sinceMerger = getTimestamp() - Number(created);
  return empty(mergeeid) || sinceMerger >= KIV.constants.REVERT_HOT_FUSION_USER_CREATION_INTERVAL;
}

/** The person proves a phone number or an e-mail address with the code that was sent there. */
class Vcode extends View {
  override template = "login-vcode-form";
  private stopTimer = () => {};
  /** A corrected contact that the platform has not taken, to go on from. */
  private typedAddress = "";
  private readonly isRequired: boolean;
  /** Also whoever has corrected their contact here goes on as after a registration. */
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

  /** The contact that the code has gone to: as far as that is unknown, the only one, or the one that the clinic demands. */
  private get receiver(): "phone" | "email" | undefined {
    const known = this.KIV.permanentLocalStorage.get("contactToConfirm");
    if (known) return known;
    const { phone, email } = this.KIV.getLoggedUserData() ?? {};
    if (empty(phone) !== empty(email)) return empty(phone) ? "email" : "phone";
    return this.isCompulsory("kivMobile") ? "phone" : this.isCompulsory("kivEmail") ? "email" : undefined;
  }

  /** Read above a visit that is not booked yet: it must not be taken for that. */
  private get confirmed(): string {
    const { receiver } = this;
    if (receiver === "phone") return t("Kiv Vcode Phone Verified");
    return t(receiver ? "Email Valid Registration Code Successful Message" : "Kiv Vcode Accepted");
  }

  override data() {
    const { receiver } = this;
    const contact = receiver && this.KIV.getLoggedUserData()?.[receiver];
    // Where none was typed, it has the clinic's.
    const prefix = this.KIV.config.getInstanceConfig("defaultPrefix") || "none";
    const mayBeAbroad = contact && (!hasCountryCode(contact) || contact.startsWith(prefix));
    const isNumberWrong = t(mayBeAbroad ? "Registration Number Wrong: from abroad" : "Registration Number Wrong");
    return {
      validationRequired: this.isRequired,
      sentTo: t(receiver === "phone" ? "Registration Number" : "Registration Email Address"),
      isWrong: receiver === "phone" ? isNumberWrong : t("Registration Email Wrong"),
      contact,
      offersCorrection: receiver !== undefined && mayCorrectContact(this.KIV),
      help: tapPhone(t("Kiv Code Not Coming")),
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
      "click #skip_vcode": () => goOn(this.KIV),
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
    // The one that the sign-in has asked for may still be on its way.
    this.listenTo(this.KIV, "code:sent", this.nameReceiver);
    // A reload goes on with the same wait.
    this.startVcodeTimer(this.KIV.localStorage.get("contactCodeAgainAt"));
    this.field?.focus({ preventScroll: true });
  }

  override onDestroy() {
    this.KIV.localStorage.unset("contactCodeAgainAt");
    this.stopTimer();
  }

  private nameReceiver = (contact: string): void => {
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

  private nextSending(): number {
    return Date.now() + wholeOrZero(this.KIV.config.getInstanceConfig("validation_countdown")) * 60_000;
  }

  private startVcodeTimer(end = this.nextSending()): void {
    const { TM } = this.KIV;
    const [button] = this.findAll<HTMLButtonElement>("#vcode_resend, #skip_vcode");
    const [timer, message] = [this.find("#vcode_timer"), this.find("#vcode_timer_message")];
    if (!button || !timer || !message) return;
    this.stopTimer();
    button.disabled = true;
    message.textContent = t(this.isRequired ? "Registration Resend Time" : "Registration Skip Time");
    TM.show([timer, message]);
    this.KIV.localStorage.set("contactCodeAgainAt", end);
    this.stopTimer = countDown(end, (seconds) => {
      timer.textContent = clockText(seconds);
      if (seconds > 0) return;
      // The first tick comes while the countdown is being set up.
      queueMicrotask(() => this.stopTimer());
      button.disabled = false;
      TM.hide(timer);
      if (this.isRequired) TM.hide(message);
      else message.textContent = t("Registration Skip Warning");
    });
  }

  private async submitVcode(): Promise<void> {
    const { KIV, field } = this;
    // Copied codes bring blanks along.
    const vcode = field?.value.replace(/\s/g, "") ?? "";
    if (empty(vcode)) {
      KIV.execute("KIV:alert:danger", { msg: t("Registration Empty Code") });
      field?.focus({ preventScroll: true });
      return;
    }
    KIV.execute("KIV:clearAlert");
    const userid = KIV.getLoggedUserId();
    const outcome = awaitOutcome(KIV, { about: t("Contact Validation Title") });
    const answer = await validateContact(KIV, userid ?? "", vcode, outcome);
    if (answer.result !== "OK") {
      outcome.tell({ type: "danger", msg: answer.msg });
      field?.focus({ preventScroll: true });
      return;
    }
    if (KIV.getLoggedUserId() === userid) KIV.updateLoggedUserData({ validated: answer.return?.validated });
    if (outcome.isHere() && !this.isDestroyed) this.leave();
    else outcome.tell({ type: "success", msg: this.confirmed });
  }

  private leave(): void {
    const { KIV } = this;
    const store = KIV.localStorage;
    const isNew = store.has("fromRegister");
    const { confirmed } = this;
    // The registration ends here: the sign-in page would still speak of it when this session is long over.
    store.unset("fromRegister", "forgotPasswordOptions");
    KIV.permanentLocalStorage.unset("contactToConfirm");
    if (isNew && !isOnTheWay(KIV)) {
      const msg = this.hasRegistered ? t("Kiv Account Ready") : confirmed;
      KIV.changePage("reservations", null, { alert: { type: "success", msg } });
      return;
    }
    const told = this.find("#vcode-verified-text");
    if (told) told.textContent = confirmed;
    KIV.TM.hide(this.find("#vcode-main-container"));
    KIV.TM.show(this.find("#vcode-verified"));
    setTimeout(() => {
      if (this.isDestroyed) return;
      // A second is short: the next page goes on saying it.
      store.set("alert", { type: "success", msg: confirmed });
      if (store.has("complete_profile_flow_params_to_add_reservation")) completProfileFlowToAddReservation(KIV);
      else goOn(KIV);
    }, VERIFIED_SHOWN_MS);
  }

  private changeAddress(): void {
    const { KIV } = this;
    const asked = {
      isMobileCompulsory: this.receiver === "phone",
      phoneNumber: this.find("#vcode_phone")?.textContent ?? "",
      typed: this.typedAddress,
    };
    askForAddress(KIV, asked, (address) => {
      this.typedAddress = address;
      KIV.execute("KIV:dialog:destroy");
      if (address) this.vcodeRequest(address);
      else KIV.execute("KIV:alert:danger", { msg: t("Empty Address") });
    });
  }

  private async vcodeRequest(corrected?: string): Promise<void> {
    const { KIV } = this;
    KIV.execute("KIV:clearAlert");
    const userid = KIV.getLoggedUserId();
    const outcome = awaitOutcome(KIV, { about: t("Contact Validation Title") });
    const answer = await sendContactCode(KIV, userid ?? "", outcome, corrected);
    if (answer.result !== "OK") {
      this.reportRefusal(answer, outcome);
      return;
    }
    // Signed out since.
    if (KIV.getLoggedUserId() !== userid) return;
    if (corrected) {
      this.typedAddress = "";
      const name = corrected.includes("@") ? "email" : "phone";
      followContact(KIV, KIV.getLoggedUserData()?.[name], corrected);
      KIV.updateLoggedUserData({ [name]: corrected });
      KIV.localStorage.set("fromRegister", corrected);
    }
    const receiver = answer.return?.receiver || corrected;
    noteCodeReceiver(KIV, receiver);
    if (corrected) outcome.tell({ type: "success", msg: t("KIV New Vcode Sent Success") });
    if (this.isRequired && !this.isDestroyed) this.tellReceiver(receiver ?? "", !corrected);
  }

  private reportRefusal({ exception, msg }: ResponseEnvelope, outcome: Outcome): void {
    const isTooEarly = exception === "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND";
    outcome.tell({ type: isTooEarly ? "warning" : "danger", msg: msg || t("Alert Title") });
    if (this.isDestroyed) return;
    // Asking again stays possible, or somebody without a code would be stuck here.
    this.startVcodeTimer();
  }

  private tellReceiver(receiver: string, inDialog: boolean): void {
    const { KIV } = this;
    this.startVcodeTimer();
    if (!inDialog) return;
    const showWrongAddressOption = mayCorrectContact(KIV);
    const dialog = new ResendVcodeDialog({ receiver, showWrongAddressOption }, () => this.changeAddress());
    KIV.execute("KIV:dialog:show", dialog);
  }
}

export function showContactCode(KIV: Kiv): void {
  keepWayBack(KIV);
  // Confirmed in another window: no code would be taken any more.
  if (!KIV.isAdminLoggedIn() && KIV.isLoggedUserValidated()) goOn(KIV);
  else KIV.mainRegion.show(new Vcode(KIV), "never ages");
}
