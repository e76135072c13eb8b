/*
 * Turns a card or a PayPal account into a single token (nonce) and hands it over for storing or
 * for one payment. Showing the view starts `initForm`, which creates the hosted fields and then,
 * if the settings ask for it, the PayPal button. A card goes through `proceed` and `selectCard`,
 * an account through `selectPaypalAccount`, and both end in `store` or `payWithOneTimeMethod`.
 * Loading and tokenizing are asynchronous, so their results are dropped if the view has been
 * destroyed meanwhile.
 */
import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../translations/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import type { PaymentProviderSettings } from "../../payment-types.ts";
import { PAYMENT_METHOD_ALERT_SUBJECT } from "../../provider-contract.ts";
import type { PaymentTemplateData, PaymentViewOptions } from "../../view/pay-view.ts";
import { CardView } from "../cards/card-view.ts";
import { getNamedFieldValues } from "../cards/get-named-field-values.ts";
import { CardFields, type TokenizedCard } from "./card-fields.ts";
import { showPaypalButton } from "./paypal-button.ts";
import "../cards/card_submit.hbs";
import "./braintree_form.hbs";

/**
 * Data from the user's profile are cast to this type without a check, so both fields are optional
 * and readers need a fallback.
 */
interface BraintreeSettings {
  braintree_client_token?: string;
  payment_data?: PaymentProviderSettings;
}

const PAYPAL = "paypal";

/** Payment by card in form fields that the provider hosts, or by PayPal if the clinic accepts it. */
export class BraintreeView extends CardView {
  protected readonly provider = "braintree";
  /**
   * Stays undefined until the first successful load, so code that uses it must handle that case.
   */
  private fields: CardFields | undefined;

  constructor(
    KIV: Kiv,
    options: PaymentViewOptions,
    /** The card holder's bank confirms each new card. */
    private readonly requiresBankCheck: boolean,
  ) {
    super(KIV, options);
  }

  /**
   * A stored PayPal account yields its own text and an empty card holder. A stored card's holder
   * is filled in only when the bank check is on.
   */
  override serializeData(): PaymentTemplateData {
    const isAccount = this.stored?.type === PAYPAL;
    return {
      ...super.serializeData(),
      addPaypal: this.settings.payment_data?.data_5 === PAYPAL,
      cardHolder: isAccount || !this.requiresBankCheck ? "" : this.stored?.holder,
      braintreePaypalSavedAccount: isAccount ? t("Kiv Braintree Paypal Current", [this.stored?.account]) : "",
    };
  }

  override events() {
    // The base class's events are spread last, so its handler would win for an identical key. A
    // click on `loadFields` runs `initForm` again, which first hides the error of a failed load.
    return {
      'click [data-action="loadFields"]': () => this.initForm(),
      "submit #payment-form": (event: Event) => {
        // Without this, the browser would submit the form itself and load a new page before the
        // token arrives.
        event.preventDefault();
        this.proceed();
      },
      "input #card-holdername": () => this.updateProceedButton(),
      ...super.events(),
    };
  }

  override onShow(): void {
    super.onShow();
    this.initForm();
  }

  override onDestroy(): void {
    // If the fields are still loading, there is nothing to tear down yet, and `initForm` does it
    // when they arrive.
    this.fields?.teardown();
  }

  protected renderForm(): void {
    this.fill("braintree_form", "braintree_form");
    this.fill("braintree_card_submit_container", "card_submit");
    // Newly filled markup knows nothing of the holder name or the fields, so the button's state is
    // set again.
    this.updateProceedButton();
  }

  /**
   * Returns the provider's settings: from the user's profile while a card is edited, otherwise from the record that is
   * paid.
   */
  private get settings(): BraintreeSettings {
    // On the payment page the token comes from the payment model, where `completePaymentModel` has
    // put it, but `payment_data` comes from the record itself.
    const { braintree_client_token, user_payment_info } = this.paymentModel;
    return this.isEditor
      ? ((user_payment_info ?? {}) as BraintreeSettings)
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

  private updateProceedButton(): void {
    const button = this.proceedButton;
    // While the fields are undefined, `!this.fields?.areValid` is true, so the button stays
    // disabled until they exist. A name of spaces is trimmed to nothing and disables it too.
    if (button) button.disabled = empty(this.holder) || !this.fields?.areValid;
  }

  /** Adds the provider's card fields to the form. If that fails, the patient can still pay with the stored card. */
  private async initForm(): Promise<void> {
    const { KIV, settings, isEditor } = this;
    const errorElement = this.find("#profile_paymentMethodErrors");
    KIV.TM.hide(errorElement);
    if (isEditor) KIV.TM.blockLoading();
    try {
      // Only a card has digits to show: with last_four 4242 the placeholder is ************4242,
      // while a stored PayPal account gives none.
      const isCard = this.stored && this.stored.type !== PAYPAL;
      const fields = await CardFields.create(KIV, {
        root: this.el,
        token: settings.braintree_client_token ?? "",
        requiresBankCheck: this.requiresBankCheck,
        placeholder: isCard ? `************${this.stored?.last_four}` : undefined,
        onChange: () => this.updateProceedButton(),
      });
      // `onDestroy` has already run in this case and could not reach these fields, so they are
      // torn down here.
      if (this.isDestroyed) {
        fields.teardown();
        return;
      }
      this.fields = fields;
      // Not awaited, so the card form is usable while the PayPal button loads.
      if (settings.payment_data?.data_5 === PAYPAL) this.addPaypalButton(fields);
    } catch (error) {
      KIV.log(`card form: ${error}`);
      if (!this.isDestroyed) KIV.TM.show(errorElement);
    }
    // Stands after the catch block, so that a failed load lifts the editor's mask as well.
    if (isEditor && !this.isDestroyed) KIV.TM.unblockLoading();
  }

  private async addPaypalButton(fields: CardFields): Promise<void> {
    const { KIV } = this;
    try {
      const device_data = await showPaypalButton(KIV, fields, {
        isTest: this.settings.payment_data?.data_6 === "test",
        onAccountSelected: (nonce, account) => this.selectPaypalAccount(nonce, account),
      });
      // `store` spreads the payment model, so the device data go to the platform with a method
      // stored after this point.
      this.paymentModel.device_data = device_data;
    } catch (error) {
      // A failure is only logged, because the card form works without the button.
      KIV.log(`PayPal button: ${error}`);
    }
  }

  private async proceed(): Promise<void> {
    const { KIV, fields } = this;
    // A disabled button means a missing name, invalid fields or a request that is already running.
    if (!fields || this.proceedButton?.disabled) return;
    KIV.TM.blockLoading();
    // Disables the button, so that a double tap does not store two cards.
    if (this.proceedButton) this.proceedButton.disabled = true;
    // Nothing is paid in the editor, so a fixed amount is passed there. On the payment page, an
    // amount of 25 is passed as "25".
    const amount = this.isEditor ? "0.01" : String(this.paymentModel.amount);
    const card = await fields.tokenizeCard(amount);
    if (this.isDestroyed) return;
    KIV.TM.unblockLoading();
    // Checks the conditions again instead of simply enabling the button, because the input may
    // have changed during the wait.
    this.updateProceedButton();
    // A string is the translation key of an error message, and an object is the tokenized card.
    if (typeof card === "string") {
      KIV.execute("KIV:alert", { type: "warning", msg: t(card), subject: PAYMENT_METHOD_ALERT_SUBJECT });
      return;
    }
    this.selectCard(card);
  }

  private selectCard({ nonce, card_type, last_four }: TokenizedCard): void {
    const { holder } = this;
    const accountElement = this.find("#braintreePaypalSavedAccount");
    // The card replaces a PayPal account chosen before, so the account's text must not remain on
    // the payment page.
    if (accountElement && !this.isEditor) accountElement.textContent = "";
    // The editor always stores. On the payment page the checkbox decides, and a missing checkbox
    // means a single payment.
    const isStored = this.isEditor || this.isChecked("braintreeSaveCard");
    if (isStored) {
      // Later keys win, so the trimmed holder replaces a form field of the same name. Without a
      // stored method, `user_paymentid` is an empty string.
      this.store(nonce, { ...getNamedFieldValues(this.el), user_paymentid: this.stored?.user_paymentid ?? "", holder });
    } else {
      this.payWithOneTimeMethod({
        data: { payment_method_nonce: nonce, holder },
        shown: { type: "card", card_type, last_four },
      });
    }
  }

  private selectPaypalAccount(nonce: string | undefined, email: string): void {
    if (this.isDestroyed) return;
    if (!nonce) {
      this.KIV.execute("KIV:alert", {
        type: "danger",
        msg: t("There were errors"),
        subject: PAYMENT_METHOD_ALERT_SUBJECT,
      });
      return;
    }
    const accountElement = this.find("#braintreePaypalSavedAccount");
    if (accountElement && email) accountElement.textContent = t("Kiv Braintree Paypal Current", [email]);
    // On the payment page the account replaces a card typed before, so the card form is emptied.
    // Setting a value from code fires no input event, so the button must be updated by hand.
    if (!this.isEditor) {
      const holder = this.find<HTMLInputElement>("#card-holdername");
      if (holder) holder.value = "";
      this.fields?.clear();
      this.updateProceedButton();
    }
    if (this.isEditor || this.isChecked("braintreePaypalSave")) this.store(nonce, {});
    else this.payWithOneTimeMethod({ data: { payment_method_nonce: nonce }, shown: { type: PAYPAL, account: email } });
  }

  /**
   * Sends the token (nonce) of the card or PayPal account to the platform, which stores the payment method. The app
   * does not save the token.
   */
  private store(payment_method_nonce: string, fields: Record<string, unknown>): void {
    // The flag and the token come last, so that no field of the model or the form can overwrite
    // them.
    this.trigger("form:submit:card", { ...this.paymentModel, ...fields, store_user_payment: 1, payment_method_nonce });
  }

  private isChecked(id: string): boolean {
    return this.find<HTMLInputElement>(`#${id}`)?.checked === true;
  }
}
