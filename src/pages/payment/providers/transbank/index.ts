import type { ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import "./transbank.hbs";

interface TransbankEntity extends PaymentEntity {
  transbank_data?: { token_ws?: string } | null;
}

/** The payment page needs no more than the token of the transaction. */
class TransbankView extends FormPostView {
  override template = "transbank";
  protected readonly formId = "transbankForm";
}

export default {
  ProviderView: { View: TransbankView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel: (_KIV, model, { transbank_data }: TransbankEntity) => ({
      ...model,
      token_ws: transbank_data?.token_ws ?? "",
    }),
  },
} satisfies ProviderModule;
