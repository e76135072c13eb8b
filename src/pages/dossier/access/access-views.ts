/*
 * Provides the views around opening a record: privacy consent, identification by two numbers, a
 * one-time code and a password, as well as the policy text and a page for a disabled record. The
 * forms share a base class that catches the browser's submit event and calls the subclass's
 * submit(). That method reads the fields from the page, shows an alert if something required is
 * missing, and otherwise triggers a "dossier:" event with the input. The views send no requests
 * themselves and do not decide which step comes next; that is up to the listeners of these events.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { getFamilyMemberName } from "../../../health-record/alerts.ts";
import { focusFieldOnDesktop } from "../../../health-record/focus-field-on-desktop.ts";
import { getDossierPrivacyPolicy, isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { t } from "../../../translations/translator.ts";
import { normalizeCode } from "../../../utilities/text.ts";
import { routeBuilders } from "../dossier-app.ts";
import { RecordViewBase, removeNonDigitsFromField } from "../record-view.ts";
import "./dossier-auth-privacy.hbs";
import "./dossier-auth-subsession.hbs";
import "./dossier-auth-twofactor.hbs";
import "./dossier-disabled.hbs";
import "./dossier-otp-verification.hbs";
import "./dossier-privacy-policy.hbs";

/** Base class for the forms that a user completes before a record opens. */
abstract class AccessFormBase extends RecordViewBase {
  protected abstract submit(): void;

  override onRender(): void {
    super.onRender();
    this.el.classList.add("qv-dossier--narrow");
  }

  /**
   * Subclasses that add events must spread super.events(). Without this handler the browser would
   * submit the form itself and load a new page.
   */
  override events() {
    return {
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submit();
      },
    };
  }

  protected field(name: string): HTMLInputElement | null {
    return this.find<HTMLInputElement>(`[name="${name}"]`);
  }

  /**
   * Returns an empty string both for a field that is not on the page and for one with only spaces,
   * so callers can treat either as missing.
   */
  protected getFieldValue(name: string): string {
    return this.field(name)?.value.trim() ?? "";
  }

  /**
   * Pass `name` to put the focus into the field at fault. The page does not scroll to it.
   */
  protected showFormError(msg: string, name?: string): void {
    this.KIV.execute("KIV:alert:danger", { msg });
    if (name) this.field(name)?.focus({ preventScroll: true });
  }
}

export class Privacy extends AccessFormBase {
  override template = "dossier-auth-privacy";

  override data() {
    return { policyRoute: routeBuilders.privacyPolicy(this.userid) };
  }

  override events() {
    // Changing the checkbox removes the alert that a submit without consent has left behind.
    return {
      ...super.events(),
      "change #dossierPrivacyCheckbox": () => this.KIV.execute("KIV:clearAlert"),
    };
  }

  protected submit(): void {
    if (!this.find<HTMLInputElement>("#dossierPrivacyCheckbox")?.checked) {
      this.showFormError(t("Dossier Accept Banner"));
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    this.trigger("dossier:privacy:submit");
  }
}

export class TwoFactor extends AccessFormBase {
  override template = "dossier-auth-twofactor";

  override data() {
    // The introduction depends on the user's account, but the label below depends on whose record
    // is open. A user with relatives can therefore see the introduction for relatives together
    // with the plain label.
    const hasFamilyMembers = isParentsDossierEnabled(this.KIV) && this.KIV.getLoggedUser().getParentsIds().length > 0;
    const familyMember = getFamilyMemberName(this.KIV, this.userid);
    return {
      intro: hasFamilyMembers ? t("Dossier Intro Relatives") : t("Dossier Intro"),
      idnumberLabel: familyMember ? t("Idnumber: of relative", [familyMember]) : t("Idnumber"),
    };
  }

  protected submit(): void {
    // Finds the first empty field in this order. If both are empty, the focus goes to "legacyid".
    const missingField = ["legacyid", "idnumber"].find((name) => !this.getFieldValue(name));
    if (missingField) {
      this.showFormError(t("Dossier Fields Alert"), missingField);
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    // Only the ID number is normalized. The other number is sent as typed, apart from spaces at
    // its ends.
    const data = {
      user_idnumber: normalizeCode(this.getFieldValue("idnumber")),
      episode_legacyid: this.getFieldValue("legacyid"),
    };
    this.trigger("dossier:twofactor:submit", data);
  }
}

export class OTPVerification extends AccessFormBase {
  override template = "dossier-otp-verification";

  override data() {
    return { relative: getFamilyMemberName(this.KIV, this.userid) };
  }

  override events() {
    return {
      ...super.events(),
      "input [name=otp]": removeNonDigitsFromField,
      "click [name=otp]": () => this.field("otp")?.select(),
      "click #resend-otp-code": () => this.trigger("dossier:otp:resend"),
    };
  }

  override onShow(): void {
    super.onShow();
    focusFieldOnDesktop(this.KIV, this.field("otp"));
  }

  protected submit(): void {
    // Checks only that there is a code, not its length. The input handler above has already
    // removed other characters than digits.
    if (this.getFieldValue("otp")) this.trigger("dossier:otp:submit", this.getFieldValue("otp"));
    else this.showFormError(t("Dossier OTP Empty"), "otp");
  }

  /**
   * Focuses the code field, and clears a wrong code. Otherwise the user might type the next code behind the wrong one,
   * and the platform would count another failed attempt.
   */
  focusCodeField(isWrong: boolean): void {
    const field = this.field("otp");
    if (field && isWrong) field.value = "";
    field?.focus({ preventScroll: true });
    // Selects a code that was kept, so that typing replaces it instead of adding to it.
    field?.select();
  }
}

export class SubSession extends AccessFormBase {
  override template = "dossier-auth-subsession";

  override data() {
    return { relative: getFamilyMemberName(this.KIV, this.userid) };
  }

  override onShow(): void {
    super.onShow();
    focusFieldOnDesktop(this.KIV, this.field("password"));
  }

  protected submit(): void {
    // Reads the field directly, because getFieldValue would trim spaces that may belong to the
    // password. An empty password triggers nothing.
    const password = this.field("password")?.value;
    if (password) this.trigger("dossier:subsession:submit", { password });
  }

  /**
   * Writes into the form instead of showing an alert. The message is set as text, so markup in it
   * is not interpreted.
   */
  setError(message: string): void {
    const messageElement = this.find(".dialog-error");
    if (messageElement) messageElement.textContent = message;
  }
}

export class PrivacyPolicy extends RecordViewBase {
  override template = "dossier-privacy-policy";

  override data() {
    return { policy: getDossierPrivacyPolicy(this.KIV) };
  }
}

export class Disabled extends RecordViewBase {
  override template = "dossier-disabled";

  override onRender(): void {
    super.onRender();
    this.el.classList.add("qv-dossier--narrow");
  }

  override data() {
    // Tells the template whether the reason is this user's missing verification. canActivateRecord
    // is defined further down, which works because data() runs only after the module has loaded.
    return { externalUserNotAllowed: !canActivateRecord(this.KIV) };
  }
}

/** Returns false if the clinic requires a verified identity and this user has none. */
export const canActivateRecord = (KIV: Kiv): boolean =>
  KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "dossier", "activation");
