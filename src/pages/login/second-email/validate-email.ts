import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import { validateSecondaryContact } from "../requests.ts";
import "../../../shell/components/screen-card.css";
import "./login-email-validation-code-form.hbs";

/** Confirms an email address with the code from the email. The user opens this page with the link in that email. */
class ValidateEmail extends View {
  override template = "login-email-validation-code-form";

  constructor(
    private readonly KIV: Kiv,
    private readonly token: string,
  ) {
    super();
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submit();
      },
    };
  }

  override onShow() {
    this.field?.focus({ preventScroll: true });
  }

  private get field() {
    return this.find<HTMLInputElement>("input");
  }

  private async submit(): Promise<void> {
    const { KIV, field, token } = this;
    // Removes blanks, because a copied code may contain them.
    const code = field?.value.replace(/\s/g, "") ?? "";
    const showError = (msg?: string) => {
      KIV.execute("KIV:alert:danger", { msg: msg || t("Something Went Wrong") });
      field?.focus({ preventScroll: true });
    };
    if (!code) {
      showError(t("Registration Empty Code"));
      return;
    }
    if (notifyIfOffline(KIV)) return;
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    const response = await validateSecondaryContact(KIV, token, code);
    if (this.isDestroyed) return;
    KIV.TM.unblockLoading();
    if (response?.result !== "OK") {
      showError(response ? response.msg : t("Kiv Second Email Unknown"));
      return;
    }
    const alert = { type: "success" as const, msg: t("Email Valid Registration Code Successful Message") };
    // Sends visitors to the sign-in page directly. If the appointments page redirected them there, the success message
    // would be lost.
    if (KIV.isLoggedIn()) KIV.changePage("reservations", null, { alert });
    else KIV.changePage("login", null, { anchor: { page: "reservations" }, alert });
  }
}

export const showEmailValidation = (KIV: Kiv, token: string): void =>
  void KIV.mainRegion.show(new ValidateEmail(KIV, token), "never ages");
