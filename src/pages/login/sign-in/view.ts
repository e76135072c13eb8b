import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { forgetDraft, keepDraft, UNWRITTEN } from "../../../core/memory/drafts.ts";
import { bookingWaits, goBackToList, wayBack } from "../../../core/navigation/way-back.ts";
import { homeOfLink } from "../../../core/session/link-session.ts";
import { t } from "../../../phrases/translator.ts";
import { templates, View } from "../../../screen/index.ts";
import { tieError } from "../../../shell/form-errors.ts";
import { showMarkup } from "../../../shell/show-markup.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { validator } from "../../../utilities/validator.ts";
import { signInName } from "../sign-in-name.ts";
import { signOnEvents } from "../single-sign-on/controls.ts";
import { type SignInParameters, signInContext } from "./context.ts";
import "../../../shell/common/way-back.hbs";
import "./login-form.hbs";
import "./login-form-mobile.hbs";
import "./sign-in-form.hbs";
import "./sign-in-register.hbs";
import "./sign-in.css";

/** Lasts as long as the page, and through a new start of the app, as for another language. */
export const DRAFT = `${UNWRITTEN}sign-in`;

export type SentPassword = typeof import("../sent-password/controls.ts");

/** Refusals whose reason the platform words itself. */
const EXPLAINED_REFUSALS = ["VELQUIN_CONNECTION_BLOCKING_CREDENTIALS", "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR"];

class SignInView extends View {
  override behaviors = ["CommonBehavior"];

  constructor(
    private readonly KIV: Kiv,
    private readonly parameters: SignInParameters,
    /** Tells what has become of a new password, where one was asked for. */
    private readonly sentPassword?: SentPassword,
  ) {
    super();
    this.on("form:data:invalid", (answer: ResponseEnvelope) => this.onFormDataInvalid(answer));
    this.on("destroy", () => forgetDraft(KIV, DRAFT));
  }

  override render() {
    const ownForm = `${this.KIV.getDbName()}_login-form`;
    this.template = templates.has(ownForm) && !this.parameters.forced ? ownForm : "login-form";
    return super.render();
  }

  override data() {
    const { KIV, parameters, sentPassword } = this;
    return {
      ...signInContext(KIV, parameters),
      hasWayBack: this.hasWayBack,
      ...sentPassword?.sentPasswordContext(KIV, parameters),
    };
  }

  override events() {
    const { KIV } = this;
    return {
      ...signOnEvents(KIV, this),
      ...this.sentPassword?.sentPasswordEvents(KIV, this, this.parameters),
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submit(event.target as HTMLFormElement);
      },
      "click .forgot-trigger": (event: Event) => {
        event.preventDefault();
        this.whenMessagesWork(() => {
          this.keepName();
          KIV.trigger("login:forgot", { username: this.userField?.value ?? "" });
        });
      },
      "click .js-back": () => this.goBack(),
      "click .js-forget-relative": () => {
        KIV.localStorage.unset("familyToAdd");
        KIV.forceNavigate(KIV.getCurrentRoute() ?? "login");
      },
      "click .js-GoToPage": (event: Event, { dataset }: HTMLElement) => {
        event.preventDefault();
        this.whenMessagesWork(() => KIV.changePage(dataset.targetPage, dataset.targetHash));
      },
      "input #inputUserAddress": () => this.keepTyped(this.userField?.value),
      "paste #inputUserAddress": (event: Event) => {
        if (KIV.config.isMobileApp()) event.preventDefault();
      },
    };
  }

  override onShow() {
    const { KIV } = this;
    const { status, fromRegister, phone } = this.parameters;
    if (status === "duplicates") this.sentPassword?.askForOtherAddress(KIV, fromRegister, true);
    this.keepTyped(phone);
    this.beginTyping();
    if (this.hasWayBack) KIV.trigger("showBack", true, () => this.goBack());
    else KIV.trigger("showBack", false);
  }

  /** Whom a link has signed in may have no password, and goes on with what it is for. */
  private get hasWayBack(): boolean {
    return this.KIV.isLoggedIn() || bookingWaits(this.KIV);
  }

  /** To the slots, or the search: the summary, or the request, is what asked for the sign-in and would only ask again. */
  private goBack(): void {
    const { KIV } = this;
    if (KIV.isLoggedIn()) {
      // Behind this page may stand that of a payment provider.
      const home = homeOfLink(KIV);
      if (home) KIV.changePage(home.page, home.route);
      else KIV.navigateBack();
      return;
    }
    if (goBackToList(KIV)) return;
    const { route } = wayBack(KIV);
    const [slots] = route.split("/summary");
    const [search = null] = /query\/[^/]+/.exec(route) ?? [];
    const isRequest = /^(availabilities\/)?deferred\b/.test(route);
    if (isRequest) KIV.changePage("search", search);
    else KIV.changePage("availabilities", slots);
  }

  /** On a touched screen a keyboard would cover the page, and in a frame the focus belongs to the page around it. */
  private beginTyping(): void {
    const { config } = this.KIV;
    if (config.isMobile() || config.isInIFrame() || !window.matchMedia?.("(hover: hover)").matches) return;
    const field = this.userField?.value ? this.find("#inputUserPassword") : this.userField;
    field?.focus({ preventScroll: true });
  }

  private get userField() {
    return this.find<HTMLInputElement>("#inputUserAddress");
  }

  private keepTyped(name = ""): void {
    keepDraft(this.KIV, DRAFT, { name });
  }

  /** For the way back from a step that begins here; not for the next person. */
  private keepName(): void {
    const { KIV, userField } = this;
    if (KIV.isKioskKiv()) return;
    const { fromRegister } = this.parameters;
    KIV.localStorage.set("forgotPasswordOptions", { phone: userField?.value, fromRegister });
  }

  private submit(form: HTMLFormElement): void {
    const { KIV } = this;
    const data = Object.fromEntries(new FormData(form)) as Record<string, string>;
    KIV.TM.clearFormErrors(form);
    const missing = ["user", "password"].filter((name) => !data[name]?.trim());
    if (missing.length > 0) {
      KIV.execute("KIV:alert:danger", { msg: t("Empty Credentials Alert") });
      for (const name of missing) KIV.TM.markError(name, t(`Login Missing ${name}`), form);
      this.find(`[name="${missing[0]}"]`)?.focus({ preventScroll: true });
      return;
    }
    KIV.execute("KIV:clearAlert");
    // Phones put a blank behind a word that they complete.
    this.trigger("form:submit", { ...data, user: signInName(data.user ?? "") });
  }

  private onFormDataInvalid({ exception = "", msg = "", return: userid }: ResponseEnvelope): void {
    const { KIV } = this;
    if (exception === "VELQUIN_PASSWORD_EXPIRED") {
      this.keepName();
      KIV.changePage("profile", `profile/renew-password/${pathSegment(userid)}`);
      return;
    }
    const isExplained = EXPLAINED_REFUSALS.includes(exception);
    if (isExplained) showMarkup(this.find("#login-alert-div-custom-text"), msg).catch(KIV.log);
    const shown = isExplained ? "login-alert-div-custom" : "login-alert-div";
    const refusal = this.find("#login-alert-div");
    if (refusal) {
      const isNumber = validator.lacksCountryCode(this.userField?.value ?? "");
      refusal.textContent = [t("Incorrect login"), isNumber && t("Kiv Number From Abroad")].filter(Boolean).join(" ");
    }
    KIV.TM.hide(this.findAll("#login-alert-div, #login-alert-div-custom"));
    KIV.TM.show(this.find(`#${shown}`));
    for (const field of this.findAll('[name="user"], [name="password"]')) tieError(field, shown);
    const password = this.find<HTMLInputElement>("#inputUserPassword");
    // It may be right but for a letter, and somebody else may be next.
    if (password && KIV.isKioskKiv()) password.value = "";
    // The loading mask has taken the focus away. The reason stands above the form, which is long where letters are large.
    password?.focus({ preventScroll: true });
    KIV.TM.scrollTo(0, 0);
  }

  private whenMessagesWork(action: () => void): void {
    if (this.KIV.config.isSettingOn("notify")) action();
    else this.KIV.execute("KIV:alert", { type: "warning", msg: t("Memo Off Register And Forgot Disabled") });
  }
}

export const signInView = (KIV: Kiv, parameters: SignInParameters, sentPassword?: SentPassword) =>
  new SignInView(KIV, parameters, sentPassword);
