import { t } from "../../../../phrases/translator.ts";
import { getCreditCardIconClass } from "../../../../utilities/credit-cards.ts";
import { defaultUtilities, POST_TO_PLATFORM, type ProviderModule, WAY_TO_PAY } from "../../contract.ts";
import { cardUtilities } from "../cards/card-utilities.ts";
import { CardView } from "../cards/card-view.ts";
import { namedFields } from "../cards/named-fields.ts";
import { cardBrand } from "./card-brand.ts";
import { refusalText, tokenRequest, withSlash } from "./card-entry.ts";
import { type CardToken, paymill, type TokenRequest } from "./sdk.ts";
import "../cards/card_submit.hbs";
import "./paymill_form.hbs";

/** Cards have no security code, or hide it, only in this brand. */
const WITHOUT_CODE = "maestro";

/** The card is typed into fields of the app without names, and leaves them only for the provider's script. */
class PaymillView extends CardView {
  protected readonly provider = "paymill";
  private expiryBefore = "";

  override events() {
    return {
      "submit #payment-form": (event: Event) => {
        event.preventDefault();
        this.submitCardClicked();
      },
      "input #card-number": () => this.showBrand(),
      "input #card-expiry": () => this.completeExpiry(),
      ...super.events(),
    };
  }

  override onShow(): void {
    super.onShow();
    // In the profile the header leads back the way that the patient has come.
    if (this.isEditor) this.KIV.trigger("showBack", true);
  }

  protected drawForm(): void {
    this.fill("paymill_form", "paymill_form");
    this.fill("paymill_card_submit_container", "card_submit");
  }

  private typed(id: string): string {
    return this.find<HTMLInputElement>(`#${id}`)?.value.trim() ?? "";
  }

  private showBrand(): void {
    const known = cardBrand(this.typed("card-number"));
    const icon = this.find("#card-brand");
    if (icon) icon.className = known ? getCreditCardIconClass(known.brand) : "";
    icon?.classList.toggle("is-incomplete", known?.isComplete === false);
    if (known) window.VALIDATE_CVC = known.brand !== WITHOUT_CODE;
  }

  private completeExpiry(): void {
    const field = this.find<HTMLInputElement>("#card-expiry");
    if (!field) return;
    field.value = withSlash(field.value, this.expiryBefore);
    this.expiryBefore = field.value;
  }

  private showError(text: string): void {
    const line = this.find("#profile_paymentMethodErrors");
    if (!line) return;
    line.textContent = text;
    line.classList.toggle("qv-hide", !text);
  }

  async submitCardClicked(): Promise<void> {
    const { KIV } = this;
    const button = this.find<HTMLButtonElement>("#paymill-submit-card-button");
    if (!button || button.disabled) return;
    button.disabled = true;
    this.showError("");
    try {
      const card = await this.readCard();
      if (this.isDestroyed) return;
      if (typeof card === "string") this.showError(card);
      else this.takeCard(card);
    } catch {
      // What was thrown could name the card.
      if (!this.isDestroyed) KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Card Form Not Loaded") });
    } finally {
      button.disabled = false;
    }
  }

  /** The provider's token, or what the patient has to mend. */
  private async readCard(): Promise<CardToken | string> {
    const { KIV, paymentModel } = this;
    KIV.TM.blockLoading();
    try {
      const provider = await paymill(KIV);
      const request = tokenRequest(
        provider,
        {
          number: this.typed("card-number"),
          holder: this.typed("card-holdername"),
          expiry: this.typed("card-expiry"),
          cvc: this.typed("card-cvc"),
        },
        {
          amount: paymentModel.amount,
          currency: paymentModel.currency_code ?? "",
          needsCvc: window.VALIDATE_CVC !== false,
        },
      );
      if (typeof request === "string") return t(request);
      return await new Promise<CardToken | string>((resolve) => {
        provider.createToken(request satisfies TokenRequest, (error, card) => {
          resolve(error ? t(refusalText(error.apierror)) : (card ?? {}));
        });
      });
    } finally {
      if (!this.isDestroyed) KIV.TM.unblockLoading();
    }
  }

  private takeCard({ token, brand, last4Digits }: CardToken): void {
    if (!token) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("There were errors"), matter: WAY_TO_PAY });
      return;
    }
    const paymillToken = token;
    if (this.isEditor || this.find<HTMLInputElement>("#paymillSaveCard")?.checked) {
      const user_paymentid = this.stored?.user_paymentid ?? "";
      const card = { ...namedFields(this.el), store_user_payment: 1, user_paymentid, paymillToken };
      this.trigger("form:submit:card", { ...this.paymentModel, ...card });
    } else {
      this.payOnceWith({
        data: { paymillToken },
        shown: { type: "card", card_type: brand?.toLowerCase(), last_four: last4Digits },
      });
    }
  }
}

/** The provider's script reads its key from the page. */
const useKey = (public_key: string): { public_key: string } => {
  Object.assign(window, { PAYMILL_PUBLIC_KEY: public_key, VALIDATE_CVC: true });
  return { public_key };
};

export default {
  ProviderView: { View: PaymillView },
  ProviderUtilities: {
    ...defaultUtilities,
    ...cardUtilities,
    completePaymentModel: (_KIV, model, entity, _userid, kind) => ({
      ...model,
      ...useKey(entity.payment_data?.data_1 ?? ""),
      ...(kind === "reservation" && { resid: entity.id ?? entity.resid }),
      ...(kind === "document" && { downloadid: entity.downloadid }),
    }),
    completeProfilePaymentModel: (model, { payment_data, payment_currency_code }) => ({
      ...model,
      ...useKey((payment_data as { data_1?: string } | undefined)?.data_1 ?? ""),
      currency_code: String(payment_currency_code ?? ""),
      // A card that is only stored is asked for with the smallest sum that the provider takes.
      amount: 0.1,
    }),
    rightSubmitMethod: () => POST_TO_PLATFORM,
  },
} satisfies ProviderModule<PaymillView>;
