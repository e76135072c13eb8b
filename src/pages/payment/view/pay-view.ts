import type { Kiv } from "../../../core/kiv.ts";
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import { templates, View, type ViewEvents } from "../../../framework/index.ts";
import { getUserById } from "../../../records/user-requests.ts";
import { t } from "../../../translations/translator.ts";
import { showModalInVisibleArea } from "../../../utilities/visible-area.ts";
import { openKioskEndOrDefaultPage } from "../kiosk-end-page.ts";
import { isSafeExternalUrl } from "../payment-method-script.ts";
import { PaymentProgress } from "../payment-progress.ts";
import type { PaymentKind, PaymentModel } from "../payment-types.ts";
import { removePaymentPageFromHistory } from "../result-handlers/result-handlers.ts";
import {
  convertSuggestedAddress,
  createBillingFormFields,
  enableAddressSuggestions,
  isBillingFormShown,
} from "./billing-address.ts";
import { leavePayment } from "./leave-payment.ts";
import { checkPaymentTimeout, saveBillingInformation } from "./payment-checks.ts";
import { getPaymentTemplateData, type PaymentTemplateData, type PaymentViewOptions } from "./template-data.ts";
import "../../../shell/dialogs/index.ts";
import "./billing_informations.hbs";
import "./billing_regions.hbs";
import "./common_condition_checkbox.hbs";
import "./delete-user-payment-dialog.hbs";
import "./dialog_payment_condition.hbs";
import "./pay-later-button.hbs";
import "./payment-page.hbs";
import "./payment-submit-section.hbs";
import "./payment-unknown.hbs";
import "./stored-card-line.hbs";
import "./submit_clear_buttons.hbs";
import "./summary_document_container.hbs";
import "./summary_request_container.hbs";
import "./summary_reservation_container.hbs";
import "./pay-view.css";

export type { PaymentTemplateData, PaymentViewOptions } from "./template-data.ts";

const SUMMARY_TEMPLATES: Record<PaymentKind, string> = {
  reservation: "summary_reservation_container",
  document: "summary_document_container",
  request: "summary_request_container",
};

/**
 * Base class of all providers' payment pages. It contains the summary, the billing address, the terms, and the checks
 * before a payment. A provider sets its template, which uses `{{#> payment-page}}`, and implements `submitClicked` for
 * its pay button. The simplest way is `if (await this.prepareForPayment()) this.trigger("form:submit",
 * this.paymentModel);`.
 */
export abstract class Pay extends View {
  override behaviorNames = ["NestedPageBehavior"];

  /** The payment data that the platform receives, including the provider's fields. */
  paymentModel: Partial<PaymentModel>;
  /** The template data of the last rendering. */
  serializedDataModel: PaymentTemplateData | undefined;
  /** Prevents double payments. See the table in `payment-progress.ts`. */
  readonly progress = new PaymentProgress();
  /** Returns whether the record can still be paid. `showPaymentView` replaces this default function. */
  checkStillPayable: () => Promise<boolean> = async () => true;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: PaymentViewOptions,
  ) {
    super();
    this.paymentModel = options.payment_model;
    KIV.removeBeforeLeavingHandler();
  }

  abstract submitClicked(event?: Event): unknown;

  /** Returns the template data. Providers add their own fields. */
  serializeData(): PaymentTemplateData {
    return getPaymentTemplateData(this.KIV, this.options);
  }

  override data(): PaymentTemplateData {
    this.serializedDataModel = this.serializeData();
    return this.serializedDataModel;
  }

  override events(): ViewEvents {
    return {
      'click [kivselector="clearPayment"]': (_event, control) => this.clearPayment(control),
      'click [kivselector="submitPaymentButton"]': (event) => this.submitClicked(event),
      "click #paymentCondition": (event) => {
        event.preventDefault();
        this.viewPaymentCondition();
      },
      "click #proceedPaymentCondition": () => this.submitPaymentConditionButton(),
      "click #paymentConditionCheckbox": (_event, box) => {
        if ((box as HTMLInputElement).checked) this.KIV.execute("KIV:clearAlert");
      },
      "click .js-goBackToSummary": (event) => {
        event.preventDefault();
        this.KIV.goToAnchorPage();
      },
    };
  }

  override onRender(): void {
    if (this.KIV.isAuthModeEnabled()) this.KIV.TM.hide("#changeSearch");
    if (this.options.isCompletePayment && this.options.type) {
      this.fill("payment_summary_container", SUMMARY_TEMPLATES[this.options.type]);
      this.fill("dialog_payment_condition_container", "dialog_payment_condition");
      this.fill("common_condition_checkbox_container", "common_condition_checkbox");
    }
    if (isBillingFormShown(this.KIV)) this.showBillingForm();
    else this.KIV.TM.hide(this.find("#billing_information_container"));
  }

  /**
   * Runs the checks before a payment: accepted terms, saved billing address, enough time, and a record that can still
   * be paid. Returns false if one of them fails. The patient then sees an alert or another page. Also returns false for
   * every tap while a payment is running.
   */
  protected async prepareForPayment(): Promise<boolean> {
    const { KIV, progress, options } = this;
    if (!progress.advance("press")) return false;
    const stop = () => {
      progress.advance("stop");
      return false;
    };
    if (!this.areTermsAccepted()) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("Pay Terms Error") });
      return stop();
    }
    KIV.TM.blockLoading();
    const entity = options.model ?? {};
    const isSaved = await saveBillingInformation(KIV, options.userid);
    const alert = isSaved && !this.isDestroyed ? await checkPaymentTimeout(KIV, options.type, entity) : null;
    const isStillPayable = isSaved && !alert && (await this.checkStillPayable());
    // Does nothing if another page is already opening.
    if (this.isDestroyed || progress.step === "done") return false;
    if (alert && alert !== "unknown") {
      progress.advance("leave");
      removePaymentPageFromHistory(KIV);
      openKioskEndOrDefaultPage(KIV, entity.resid ?? "", alert, () =>
        KIV.goToPrintReservation(entity.resid ?? "", options.userid ?? undefined, alert),
      );
      return false;
    }
    KIV.TM.unblockLoading();
    return isStillPayable ? progress.advance("pass") : stop();
  }

  /** Submits a form that opens the provider's own page. Does nothing if the page has already submitted a payment. */
  protected openProviderPage(form: HTMLFormElement | null): void {
    if (!form || !this.checkProviderUrl(form) || !this.progress.advance("openProvider")) return;
    this.trigger("payment:handOver");
    this.submitForm(form);
  }

  /**
   * Returns whether the form has a safe URL, and otherwise shows an alert. A form without a URL would be sent to the
   * current page.
   */
  protected checkProviderUrl(form: HTMLFormElement): boolean {
    const isSafe = isSafeExternalUrl(this.KIV, form.getAttribute("action"));
    if (!isSafe) this.KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Provider Error") });
    return isSafe;
  }

  protected submitForm(form: HTMLFormElement): void {
    this.KIV.TM.blockLoading();
    HTMLFormElement.prototype.submit.call(form);
  }

  protected areTermsAccepted(): boolean {
    const areTermsRequired = this.serializedDataModel?.enablePaymentTerm === 1;
    return !areTermsRequired || this.find<HTMLInputElement>("#paymentConditionCheckbox")?.checked === true;
  }

  startRightPaymentMethod(): void {
    this.submitClicked();
  }

  clearPayment(control?: HTMLElement): void {
    leavePayment(this.KIV, this.options, this.paymentModel, control?.dataset.defaultPage);
  }

  viewPaymentCondition(): void {
    const dialog = this.find<HTMLDialogElement>("#paymentConditionModal");
    dialog?.addEventListener("close", () => dialog.querySelector(".qv-js-scrollable-modal")?.scrollTo(0, 0), {
      once: true,
    });
    if (dialog) showModalInVisibleArea(dialog);
  }

  submitPaymentConditionButton(): void {
    if (!this.find<HTMLInputElement>("#paymentConditionCheckbox")?.checked) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Pay Terms Error") });
      return;
    }
    this.trigger("paymentCondition:confirm");
    this.KIV.TM.hide(this.findAll(".payment-condition"));
  }

  /**
   * Hides the payment form and shows a notice with a "check again" button, while it is unknown whether the patient has
   * paid. Pass undefined to remove the notice and show the form again.
   */
  toggleCheckAgainNotice(onCheckAgain: (() => void) | undefined): void {
    const { KIV } = this;
    this.find(".qv-payment__unknown")?.remove();
    const paymentElement = this.find("#payment_container");
    KIV.TM.updateVisibility(onCheckAgain ? { hide: [paymentElement] } : { show: [paymentElement] });
    if (!onCheckAgain) return;
    const noticeElement = document.createElement("section");
    noticeElement.className = "qv-card qv-stack qv-payment__unknown";
    noticeElement.setAttribute("role", "alert");
    noticeElement.innerHTML = templates.get("payment-unknown")?.({}) ?? "";
    noticeElement.querySelector("button")?.addEventListener("click", onCheckAgain);
    paymentElement?.before(noticeElement);
  }

  /**
   * Renders a template into one of the page's containers. Does nothing if the provider's page does not have the
   * container.
   */
  protected fill(containerId: string, template: string, data: unknown = this.serializedDataModel): void {
    const container = this.find(`#${containerId}`);
    if (container) container.innerHTML = templates.get(template)?.(data) ?? "";
  }

  private async showBillingForm(): Promise<void> {
    const { KIV } = this;
    const userid = this.options.userid ?? KIV.getLoggedUserId() ?? "";
    // Shows an empty form if the patient's record cannot be loaded, so that the patient can still pay.
    const user = (await getUserById(KIV, userid, { background: true }).catch(() => undefined)) ?? {};
    if (this.isDestroyed) return;
    const fields = createBillingFormFields(KIV, user);
    const hasRegionList = fields.some((field) => field.isPicked);
    if (hasRegionList) {
      this.fill("billing_information_regions", "billing_regions", { regions: KIV.config.get("instance")?.regions });
      const regionInputs = this.findAll<HTMLInputElement>('#billing_information_regions [name="region"]');
      for (const regionInput of regionInputs) regionInput.checked = regionInput.value === user.region;
    }
    const isOwnPayment = String(userid) === String(KIV.getLoggedUserId());
    this.fill("billing_information_container", "billing_informations", {
      fields,
      patient: isOwnPayment ? "" : user.fname,
    });
    KIV.TM.show(this.find("#billing_information_container"));
    KIV.trigger("payment:billing:getuserdata");
    await enableAddressSuggestions(KIV, (failed, place) => this.fillAddressFields(failed, place));
  }

  private fillAddressFields(failed: boolean, place?: SuggestedPlace): void {
    if (failed) return;
    const inputs = this.findAll<HTMLInputElement>("#billing_information_container [data-parts]");
    const fields = inputs.map(({ name, dataset }) => ({ name, parts: dataset.parts ?? "" }));
    const values = convertSuggestedAddress(fields, place?.address_components);
    for (const input of inputs) input.value = values[input.name] ?? "";
  }
}

declare module "../../../core/kiv.ts" {
  interface KivEventMap {
    /** The billing address form is shown on the payment page. */
    "payment:billing:getuserdata": [];
  }
}
