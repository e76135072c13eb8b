import { faThumbsUp } from "@fortawesome/free-solid-svg-icons";
import { isOutsideClinicCountry } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import { t } from "../../../translations/translator.ts";
import { normalizePhone } from "../../../utilities/person-data.ts";
import {
  hasCountryCode,
  isCompleteMobileNumber,
  MIN_MOBILE_DIGITS,
  parsePhoneDigits,
} from "../../../utilities/phone-number.ts";
import "./login-change-address-dialog.hbs";
import "./login-resend-vcode-dialog.hbs";

registerIcons({ "thumbs-up": faThumbsUp });

interface ChangeContactDialogOptions {
  isMobileCompulsory?: boolean;
  /** The current contact, which the user wants to correct. */
  phoneNumber?: string;
  typed?: string;
  /** The contact will receive a new password instead of a code. */
  isForPassword?: boolean;
  /** Shows that somebody else already uses the contact. */
  isTaken?: boolean;
}

/**
 * Asks for another contact, validates it, and passes it to `onSend`. Adds the clinic's country code to phone numbers
 * that have none. An empty field is passed on without validation.
 */
class ChangeAddressDialog extends View {
  override template = "login-change-address-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly options: ChangeContactDialogOptions,
    private readonly onSend: (address: string) => void,
  ) {
    super();
  }

  override data() {
    return this.options;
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
    const address = this.options.isMobileCompulsory ? (parsePhoneDigits(typed) ?? "") : typed;
    const error = typed && this.getContactError(address);
    TM.clearFormErrors(this.el);
    if (error) {
      TM.markError("newAddress", error, this.el);
      field?.focus();
    } else {
      const prefix = this.KIV.config.getInstanceConfig("defaultPrefix");
      this.onSend(this.options.isMobileCompulsory ? normalizePhone(address, prefix) : address);
    }
  }

  private getContactError(address: string): string | undefined {
    if (!this.options.isMobileCompulsory) return this.KIV.TM._validateEmail(address).email;
    if (!isCompleteMobileNumber(address)) return t("Kiv Phone Incomplete", [MIN_MOBILE_DIGITS]);
    const prefix = this.KIV.config.getInstanceConfig("defaultPrefix");
    const isCountryMissing =
      !hasCountryCode(address) && isOutsideClinicCountry(prefix, this.KIV.getLoggedUserData()?.country);
    return isCountryMissing ? t("Kiv Phone Country Missing", [prefix]) : undefined;
  }
}

/** Shows where the new code was sent, so that the user can correct a wrong contact. */
export class ResendVcodeDialog extends View {
  override template = "login-resend-vcode-dialog";

  constructor(
    private readonly sent: { receiver: string; showWrongAddressOption: boolean },
    private readonly onWrongContact: () => void,
  ) {
    super();
  }

  override data() {
    return this.sent;
  }

  override events() {
    return { "click .wrong_address": this.onWrongContact };
  }
}

export const showChangeContactDialog = (
  KIV: Kiv,
  options: ChangeContactDialogOptions,
  onSend: (address: string) => void,
): void => KIV.execute("KIV:dialog:show", new ChangeAddressDialog(KIV, options, onSend));
