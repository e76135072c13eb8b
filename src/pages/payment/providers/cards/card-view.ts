import { t } from "../../../../phrases/translator.ts";
import { deleteUserPayments } from "../../../../records/payment-cards.ts";
import type { StoredPayment } from "../../../../records/user-fields.ts";
import type { ViewEvents } from "../../../../screen/index.ts";
import { View } from "../../../../screen/index.ts";
import { readVisit } from "../../../../visit/visit.ts";
import { WAY_TO_PAY } from "../../contract.ts";
import { isBillingFormShown } from "../../view/billing.ts";
import { Pay, type PayData } from "../../view/pay-view.ts";
import "./brand-icons.ts";
import "./card-editor.hbs";
import "./card-page.hbs";
import "./card-picture.hbs";
import "./payment-line.hbs";
import "./cards.css";

/** A card or an account as the page shows it. */
export type ShownPayment = Pick<StoredPayment, "type" | "card_type" | "last_four" | "account">;

/** A payment method that is charged once and not stored. It lives in the open page only. */
export interface OneTimePayment {
  /** What the platform charges by, under the provider's name for it. */
  data: Record<string, unknown>;
  shown: ShownPayment;
}

const PAYPAL = "paypal";

class RemoveCardDialog extends View {
  override template = "delete-user-payment-dialog";

  constructor(private readonly remove: () => void) {
    super();
  }

  override events(): ViewEvents {
    return { "click #deleteCardYes": () => this.remove() };
  }
}

/**
 * Pages on which a card is entered. On a payment page the patient pays with the stored card or with a new one; the
 * profile shows the same view to store a card, or to remove the one that is stored, which raises "card:removed" with what
 * to tell.
 */
export abstract class CardView extends Pay {
  override template = this.isEditor ? "card-editor" : "card-page";
  private oneTime: OneTimePayment | undefined;

  /** Begins the ids of this provider's elements. */
  protected abstract readonly provider: string;

  /** Draws the fields for a card into their place. */
  protected abstract drawForm(): void;

  protected get isEditor(): boolean {
    return !this.options.isCompletePayment;
  }

  protected get stored(): StoredPayment | undefined {
    return this.paymentModel.user_payment;
  }

  override serializeData(): PayData {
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
    this.drawForm();
    if (this.isEditor) {
      if (this.stored) this.hideFormCardPayment();
      else this.showFormCardPayment();
      return;
    }
    this.fill("submit_clear_container", "submit_clear_buttons");
    this.drawLine();
    const ready = () => this.KIV.TM.show(this.findAll(".js-card-ready"));
    // Until the billing address can be typed nobody should press the button that needs it.
    if (isBillingFormShown(this.KIV)) this.listenTo(this.KIV, "payment:billing:getuserdata", ready);
    else ready();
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
    if (!(await this.mayPay())) return;
    const { user_paymentid, ...model } = this.paymentModel;
    this.trigger("form:submit", { ...model, ...(this.oneTime ? this.oneTime.data : { user_paymentid }) });
  }

  /** The card form takes the place of everything else, and the header leads back out of it. */
  showForm(): void {
    this.KIV.trigger("showBack", true, () => this.back());
    this.switchForm(true);
    this.find(`#${this.provider}_payment_form_container`)?.focus({ preventScroll: true });
    this.KIV.TM.setScrollPosition(0);
  }

  hideForm(): void {
    this.KIV.trigger("showBack", false);
    this.switchForm(false);
    // A card that could not be stored has taken the button away, also from the card that pays without it.
    if (this.oneTime || this.stored) this.enableSubmitButton();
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

  /** A card was stored: from now on it is the one that pays. */
  refreshUserPaymentList(stored: StoredPayment): void {
    this.KIV.trigger("change:begins", WAY_TO_PAY);
    this.oneTime = undefined;
    this.paymentModel.user_payment = { ...stored, card_type: stored.card_type?.toLowerCase() };
    this.paymentModel.user_paymentid = stored.user_paymentid;
    this.drawLine();
  }

  /** Pays this bill with a card that is not kept. */
  protected payOnceWith(payment: OneTimePayment): void {
    this.KIV.trigger("change:begins", WAY_TO_PAY);
    this.oneTime = payment;
    this.drawLine();
    this.hideForm();
    this.enableSubmitButton();
  }

  /** After a refusal: what was entered for one payment is spent, and another card can be entered. */
  enterAnotherCard(): void {
    this.oneTime = undefined;
    this.drawLine();
    if (!this.stored) this.disableSubmitButton();
    this.showForm();
  }

  hideFormCardPayment(): void {
    this.KIV.TM.updateVisibility({
      show: [this.find("#user-card-payment-container")],
      hide: this.cardFields(),
    });
  }

  showFormCardPayment(): void {
    this.KIV.TM.updateVisibility({
      show: this.cardFields(),
      hide: [this.find("#user-card-payment-container")],
    });
  }

  editCard(): void {
    this.showFormCardPayment();
  }

  /** Back to the picture of the stored card, and from there to the booking that wants one, or to the profile. */
  profilePaymentFormBack(): void {
    const isPictureShown = !this.find("#user-card-payment-container")?.classList.contains("qv-hide");
    if (this.stored && !isPictureShown) this.hideFormCardPayment();
    else if (readVisit(this.KIV, "selected") !== undefined) this.KIV.goToAnchorPage();
    else this.KIV.trigger("profile:edit");
  }

  deleteCard(): void {
    this.KIV.execute("KIV:dialog:show", new RemoveCardDialog(() => this.removeStoredCard()));
  }

  private async removeStoredCard(): Promise<void> {
    const { KIV } = this;
    KIV.execute("KIV:dialog:destroy");
    KIV.TM.blockLoading();
    await deleteUserPayments(KIV, {
      about: t("Kiv Stored Card Title"),
      isShown: () => !this.isDestroyed,
      onKnown: ({ state }) => void (state === "made" && this.forgetStored()),
      show: ({ state }, alert, outcome) => {
        if (state !== "made") return outcome.tell(alert);
        this.trigger("card:removed", { ...alert, msg: t("Kiv Payment Method Remove Success") });
      },
    });
    KIV.TM.unblockLoading();
  }

  private forgetStored(): void {
    const { user_payment: _, user_paymentid: __, ...model } = this.paymentModel;
    this.paymentModel = model;
    if (!this.isDestroyed) this.showFormCardPayment();
  }

  private cardFields(): (HTMLElement | null)[] {
    return [this.find(`#${this.provider}_form`), this.find(`#${this.provider}_card_submit_container`)];
  }

  private switchForm(isOpen: boolean): void {
    const page = [
      `#${this.provider}_user_payment_container`,
      "#submit_clear_container",
      "#payment_summary_container",
      "#paymentConditionContainer",
      ...(isBillingFormShown(this.KIV) ? ["#billing_information_container"] : []),
    ].map((selector) => this.find(selector));
    const form = [this.find(`#${this.provider}_payment_form_container`)];
    this.KIV.TM.updateVisibility(isOpen ? { show: form, hide: page } : { show: page, hide: form });
  }

  private drawLine(): void {
    const shown = this.oneTime?.shown ?? this.stored;
    // Without a card the next step is to enter one.
    this.find(`#${this.provider}_user_payment_link`)?.classList.toggle("qv-payment__choice--next", !shown);
    this.fill(`${this.provider}_user_payment_list_container`, "payment-line", {
      shown,
      isAccount: shown?.type === PAYPAL,
    });
  }
}
