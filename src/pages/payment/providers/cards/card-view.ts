import type { ViewEvents } from "../../../../framework/index.ts";
import { View } from "../../../../framework/index.ts";
import { deleteUserPayments } from "../../../../records/payment-cards.ts";
import type { StoredPaymentMethod } from "../../../../records/user-fields.ts";
import { getBookingDraft } from "../../../../scheduling/booking-draft.ts";
import { t } from "../../../../translations/translator.ts";
import { PAYMENT_METHOD_ALERT_SUBJECT } from "../../provider-contract.ts";
import { isBillingFormShown } from "../../view/billing-address.ts";
import { Pay, type PaymentTemplateData } from "../../view/pay-view.ts";
import "./brand-icons.ts";
import "./card-editor.hbs";
import "./card-page.hbs";
import "./card-picture.hbs";
import "./payment-line.hbs";
import "./cards.css";

export type DisplayedPaymentMethod = Pick<StoredPaymentMethod, "type" | "card_type" | "last_four" | "account">;

/** A payment method that is used once and not stored. It exists only while the page is open. */
export interface OneTimePaymentMethod {
  /** The token that the platform charges, under the name that the provider uses. */
  data: Record<string, unknown>;
  shown: DisplayedPaymentMethod;
}

const PAYPAL = "paypal";

class RemoveCardDialog extends View {
  override template = "delete-user-payment-dialog";

  constructor(private readonly onConfirm: () => void) {
    super();
  }

  override events(): ViewEvents {
    return { "click #deleteCardYes": () => this.onConfirm() };
  }
}

/**
 * Base class of pages on which the patient enters a card. On a payment page, the patient pays with the stored card or a
 * new one. In the profile, the same view stores or deletes a card. After deleting, it triggers "card:removed" with the
 * alert to show.
 */
export abstract class CardView extends Pay {
  override template = this.isEditor ? "card-editor" : "card-page";
  private oneTimeMethod: OneTimePaymentMethod | undefined;

  /** Prefix of the ids of this provider's elements. */
  protected abstract readonly provider: string;

  protected abstract renderForm(): void;

  protected get isEditor(): boolean {
    return !this.options.isCompletePayment;
  }

  protected get stored(): StoredPaymentMethod | undefined {
    return this.paymentModel.user_payment;
  }

  override serializeData(): PaymentTemplateData {
    const data = super.serializeData();
    return {
      ...data,
      provider: this.provider,
      isCompletePayment: !this.isEditor,
      isStoredAccount: this.stored?.type === PAYPAL,
      canSaveCard: !this.isEditor && !data.hideSaveMethodCheckbox && !this.KIV.isFromKEZ111(),
    };
  }

  override events(): ViewEvents {
    return {
      'click [data-action="showForm"]': () => this.showForm(),
      'click [data-action="hideForm"]': () => this.hideForm(),
      "click #editCard": () => this.editCard(),
      "click #deleteCard": () => this.deleteCard(),
      "click #closeProfilePaymentForm": () => this.profilePaymentFormBack(),
      ...super.events(),
    };
  }

  override onRender(): void {
    super.onRender();
    this.renderForm();
    if (this.isEditor) {
      if (this.stored) this.hideFormCardPayment();
      else this.showFormCardPayment();
      return;
    }
    this.fill("submit_clear_container", "submit_clear_buttons");
    this.renderPaymentMethod();
    const showCardPage = () => this.KIV.TM.show(this.findAll(".js-card-ready"));
    // Shows the payment method and the buttons only after the billing address has loaded, because the payment needs the
    // address.
    if (isBillingFormShown(this.KIV)) this.listenTo(this.KIV, "payment:billing:getuserdata", showCardPage);
    else showCardPage();
  }

  override onShow(): void {
    const { KIV } = this;
    if (this.isEditor) {
      KIV.trigger("showBack", true, () => this.back());
    } else {
      KIV.trigger("showBack", false);
      KIV.trigger("hideBottomBar", true);
    }
  }

  override async submitClicked(): Promise<void> {
    if (!(await this.prepareForPayment())) return;
    const { user_paymentid, ...model } = this.paymentModel;
    this.trigger("form:submit", { ...model, ...(this.oneTimeMethod ? this.oneTimeMethod.data : { user_paymentid }) });
  }

  /** Opens the card form instead of the page's other content. The header's back button closes the form. */
  showForm(): void {
    this.KIV.trigger("showBack", true, () => this.back());
    this.toggleForm(true);
    this.find(`#${this.provider}_payment_form_container`)?.focus({ preventScroll: true });
    this.KIV.TM.setScrollPosition(0);
  }

  hideForm(): void {
    this.KIV.trigger("showBack", false);
    this.toggleForm(false);
    // Shows the pay button again. It was hidden after a card could not be stored, but another card can still be used.
    if (this.oneTimeMethod || this.stored) this.enableSubmitButton();
    this.find(`#${this.provider}_user_payment_link`)?.focus();
  }

  back(): void {
    if (this.isEditor) this.profilePaymentFormBack();
    else if (this.find(`#${this.provider}_payment_form_container`)?.classList.contains("qv-hide"))
      this.KIV.navigateBack();
    else this.hideForm();
  }

  enableSubmitButton(): void {
    this.KIV.TM.show(this.find("#payment_submit_container"));
  }

  disableSubmitButton(): void {
    this.KIV.TM.hide(this.find("#payment_submit_container"));
  }

  /** Uses a newly stored card for this payment. */
  refreshUserPaymentList(storedCard: StoredPaymentMethod): void {
    this.KIV.trigger("change:begins", PAYMENT_METHOD_ALERT_SUBJECT);
    this.oneTimeMethod = undefined;
    this.paymentModel.user_payment = { ...storedCard, card_type: storedCard.card_type?.toLowerCase() };
    this.paymentModel.user_paymentid = storedCard.user_paymentid;
    this.renderPaymentMethod();
  }

  /** Uses a card or PayPal account for this payment only, without storing it. */
  protected payWithOneTimeMethod(payment: OneTimePaymentMethod): void {
    this.KIV.trigger("change:begins", PAYMENT_METHOD_ALERT_SUBJECT);
    this.oneTimeMethod = payment;
    this.renderPaymentMethod();
    this.hideForm();
    this.enableSubmitButton();
  }

  /** Opens the form for another card after a refusal, because a one-time token cannot be used again. */
  enterAnotherCard(): void {
    this.oneTimeMethod = undefined;
    this.renderPaymentMethod();
    if (!this.stored) this.disableSubmitButton();
    this.showForm();
  }

  hideFormCardPayment(): void {
    this.KIV.TM.updateVisibility({
      show: [this.find("#user-card-payment-container")],
      hide: this.getCardFormElements(),
    });
  }

  showFormCardPayment(): void {
    this.KIV.TM.updateVisibility({
      show: this.getCardFormElements(),
      hide: [this.find("#user-card-payment-container")],
    });
  }

  editCard(): void {
    this.showFormCardPayment();
  }

  /**
   * Closes the card form and shows the stored card. If there is no stored card, or it is already shown, returns to the
   * booking or to the profile.
   */
  profilePaymentFormBack(): void {
    const isPictureShown = !this.find("#user-card-payment-container")?.classList.contains("qv-hide");
    if (this.stored && !isPictureShown) this.hideFormCardPayment();
    else if (getBookingDraft(this.KIV, "interruptedBookingSlot") !== undefined) this.KIV.goToAnchorPage();
    else this.KIV.trigger("profile:edit");
  }

  deleteCard(): void {
    this.KIV.execute("KIV:dialog:show", new RemoveCardDialog(() => this.deleteStoredCard()));
  }

  private async deleteStoredCard(): Promise<void> {
    const { KIV } = this;
    KIV.execute("KIV:dialog:destroy");
    KIV.TM.blockLoading();
    await deleteUserPayments(KIV, {
      subjectName: t("Kiv Stored Card Title"),
      isShown: () => !this.isDestroyed,
      onOutcomeKnown: ({ state }) => void (state === "made" && this.removeCardFromPage()),
      show: ({ state }, alert, requestContext) => {
        if (state !== "made") return requestContext.notify(alert);
        this.trigger("card:removed", { ...alert, msg: t("Kiv Payment Method Remove Success") });
      },
    });
    KIV.TM.unblockLoading();
  }

  private removeCardFromPage(): void {
    const { user_payment: _, user_paymentid: __, ...model } = this.paymentModel;
    this.paymentModel = model;
    if (!this.isDestroyed) this.showFormCardPayment();
  }

  private getCardFormElements(): (HTMLElement | null)[] {
    return [this.find(`#${this.provider}_form`), this.find(`#${this.provider}_card_submit_container`)];
  }

  private toggleForm(isOpen: boolean): void {
    const page = [
      `#${this.provider}_user_payment_container`,
      "#submit_clear_container",
      "#payment_summary_container",
      "#paymentConditionContainer",
      ...(isBillingFormShown(this.KIV) ? ["#billing_information_container"] : []),
    ].map((selector) => this.find(selector));
    const formElements = [this.find(`#${this.provider}_payment_form_container`)];
    this.KIV.TM.updateVisibility(isOpen ? { show: formElements, hide: page } : { show: page, hide: formElements });
  }

  private renderPaymentMethod(): void {
    const displayedMethod = this.oneTimeMethod?.shown ?? this.stored;
    // Highlights the link to the card form if there is no card yet.
    this.find(`#${this.provider}_user_payment_link`)?.classList.toggle("qv-payment__choice--next", !displayedMethod);
    this.fill(`${this.provider}_user_payment_list_container`, "payment-line", {
      shown: displayedMethod,
      isAccount: displayedMethod?.type === PAYPAL,
    });
  }
}
