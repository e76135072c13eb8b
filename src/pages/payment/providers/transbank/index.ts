import { defaultUtilities, type ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { Pay } from "../../view/pay-view.ts";
import "./transbank.hbs";

interface TransbankEntity extends PaymentEntity {
  transbank_data?: { token_ws?: string } | null;
}

/** The patient pays on the provider's own page, which only needs the token of the transaction. */
class TransbankView extends Pay {
  override template = "transbank";

  override async submitClicked(): Promise<void> {
    if (await this.mayPay()) this.handOver(this.find<HTMLFormElement>("#transbankForm"));
  }
}

export default {
  ProviderView: { View: TransbankView },
  ProviderUtilities: {
    ...defaultUtilities,
    completePaymentModel: (_KIV, model, { transbank_data }: TransbankEntity) => ({
      ...model,
      token_ws: transbank_data?.token_ws ?? "",
    }),
  },
} satisfies ProviderModule;
