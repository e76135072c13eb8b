import type { Kiv } from "../../../core/kiv.ts";
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import { t } from "../../../phrases/translator.ts";
import { getUserById } from "../../../records/user-requests.ts";
import { templates, View, type ViewEvents } from "../../../screen/index.ts";
import { showModalInView } from "../../../utilities/seen-part.ts";
import { closePage } from "../ends/ends.ts";
import { goOnFromAppointment } from "../kiosk.ts";
import type { PaymentKind, PaymentModel } from "../model.ts";
import { isProviderAddress } from "../provider-address.ts";
import { PaymentProgress } from "../steps.ts";
import { checkPaymentTimeout, saveBillingInformation } from "./before-payment.ts";
import { billingFields, filledFromPlace, isBillingFormShown, suggestAddresses } from "./billing.ts";
import { leavePayment } from "./leave-payment.ts";
import { type PayData, type PayOptions, templateData } from "./template-data.ts";
import "../../../shell/dialogs/index.ts";
import "./billing_informations.hbs";
import "./billing_regions.hbs";
import "./common_condition_checkbox.hbs";
import "./delete-user-payment-dialog.hbs";
import "./dialog_payment_condition.hbs";
import "./payment-clear.hbs";
import "./payment-page.hbs";
import "./payment-proceed.hbs";
import "./payment-unknown.hbs";
import "./stored-card-line.hbs";
import "./submit_clear_buttons.hbs";
import "./summary_document_container.hbs";
import "./summary_request_container.hbs";
import "./summary_reservation_container.hbs";
import "./pay-view.css";

export type { PayData, PayOptions } from "./template-data.ts";

const summaries: Record<PaymentKind, string> = {
  reservation: "summary_reservation_container",
  document: "summary_document_container",
  request: "summary_request_container",
};

/**
 * What all providers' pages share: the summary of what is paid, the billing address, the terms, and the checks before
 * any money is taken. A provider names its template, draws it inside `{{#> payment-page}}`, and says in `submitClicked`
 * what its button does:
 *
 *     override async submitClicked() {
 *       if (await this.mayPay()) this.trigger("form:submit", this.paymentModel);
 *     }
 */
export abstract class Pay extends View {
  override behaviors = ["NestedPageBehavior"];

  /** The payment as the platform will receive it, with what the provider adds. */
  paymentModel: Partial<PaymentModel>;
  /** The template data of the last drawing. */
  serializedDataModel: PayData | undefined;
  /** Lets each payment through once; see its table. */
  readonly progress = new PaymentProgress();
  /** Set by the payment pages: whether nobody has paid in the meantime. */
  isStillDue: () => Promise<boolean> = async () => true;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: PayOptions,
  ) {
    super();
    this.paymentModel = options.payment_model;
    KIV.removeBeforeLeavingHandler();
  }

  /** The provider's button was pressed. */
  abstract submitClicked(event?: Event): unknown;

  /** Providers add their own keys to what this answers. */
  serializeData(): PayData {
    return templateData(this.KIV, this.options);
  }

  override data(): PayData {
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
      this.fill("payment_summary_container", summaries[this.options.type]);
      this.fill("dialog_payment_condition_container", "dialog_payment_condition");
      this.fill("common_condition_checkbox_container", "common_condition_checkbox");
    }
    if (isBillingFormShown(this.KIV)) this.showBillingForm();
    else this.KIV.TM.hide(this.find("#billing_information_container"));
  }

  /**
   * The way to the payment: the terms are accepted, the billing address is stored, and there is still time. False when
   * something is missing, which the patient has been told, and also for every press while a payment is under way.
   */
  protected async mayPay(): Promise<boolean> {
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
    const isDue = isSaved && !alert && (await this.isStillDue());
    // Whatever has ended the payment leads the patient on by itself.
    if (this.isDestroyed || progress.step === "done") return false;
    if (alert && alert !== "unknown") {
      progress.advance("leave");
      closePage(KIV);
      goOnFromAppointment(KIV, entity.resid ?? "", alert, () =>
        KIV.goToPrintReservation(entity.resid ?? "", options.userid ?? undefined, alert),
      );
      return false;
    }
    KIV.TM.unblockLoading();
    return isDue ? progress.advance("pass") : stop();
  }

  /** Sends the browser to the provider's own page with a form of the template, once. */
  protected handOver(form: HTMLFormElement | null, send = (ready: HTMLFormElement) => this.submitForm(ready)): void {
    if (!form || !this.leadsToProvider(form) || !this.progress.advance("handOver")) return;
    this.trigger("payment:handOver");
    send(form);
  }

  /** A form without an address would go to this very page. */
  protected leadsToProvider(form: HTMLFormElement): boolean {
    const isSafe = isProviderAddress(this.KIV, form.getAttribute("action"));
    if (!isSafe) this.KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Provider Error") });
    return isSafe;
  }

  private submitForm(form: HTMLFormElement): void {
    this.KIV.TM.blockLoading();
    HTMLFormElement.prototype.submit.call(form);
  }

  protected areTermsAccepted(): boolean {
    const isAsked = this.serializedDataModel?.enablePaymentTerm === 1;
    return !isAsked || this.find<HTMLInputElement>("#paymentConditionCheckbox")?.checked === true;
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
    if (dialog) showModalInView(dialog);
  }

  submitPaymentConditionButton(): void {
    if (!this.find<HTMLInputElement>("#paymentConditionCheckbox")?.checked) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Pay Terms Error") });
      return;
    }
    this.trigger("paymentCondition:confirm");
    this.KIV.TM.hide(this.findAll(".payment-condition"));
  }

  /** Takes the way to pay away until it is known whether the patient has paid; without an action it comes back. */
  askToLookAgain(lookAgain: (() => void) | undefined): void {
    const { KIV } = this;
    this.find(".qv-payment__unknown")?.remove();
    const pay = this.find("#payment_container");
    KIV.TM.updateVisibility(lookAgain ? { hide: [pay] } : { show: [pay] });
    if (!lookAgain) return;
    const notice = document.createElement("section");
    notice.className = "qv-card qv-stack qv-payment__unknown";
    notice.setAttribute("role", "alert");
    notice.innerHTML = templates.get("payment-unknown")?.({}) ?? "";
    notice.querySelector("button")?.addEventListener("click", lookAgain);
    pay?.before(notice);
  }

  /** Draws a template with the page's data into one of its containers, if the provider's page has it. */
  protected fill(containerId: string, template: string, data: unknown = this.serializedDataModel): void {
    const container = this.find(`#${containerId}`);
    if (container) container.innerHTML = templates.get(template)?.(data) ?? "";
  }

  private async showBillingForm(): Promise<void> {
    const { KIV } = this;
    const userid = this.options.userid ?? KIV.getLoggedUserId() ?? "";
    // Without the record the patient fills in an empty form; a payment must not fail for want of a suggestion.
    const user = (await getUserById(KIV, userid, { background: true }).catch(() => undefined)) ?? {};
    if (this.isDestroyed) return;
    const fields = billingFields(KIV, user);
    const isPicked = fields.some((field) => field.isPicked);
    if (isPicked) {
      this.fill("billing_information_regions", "billing_regions", { regions: KIV.config.get("instance")?.regions });
      const choices = this.findAll<HTMLInputElement>('#billing_information_regions [name="region"]');
      for (const choice of choices) choice.checked = choice.value === user.region;
    }
    const isOwn = String(userid) === String(KIV.getLoggedUserId());
    this.fill("billing_information_container", "billing_informations", { fields, patient: isOwn ? "" : user.fname });
    KIV.TM.show(this.find("#billing_information_container"));
    KIV.trigger("payment:billing:getuserdata");
    await suggestAddresses(KIV, (failed, place) => this.fillFromPlace(failed, place));
  }

  private fillFromPlace(failed: boolean, place?: SuggestedPlace): void {
    if (failed) return;
    const inputs = this.findAll<HTMLInputElement>("#billing_information_container [data-parts]");
    const fields = inputs.map(({ name, dataset }) => ({ name, parts: dataset.parts ?? "" }));
    const filled = filledFromPlace(fields, place?.address_components);
    for (const input of inputs) input.value = filled[input.name] ?? "";
  }
}

declare module "../../../core/kiv.ts" {
  interface AppEvents {
    /** The billing address stands on the payment page. */
    "payment:billing:getuserdata": [];
  }
}
