/*
 * Shows a form in the main region that confirms a second contact, using the token it was opened
 * with and the code typed into it. A submit cleans the code, stops if it is empty or the device is
 * offline, and hands it to `validateSecondaryContact`. A refusal leaves the form open for another
 * try, while success changes the page.
 */
import { isOffline } from "../../../core/device/offline-dialog.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { validateSecondaryContact } from "../requests.ts";
import "../../../shell/components/screen-card.css";
import "./login-email-validation-code-form.hbs";

/** Somebody who followed the link in an e-mail proves the address with the code that stands there. */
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
    // Reads the getter once, so a refusal after the wait focuses the same input that supplied the
    // code.
    const { KIV, field, token } = this;
    // Copied codes bring blanks along.
    const code = field?.value.replace(/\s/g, "") ?? "";
    const refuse = (msg?: string) => {
      KIV.execute("KIV:alert:danger", { msg: msg || t("Something Went Wrong") });
      field?.focus({ preventScroll: true });
    };
    if (!code) {
      refuse(t("Registration Empty Code"));
      return;
    }
    if (isOffline(KIV)) return;
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    const answer = await validateSecondaryContact(KIV, token, code);
    // The view may be gone when the answer comes, and must then neither raise an alert nor change
    // the page.
    if (this.isDestroyed) return;
    KIV.TM.unblockLoading();
    // Undefined means that the outcome is unknown, which has its own message. Any other refusal
    // shows the platform's `msg`, or the general text if that is empty.
    if (answer?.result !== "OK") {
      refuse(answer ? answer.msg : t("Kiv Second Email Unknown"));
      return;
    }
    const alert = { type: "success" as const, msg: t("Email Valid Registration Code Successful Message") };
    // Visitors would be sent on from the appointments to the sign-in without the good news.
    if (KIV.isLoggedIn()) KIV.changePage("reservations", null, { alert });
    else KIV.changePage("login", null, { anchor: { page: "reservations" }, alert });
  }
}

export const showSecondEmail = (KIV: Kiv, token: string): void =>
  void KIV.mainRegion.show(new ValidateEmail(KIV, token), "never ages");
