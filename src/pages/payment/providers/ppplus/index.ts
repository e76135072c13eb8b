import type { PayableRecord } from "../../payment-types.ts";
import { DEFAULT_PROVIDER_UTILITIES, POST_TO_PLATFORM, type ProviderModule } from "../../provider-contract.ts";
import { ProviderScriptView } from "../without-card-editor/provider-script-view.ts";
import { deletePayerCookie, loadPaymentWallClass, type PaymentWall } from "./sdk.ts";
import "./ppplus.hbs";

interface PpplusPayableRecord extends PayableRecord {
  ppplus_data?: Record<string, unknown> | null;
}

const PAY_BUTTON_ID = "ppplus-submit-payment-button";

/** Maps the payment wall's options to the names of the platform's fields. */
const FIELD_BY_WALL_OPTION = {
  approvalUrl: "approval_url",
  payerEmail: "payer_email",
  payerFirstName: "payer_first_name",
  payerLastName: "payer_last_name",
  payerPhone: "payer_phone",
  payerTaxIdType: "payer_tax_id_type",
  payerTaxId: "payer_tax_id",
  country: "country",
  collectBillingAddress: "collect_billing_address",
  disallowRememberedCards: "disallow_remembered_cards",
  hideMxDebitCards: "hide_mx_debit_cards",
  language: "language",
  merchantInstallmentSelection: "merchant_installment_selection",
  merchantInstallmentSelectionOptional: "merchant_installment_selection_optional",
  mode: "mode",
};

// Also deletes the cookie when the browser leaves or reloads the app, because the view is not destroyed then.
window.addEventListener("pagehide", deletePayerCookie);

class PpplusView extends ProviderScriptView {
  override template = "ppplus";
  ppp: PaymentWall | null = null;
  /** Prevents a second submission, because the payment wall may call `onContinue` more than once. */
  private isSubmitted = false;

  override events() {
    return { [`click #${PAY_BUTTON_ID}`]: () => this.doPayment(), ...super.events() };
  }

  override onDestroy(): void {
    deletePayerCookie();
  }

  protected async open(): Promise<void> {
    const { KIV } = this;
    const loader = this.find(".js-ppplus-loader");
    KIV.TM.show(loader);
    const Wall = await loadPaymentWallClass(KIV);
    if (this.isDestroyed) return;
    const preparedData = this.preparedData;
    this.ppp = new Wall({
      ...Object.fromEntries(Object.entries(FIELD_BY_WALL_OPTION).map(([option, name]) => [option, preparedData[name]])),
      placeholder: "ppplus_container",
      disableContinue: PAY_BUTTON_ID,
      enableContinue: PAY_BUTTON_ID,
      miniBrowser: false,
      onLoad: () => {
        KIV.TM.updateVisibility({ hide: [loader], show: this.findAll(".js-ppplus-pay-buttons") });
      },
      onContinue: (_approval: unknown, payerid?: string) => this.submit(payerid),
      onError: () => {
        if (!this.isDestroyed && !this.isSubmitted) this.trigger("form:iframe:submit", "error");
      },
    });
  }

  protected override close(): void {
    this.KIV.TM.hide(this.findAll(".js-ppplus-loader, .js-ppplus-pay-buttons"));
  }

  private get preparedData(): Record<string, unknown> {
    return (this.paymentModel.ppplus_data ?? {}) as Record<string, unknown>;
  }

  private submit(payerid: string | undefined): void {
    // Ignores calls without a payer, because the payment wall may call `onContinue` again with one.
    if (!payerid || this.isDestroyed || this.isSubmitted) return;
    this.isSubmitted = true;
    this.trigger("form:submit", { paymentid: this.preparedData.paymentid, payerid });
  }

  doPayment(): void {
    this.ppp?.doContinue();
  }

  /**
   * Allows another attempt after a refusal. If the patient pays for an appointment, reloads the payment page, which
   * then creates a new payment wall.
   */
  resetAfterRefusal(): void {
    this.isSubmitted = false;
    if (this.options.type === "reservation") this.trigger("reloadView");
  }
}

export default {
  ProviderView: { View: PpplusView },
  ProviderUtilities: {
    ...DEFAULT_PROVIDER_UTILITIES,
    completePaymentModel: (_KIV, model, { ppplus_data }: PpplusPayableRecord) => ({ ...model, ppplus_data }),
    delayPostExternalPayment: () => 2500,
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view) => view.resetAfterRefusal(),
  },
} satisfies ProviderModule<PpplusView>;
