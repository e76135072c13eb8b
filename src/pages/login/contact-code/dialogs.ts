/*
 * Builds the two dialogs around a contact code: one takes a corrected phone number or email
 * address, the other shows where the code went. Submitted text is trimmed, read as a phone number
 * or kept as an email address, and checked. It then either marks an error on the field or goes to
 * the caller's callback. Neither dialog sends a request or closes itself; the callbacks decide
 * what follows.
 */
import { faThumbsUp } from "@fortawesome/free-solid-svg-icons";
import { isAbroad } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { registerIcons } from "../../../shell/icons.ts";
import { writtenPhone } from "../../../utilities/person-data.ts";
import {
  hasCountryCode,
  isWholeMobileNumber,
  MOBILE_DIGITS,
  readPhoneNumber,
} from "../../../utilities/phone-number.ts";
import "./login-change-address-dialog.hbs";
import "./login-resend-vcode-dialog.hbs";

registerIcons({ "thumbs-up": faThumbsUp });

interface ChangeAddress {
  /**
   * Chooses the kind of contact: true reads and checks a phone number, otherwise an email address.
   */
  isMobileCompulsory?: boolean;
  /** The contact that is to be corrected. */
  phoneNumber?: string;
  typed?: string;
  /** A new password goes there, not a code. */
  isForPassword?: boolean;
  /** Says that somebody else uses the contact. */
  isTaken?: boolean;
}

/** Asks for another contact, and hands it over as the clinic's forms write it. */
class ChangeAddressDialog extends View {
  override template = "login-change-address-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly address: ChangeAddress,
    private readonly onSend: (address: string) => void,
  ) {
    super();
  }

  override data() {
    return this.address;
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submit(this.find<HTMLInputElement>("#newAddress"));
      },
    };
  }

  private submit(field: HTMLInputElement | null): void {
    const { TM } = this.KIV;
    const typed = field?.value.trim() ?? "";
    const address = this.address.isMobileCompulsory ? (readPhoneNumber(typed) ?? "") : typed;
    // Tests the typed text, not the parsed address, so input that yields no number is still
    // checked. An empty field skips the check and reaches `onSend` as "", which the caller must
    // handle.
    const problem = typed && this.problemOf(address);
    // Has to run before `markError`, or it would clear the new mark too.
    TM.clearFormErrors(this.el);
    if (problem) {
      TM.markError("newAddress", problem, this.el);
      field?.focus();
    } else {
      const prefix = this.KIV.config.getInstanceConfig("defaultPrefix");
      this.onSend(this.address.isMobileCompulsory ? writtenPhone(address, prefix) : address);
    }
  }

  private problemOf(address: string): string | undefined {
    if (!this.address.isMobileCompulsory) return this.KIV.TM._validateEmail(address).email;
    if (!isWholeMobileNumber(address)) return t("Kiv Phone Incomplete", [MOBILE_DIGITS]);
    const prefix = this.KIV.config.getInstanceConfig("defaultPrefix");
    // A missing country code is a problem only if `isAbroad` also holds for the clinic's prefix
    // and the user's country. Otherwise the number passes, and `submit` hands it to `writtenPhone`
    // with that prefix.
    const isUnclear = !hasCountryCode(address) && isAbroad(prefix, this.KIV.getLoggedUserData()?.country);
    return isUnclear ? t("Kiv Phone Country Missing", [prefix]) : undefined;
  }
}

/** Says where the new code went, in case that is not where the person looks for it. */
export class ResendVcodeDialog extends View {
  override template = "login-resend-vcode-dialog";

  constructor(
    private readonly sent: { receiver: string; showWrongAddressOption: boolean },
    private readonly onWrongAddress: () => void,
  ) {
    super();
  }

  override data() {
    return this.sent;
  }

  override events() {
    return { "click .wrong_address": this.onWrongAddress };
  }
}

/**
 * The dialog stays open after `onSend`, so the callback has to destroy it.
 */
export const askForAddress = (KIV: Kiv, address: ChangeAddress, onSend: (address: string) => void): void =>
  KIV.execute("KIV:dialog:show", new ChangeAddressDialog(KIV, address, onSend));
