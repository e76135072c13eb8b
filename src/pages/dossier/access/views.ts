import type { Kiv } from "../../../core/kiv.ts";
import { focusFirstField } from "../../../health-record/first-field.ts";
import { relativeName } from "../../../health-record/outcomes.ts";
import { getDossierPrivacyPolicy, isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { t } from "../../../phrases/translator.ts";
import { plainCode } from "../../../utilities/text.ts";
import { routes } from "../app.ts";
import { keepDigits, RecordView } from "../record-view.ts";
import "./dossier-auth-privacy.hbs";
import "./dossier-auth-subsession.hbs";
import "./dossier-auth-twofactor.hbs";
import "./dossier-disabled.hbs";
import "./dossier-otp-verification.hbs";
import "./dossier-privacy-policy.hbs";

/** A form of the way into a record. While its answer is awaited it cannot be sent again. */
abstract class AccessForm extends RecordView {
  protected abstract submit(): void;

  override onRender(): void {
    super.onRender();
    this.el.classList.add("qv-dossier--narrow");
  }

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

  /** The typed text; an empty field is named to the person. */
  protected read(name: string): string {
    return this.field(name)?.value.trim() ?? "";
  }

  protected refuse(msg: string, name?: string): void {
    this.KIV.execute("KIV:alert:danger", { msg });
    if (name) this.field(name)?.focus({ preventScroll: true });
  }
}

export class Privacy extends AccessForm {
  override template = "dossier-auth-privacy";

  override data() {
    return { policyRoute: routes.privacyPolicy(this.userid) };
  }

  override events() {
    return {
      ...super.events(),
      "change #dossierPrivacyCheckbox": () => this.KIV.execute("KIV:clearAlert"),
    };
  }

  protected submit(): void {
    if (!this.find<HTMLInputElement>("#dossierPrivacyCheckbox")?.checked) {
      this.refuse(t("Dossier Accept Banner"));
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    this.trigger("dossier:privacy:submit");
  }
}

export class TwoFactor extends AccessForm {
  override template = "dossier-auth-twofactor";

  override data() {
    const hasRelatives = isParentsDossierEnabled(this.KIV) && this.KIV.getLoggedUser().getParentsIds().length > 0;
    const relative = relativeName(this.KIV, this.userid);
    return {
      intro: hasRelatives ? t("Dossier Intro Relatives") : t("Dossier Intro"),
      idnumberLabel: relative ? t("Idnumber: of relative", [relative]) : t("Idnumber"),
    };
  }

  protected submit(): void {
    const missing = ["legacyid", "idnumber"].find((name) => !this.read(name));
    if (missing) {
      this.refuse(t("Dossier Fields Alert"), missing);
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    const data = { user_idnumber: plainCode(this.read("idnumber")), episode_legacyid: this.read("legacyid") };
    this.trigger("dossier:twofactor:submit", data);
  }
}

export class OTPVerification extends AccessForm {
  override template = "dossier-otp-verification";

  override data() {
    return { relative: relativeName(this.KIV, this.userid) };
  }

  override events() {
    return {
      ...super.events(),
      "input [name=otp]": keepDigits,
      "click [name=otp]": () => this.field("otp")?.select(),
      "click #resend-otp-code": () => this.trigger("dossier:otp:resend"),
    };
  }

  override onShow(): void {
    super.onShow();
    focusFirstField(this.KIV, this.field("otp"));
  }

  protected submit(): void {
    if (this.read("otp")) this.trigger("dossier:otp:submit", this.read("otp"));
    else this.refuse(t("Dossier OTP Empty"), "otp");
  }

  /** The next code takes the place of what stays there: typed behind it, it would go along, and cost an attempt. */
  tryAgain(isWrong: boolean): void {
    const field = this.field("otp");
    if (field && isWrong) field.value = "";
    field?.focus({ preventScroll: true });
    field?.select();
  }
}

export class SubSession extends AccessForm {
  override template = "dossier-auth-subsession";

  override data() {
    return { relative: relativeName(this.KIV, this.userid) };
  }

  override onShow(): void {
    super.onShow();
    focusFirstField(this.KIV, this.field("password"));
  }

  protected submit(): void {
    const password = this.field("password")?.value;
    if (password) this.trigger("dossier:subsession:submit", { password });
  }

  setError(message: string): void {
    const line = this.find(".dialog-error");
    if (line) line.textContent = message;
  }
}

export class PrivacyPolicy extends RecordView {
  override template = "dossier-privacy-policy";

  override data() {
    return { policy: getDossierPrivacyPolicy(this.KIV) };
  }
}

export class Disabled extends RecordView {
  override template = "dossier-disabled";

  override onRender(): void {
    super.onRender();
    this.el.classList.add("qv-dossier--narrow");
  }

  override data() {
    return { externalUserNotAllowed: !mayHaveRecord(this.KIV) };
  }
}

/** Some clinics check a person's identity before they show a record. */
export const mayHaveRecord = (KIV: Kiv): boolean =>
  KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "dossier", "activation");
