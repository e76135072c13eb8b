import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import { WAY_TO_PAY } from "../../contract.ts";
import type { PaymentData } from "../../model.ts";
import type { PayData, PayOptions } from "../../view/pay-view.ts";
import { CardView } from "../cards/card-view.ts";
import { namedFields } from "../cards/named-fields.ts";
import { CardFields, type EnteredCard } from "./card-fields.ts";
import { showPaypalButton } from "./paypal.ts";
import "../cards/card_submit.hbs";
import "./braintree_form.hbs";

interface CardSettings {
  braintree_client_token?: string;
  payment_data?: PaymentData;
}

const PAYPAL = "paypal";

/** Cards, and PayPal accounts where the clinic takes them, through the card service's own fields. */
export class BraintreeView extends CardView {
  protected readonly provider = "braintree";
  private fields: CardFields | undefined;

  constructor(
    KIV: Kiv,
    options: PayOptions,
    /** Asks the holder's bank about every card that is entered. */
    private readonly isVerified: boolean,
  ) {
    super(KIV, options);
  }

  override serializeData(): PayData {
    const isAccount = this.stored?.type === PAYPAL;
    return {
      ...super.serializeData(),
      addPaypal: this.settings.payment_data?.data_5 === PAYPAL,
      cardHolder: isAccount || !this.isVerified ? "" : this.stored?.holder,
      braintreePaypalSavedAccount: isAccount ? t("Kiv Braintree Paypal Current", [this.stored?.account]) : "",
    };
  }

  override events() {
    return {
      'click [data-action="loadFields"]': () => this.initForm(),
      "submit #payment-form": (event: Event) => {
        event.preventDefault();
        this.proceed();
      },
      "input #card-holdername": () => this.updateProceed(),
      ...super.events(),
    };
  }

  override onShow(): void {
    super.onShow();
    this.initForm();
  }

  override onDestroy(): void {
    this.fields?.teardown();
  }

  protected drawForm(): void {
    this.fill("braintree_form", "braintree_form");
    this.fill("braintree_card_submit_container", "card_submit");
    this.updateProceed();
  }

  /** In the profile the patient's own record says how cards are stored; on a payment page what is paid does. */
  private get settings(): CardSettings {
    const { braintree_client_token, user_payment_info } = this.paymentModel;
    return this.isEditor
      ? ((user_payment_info ?? {}) as CardSettings)
      : {
          braintree_client_token: String(braintree_client_token ?? ""),
          payment_data: this.options.model?.payment_data ?? {},
        };
  }

  private get proceedButton(): HTMLButtonElement | null {
    return this.find<HTMLButtonElement>("#braintree-submit-card-button");
  }

  private get holder(): string {
    return this.find<HTMLInputElement>("#card-holdername")?.value.trim() ?? "";
  }

  private updateProceed(): void {
    const button = this.proceedButton;
    if (button) button.disabled = empty(this.holder) || !this.fields?.areValid;
  }

  /** Puts the provider's fields into the form. Without them the patient can still pay with the stored card. */
  private async initForm(): Promise<void> {
    const { KIV, settings, isEditor } = this;
    const failure = this.find("#profile_paymentMethodErrors");
    KIV.TM.hide(failure);
    if (isEditor) KIV.TM.blockLoading();
    try {
      const isCard = this.stored && this.stored.type !== PAYPAL;
      const fields = await CardFields.create(KIV, {
        root: this.el,
        token: settings.braintree_client_token ?? "",
        isVerified: this.isVerified,
        placeholder: isCard ? `************${this.stored?.last_four}` : undefined,
        onChange: () => this.updateProceed(),
      });
      if (this.isDestroyed) {
        fields.teardown();
        return;
      }
      this.fields = fields;
      if (settings.payment_data?.data_5 === PAYPAL) this.offerPaypal(fields);
    } catch (error) {
      KIV.log(`card form: ${error}`);
      if (!this.isDestroyed) KIV.TM.show(failure);
    }
    if (isEditor && !this.isDestroyed) KIV.TM.unblockLoading();
  }

  private async offerPaypal(fields: CardFields): Promise<void> {
    const { KIV } = this;
    try {
      const device_data = await showPaypalButton(KIV, fields, {
        isTest: this.settings.payment_data?.data_6 === "test",
        onChosen: (nonce, account) => this.takeAccount(nonce, account),
      });
      this.paymentModel.device_data = device_data;
    } catch (error) {
      KIV.log(`PayPal button: ${error}`);
    }
  }

  private async proceed(): Promise<void> {
    const { KIV, fields } = this;
    if (!fields || this.proceedButton?.disabled) return;
    KIV.TM.blockLoading();
    // Two presses must not verify, and store, two cards.
    if (this.proceedButton) this.proceedButton.disabled = true;
    const amount = this.isEditor ? "0.01" : String(this.paymentModel.amount);
    const card = await fields.read(amount);
    if (this.isDestroyed) return;
    KIV.TM.unblockLoading();
    this.updateProceed();
    if (typeof card === "string") {
      KIV.execute("KIV:alert", { type: "warning", msg: t(card), matter: WAY_TO_PAY });
      return;
    }
    this.takeCard(card);
  }

  private takeCard({ nonce, card_type, last_four }: EnteredCard): void {
    const { holder } = this;
    const account = this.find("#braintreePaypalSavedAccount");
    if (account && !this.isEditor) account.textContent = "";
    const isStored = this.isEditor || this.isTicked("braintreeSaveCard");
    if (isStored) {
      this.store(nonce, { ...namedFields(this.el), user_paymentid: this.stored?.user_paymentid ?? "", holder });
    } else {
      this.payOnceWith({
        data: { payment_method_nonce: nonce, holder },
        shown: { type: "card", card_type, last_four },
      });
    }
  }

  private takeAccount(nonce: string | undefined, email: string): void {
    if (this.isDestroyed) return;
    if (!nonce) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("There were errors"), matter: WAY_TO_PAY });
      return;
    }
    const line = this.find("#braintreePaypalSavedAccount");
    if (line && email) line.textContent = t("Kiv Braintree Paypal Current", [email]);
    if (!this.isEditor) {
      const holder = this.find<HTMLInputElement>("#card-holdername");
      if (holder) holder.value = "";
      this.fields?.clear();
      this.updateProceed();
    }
    if (this.isEditor || this.isTicked("braintreePaypalSave")) this.store(nonce, {});
    else this.payOnceWith({ data: { payment_method_nonce: nonce }, shown: { type: PAYPAL, account: email } });
  }

  /** Hands the card over to be stored. The nonce goes with the record and is kept nowhere else. */
  private store(payment_method_nonce: string, fields: Record<string, unknown>): void {
    this.trigger("form:submit:card", { ...this.paymentModel, ...fields, store_user_payment: 1, payment_method_nonce });
  }

  private isTicked(id: string): boolean {
    return this.find<HTMLInputElement>(`#${id}`)?.checked === true;
  }
}
