import { defaultUtilities, POST_TO_PLATFORM, type ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { ScriptView } from "../form-post/script-view.ts";
import { type PaymentWall, paymentWall } from "./sdk.ts";
import "./ppplus.hbs";

interface PpplusEntity extends PaymentEntity {
  ppplus_data?: Record<string, unknown> | null;
}

const PAY_BUTTON = "ppplus-submit-payment-button";

/** Options of the wall that the platform has prepared, by its names for them. */
const PREPARED = {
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

class PpplusView extends ScriptView {
  override template = "ppplus";
  ppp: PaymentWall | null = null;
  /** The wall may say more than once that the payer is ready. */
  private isSubmitted = false;

  override events() {
    return { [`click #${PAY_BUTTON}`]: () => this.doPayment(), ...super.events() };
  }

  protected async open(): Promise<void> {
    const { KIV } = this;
    const loader = this.find(".js-ppplus-loader");
    KIV.TM.show(loader);
    const Wall = await paymentWall(KIV);
    if (this.isDestroyed) return;
    const prepared = this.prepared;
    this.ppp = new Wall({
      ...Object.fromEntries(Object.entries(PREPARED).map(([option, name]) => [option, prepared[name]])),
      placeholder: "ppplus_container",
      disableContinue: PAY_BUTTON,
      enableContinue: PAY_BUTTON,
      miniBrowser: false,
      onLoad: () => {
        KIV.TM.updateVisibility({ hide: [loader], show: this.findAll(".js-ppplus-pay-buttons") });
      },
      onContinue: (_approval: unknown, payerid: string) => this.submit(payerid),
      onError: () => {
        if (!this.isDestroyed && !this.isSubmitted) this.trigger("form:iframe:submit", "error");
      },
    });
  }

  protected override close(): void {
    this.KIV.TM.hide(this.findAll(".js-ppplus-loader, .js-ppplus-pay-buttons"));
  }

  private get prepared(): Record<string, unknown> {
    return (this.paymentModel.ppplus_data ?? {}) as Record<string, unknown>;
  }

  private submit(payerid: string): void {
    if (this.isDestroyed || this.isSubmitted) return;
    this.isSubmitted = true;
    this.trigger("form:submit", { paymentid: this.prepared.paymentid, payerid });
  }

  doPayment(): void {
    this.ppp?.doContinue();
  }

  /** After a refusal an appointment's page begins anew with another wall; the others keep theirs for another attempt. */
  afterRefusal(): void {
    this.isSubmitted = false;
    if (this.options.type === "reservation") this.trigger("reloadView");
  }
}

export default {
  ProviderView: { View: PpplusView },
  ProviderUtilities: {
    ...defaultUtilities,
    completePaymentModel: (_KIV, model, { ppplus_data }: PpplusEntity) => ({ ...model, ppplus_data }),
    delayPostExternalPayment: () => 2500,
    rightSubmitMethod: () => POST_TO_PLATFORM,
    actionAfterErrorAlert: (view) => view.afterRefusal(),
  },
} satisfies ProviderModule<PpplusView>;
