import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute, goBackToList, returnsToSlots } from "../../../core/navigation/return-route.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { getLinkHome } from "../../../core/session/link-session.ts";
import { deleteDraft, MEMORY_ONLY_DRAFT_PREFIX, saveDraft } from "../../../core/storage/drafts.ts";
import { templates, View } from "../../../framework/index.ts";
import { linkErrorToField } from "../../../shell/form-errors.ts";
import { showSanitizedMarkup } from "../../../shell/show-sanitized-markup.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { validator } from "../../../utilities/validator.ts";
import { normalizeUsername } from "../normalize-username.ts";
import { createExternalSignInEvents } from "../single-sign-on/external-sign-in-events.ts";
import { getSignInTemplateData, type SignInParameters } from "./sign-in-template-data.ts";
import "../../../shell/common/back-button.hbs";
import "./login-form.hbs";
import "./login-form-mobile.hbs";
import "./sign-in-form.hbs";
import "./sign-in-register.hbs";
import "./sign-in.css";

/**
 * Storage key of the typed username. The username is only kept in memory, except while the app restarts in another
 * language.
 */
export const USERNAME_DRAFT_STORAGE_KEY = `${MEMORY_ONLY_DRAFT_PREFIX}sign-in`;

export type SentPasswordModule = typeof import("../sent-password/sent-password.ts");

const EXCEPTIONS_WITH_PLATFORM_MESSAGE = [
  "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS",
  "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR",
];

class SignInView extends View {
  override behaviorNames = ["CommonBehavior"];

  constructor(
    private readonly KIV: Kiv,
    private readonly parameters: SignInParameters,
    /** Code that shows messages about a new password. Loaded only if one was requested. */
    private readonly sentPassword?: SentPasswordModule,
  ) {
    super();
    this.on("form:data:invalid", (response: ResponseEnvelope) => this.onFormDataInvalid(response));
    this.on("destroy", () => deleteDraft(KIV, USERNAME_DRAFT_STORAGE_KEY));
  }

  override render() {
    const clinicTemplate = `${this.KIV.getDbName()}_login-form`;
    this.template = templates.has(clinicTemplate) && !this.parameters.forced ? clinicTemplate : "login-form";
    return super.render();
  }

  override data() {
    const { KIV, parameters, sentPassword } = this;
    return {
      ...getSignInTemplateData(KIV, parameters),
      hasBackButton: this.hasBackButton,
      ...sentPassword?.getSentPasswordTemplateData(KIV, parameters),
    };
  }

  override events() {
    const { KIV } = this;
    return {
      ...createExternalSignInEvents(KIV, this),
      ...this.sentPassword?.createSentPasswordEvents(KIV, this, this.parameters),
      "submit form": (event: Event) => {
        event.preventDefault();
        this.submit(event.target as HTMLFormElement);
      },
      "click .forgot-trigger": (event: Event) => {
        event.preventDefault();
        this.runIfMessagingEnabled(() => {
          this.saveUsernameForReturn();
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
        this.runIfMessagingEnabled(() => KIV.changePage(dataset.targetPage, dataset.targetHash));
      },
      "input #inputUserAddress": () => this.saveUsernameDraft(this.userField?.value),
      "paste #inputUserAddress": (event: Event) => {
        if (KIV.config.isMobileApp()) event.preventDefault();
      },
    };
  }

  override onShow() {
    const { KIV } = this;
    const { status, fromRegister, phone } = this.parameters;
    if (status === "duplicates") this.sentPassword?.showPasswordContactCorrectionDialog(KIV, fromRegister, true);
    this.saveUsernameDraft(phone);
    this.focusFirstField();
    if (this.hasBackButton) KIV.trigger("showBack", true, () => this.goBack());
    else KIV.trigger("showBack", false);
  }

  /**
   * True if the user can go back: from a booking to the slots, or after the sign-in by a link, because such users may
   * have no password.
   */
  private get hasBackButton(): boolean {
    return this.KIV.isLoggedIn() || returnsToSlots(this.KIV);
  }

  /**
   * Leaves the page without a sign-in. If a link has signed the user in, opens the start page for that link. Otherwise
   * returns to the slots or the search. Does not return to the booking summary, because the summary would only open
   * this page again.
   */
  private goBack(): void {
    const { KIV } = this;
    if (KIV.isLoggedIn()) {
      // Opens the start page for the link, because the previous history entry may be a payment provider's page.
      const home = getLinkHome(KIV);
      if (home) KIV.changePage(home.page, home.route);
      else KIV.navigateBack();
      return;
    }
    if (goBackToList(KIV)) return;
    const { route } = getReturnRoute(KIV);
    const [slotsRoute] = route.split("/summary");
    const [searchRoute = null] = /query\/[^/]+/.exec(route) ?? [];
    const isRequest = /^(availabilities\/)?deferred\b/.test(route);
    if (isRequest) KIV.changePage("search", searchRoute);
    else KIV.changePage("availabilities", slotsRoute);
  }

  /**
   * Moves the focus to the first empty field. Does nothing on touch screens, where the keyboard would cover the page,
   * and in a frame, where the parent page keeps the focus.
   */
  private focusFirstField(): void {
    const { config } = this.KIV;
    if (config.isMobile() || config.isInIFrame() || !window.matchMedia?.("(hover: hover)").matches) return;
    const field = this.userField?.value ? this.find("#inputUserPassword") : this.userField;
    field?.focus({ preventScroll: true });
  }

  private get userField() {
    return this.find<HTMLInputElement>("#inputUserAddress");
  }

  private saveUsernameDraft(name = ""): void {
    saveDraft(this.KIV, USERNAME_DRAFT_STORAGE_KEY, { name });
  }

  /**
   * Saves the username for a user who returns to this page. Does nothing on a kiosk, where the next visitor could read
   * the username.
   */
  private saveUsernameForReturn(): void {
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
    // Normalizes the username, because phone keyboards add a blank after a completed word.
    this.trigger("form:submit", { ...data, user: normalizeUsername(data.user ?? "") });
  }

  private onFormDataInvalid({ exception = "", msg = "", return: userid }: ResponseEnvelope): void {
    const { KIV } = this;
    if (exception === "VELQUIN_PASSWORD_EXPIRED") {
      this.saveUsernameForReturn();
      KIV.changePage("profile", `profile/renew-password/${encodePathSegment(userid)}`);
      return;
    }
    const hasOwnMessage = EXCEPTIONS_WITH_PLATFORM_MESSAGE.includes(exception);
    if (hasOwnMessage) showSanitizedMarkup(this.find("#login-alert-div-custom-text"), msg).catch(KIV.log);
    const alertId = hasOwnMessage ? "login-alert-div-custom" : "login-alert-div";
    const alertElement = this.find("#login-alert-div");
    if (alertElement) {
      const lacksCountryCode = validator.lacksCountryCode(this.userField?.value ?? "");
      alertElement.textContent = [t("Incorrect login"), lacksCountryCode && t("Kiv Number From Abroad")]
        .filter(Boolean)
        .join(" ");
    }
    KIV.TM.hide(this.findAll("#login-alert-div, #login-alert-div-custom"));
    KIV.TM.show(this.find(`#${alertId}`));
    for (const field of this.findAll('[name="user"], [name="password"]')) linkErrorToField(field, alertId);
    const password = this.find<HTMLInputElement>("#inputUserPassword");
    // Clears the password only on a kiosk. Elsewhere the user can correct a typing error.
    if (password && KIV.isKioskKiv()) password.value = "";
    // Restores the focus that the loading mask has taken, then scrolls up to the error message.
    password?.focus({ preventScroll: true });
    KIV.TM.scrollTo(0, 0);
  }

  private runIfMessagingEnabled(action: () => void): void {
    if (this.KIV.config.isSettingOn("notify")) action();
    else this.KIV.execute("KIV:alert", { type: "warning", msg: t("Memo Off Register And Forgot Disabled") });
  }
}

export const createSignInView = (KIV: Kiv, parameters: SignInParameters, sentPassword?: SentPasswordModule) =>
  new SignInView(KIV, parameters, sentPassword);
