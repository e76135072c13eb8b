import { t } from "../../../../translations/translator.ts";
import { getCreditCardIconClass } from "../../../../utilities/credit-cards.ts";
import {
  DEFAULT_PROVIDER_UTILITIES,
  PAYMENT_METHOD_ALERT_SUBJECT,
  POST_TO_PLATFORM,
  type ProviderModule,
} from "../../provider-contract.ts";
import { CARD_RESPONSE_HANDLERS } from "../cards/card-response-handlers.ts";
import { CardView } from "../cards/card-view.ts";
import { getNamedFieldValues } from "../cards/get-named-field-values.ts";
import { findCardBrand } from "./card-brand.ts";
import { createTokenRequest, formatTypedExpiry, getRefusalTextKey } from "./card-token-request.ts";
import { type CardToken, loadPaymillSdk, type TokenRequest } from "./sdk.ts";
import "../cards/card_submit.hbs";
import "./paymill_form.hbs";

/** The only card brand that may have no security code. */
const BRAND_WITHOUT_CVC = "maestro";

/** Payment by card in the app's own fields. The card data is sent only to the provider's script. */
class PaymillView extends CardView {
  protected readonly provider = "paymill";
  private previousExpiry = "";

  override events() {
    return {
      "submit #payment-form": (event: Event) => {
        event.preventDefault();
        this.submitCardClicked();
      },
      "input #card-number": () => this.showBrand(),
      "input #card-expiry": () => this.formatExpiry(),
      ...super.events(),
    };
  }

  override onShow(): void {
    super.onShow();
    // In the profile, the header's back button returns to the previous page.
    if (this.isEditor) this.KIV.trigger("showBack", true);
  }

  protected renderForm(): void {
    this.fill("paymill_form", "paymill_form");
    this.fill("paymill_card_submit_container", "card_submit");
  }

  private getTypedText(id: string): string {
    return this.find<HTMLInputElement>(`#${id}`)?.value.trim() ?? "";
  }

  private showBrand(): void {
    const cardBrand = findCardBrand(this.getTypedText("card-number"));
    const icon = this.find("#card-brand");
    if (icon) icon.className = cardBrand ? getCreditCardIconClass(cardBrand.brand) : "";
    icon?.classList.toggle("is-incomplete", cardBrand?.isComplete === false);
    if (cardBrand) window.VALIDATE_CVC = cardBrand.brand !== BRAND_WITHOUT_CVC;
  }

  private formatExpiry(): void {
    const field = this.find<HTMLInputElement>("#card-expiry");
    if (!field) return;
    field.value = formatTypedExpiry(field.value, this.previousExpiry);
    this.previousExpiry = field.value;
  }

  private showError(text: string): void {
    const errorElement = this.find("#profile_paymentMethodErrors");
    if (!errorElement) return;
    errorElement.textContent = text;
    errorElement.classList.toggle("qv-hide", !text);
  }

  async submitCardClicked(): Promise<void> {
    const { KIV } = this;
    const button = this.find<HTMLButtonElement>("#paymill-submit-card-button");
    if (!button || button.disabled) return;
    button.disabled = true;
    this.showError("");
    try {
      const card = await this.createCardToken();
      if (this.isDestroyed) return;
      if (typeof card === "string") this.showError(card);
      else this.selectCard(card);
    } catch {
      // Does not log the error, because it may contain card data.
      if (!this.isDestroyed) KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Card Form Not Loaded") });
    } finally {
      button.disabled = false;
    }
  }

  /** Returns the provider's token, or the text of an error message. */
  private async createCardToken(): Promise<CardToken | string> {
    const { KIV, paymentModel } = this;
    KIV.TM.blockLoading();
    try {
      const provider = await loadPaymillSdk(KIV);
      const request = createTokenRequest(
        provider,
        {
          number: this.getTypedText("card-number"),
          holder: this.getTypedText("card-holdername"),
          expiry: this.getTypedText("card-expiry"),
          cvc: this.getTypedText("card-cvc"),
        },
        {
          amount: paymentModel.amount,
          currency: paymentModel.currency_code ?? "",
          isCvcRequired: window.VALIDATE_CVC !== false,
        },
      );
      if (typeof request === "string") return t(request);
      return await new Promise<CardToken | string>((resolve) => {
        provider.createToken(request satisfies TokenRequest, (error, card) => {
          resolve(error ? t(getRefusalTextKey(error.apierror)) : (card ?? {}));
        });
      });
    } finally {
      if (!this.isDestroyed) KIV.TM.unblockLoading();
    }
  }

  private selectCard({ token, brand, last4Digits }: CardToken): void {
    if (!token) {
      this.KIV.execute("KIV:alert", {
        type: "danger",
        msg: t("There were errors"),
        subject: PAYMENT_METHOD_ALERT_SUBJECT,
      });
      return;
    }
    const paymillToken = token;
    if (this.isEditor || this.find<HTMLInputElement>("#paymillSaveCard")?.checked) {
      const user_paymentid = this.stored?.user_paymentid ?? "";
      const card = { ...getNamedFieldValues(this.el), store_user_payment: 1, user_paymentid, paymillToken };
      this.trigger("form:submit:card", { ...this.paymentModel, ...card });
    } else {
      this.payWithOneTimeMethod({
        data: { paymillToken },
        shown: { type: "card", card_type: brand?.toLowerCase(), last_four: last4Digits },
      });
    }
  }
}

/**
 * Writes the clinic's key into global variables, where the provider's script reads it. Returns the key as a field of
 * the payment data.
 */
const setPaymillGlobals = (public_key: string): { public_key: string } => {
  Object.assign(window, { PAYMILL_PUBLIC_KEY: public_key, VALIDATE_CVC: true });
  return { public_key };
};

export default {
  ProviderView: { View: PaymillView },
  ProviderUtilities: {
    ...DEFAULT_PROVIDER_UTILITIES,
    ...CARD_RESPONSE_HANDLERS,
    completePaymentModel: (_KIV, model, entity, _userid, kind) => ({
      ...model,
      ...setPaymillGlobals(entity.payment_data?.data_1 ?? ""),
      ...(kind === "reservation" && { resid: entity.id ?? entity.resid }),
      ...(kind === "document" && { downloadid: entity.downloadid }),
    }),
    completeProfilePaymentModel: (model, { payment_data, payment_currency_code }) => ({
      ...model,
      ...setPaymillGlobals((payment_data as { data_1?: string } | undefined)?.data_1 ?? ""),
      currency_code: String(payment_currency_code ?? ""),
      // Uses the provider's smallest amount, because the card is only stored and not charged.
      amount: 0.1,
    }),
    rightSubmitMethod: () => POST_TO_PLATFORM,
  },
} satisfies ProviderModule<PaymillView>;
