import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../form-post/form-post-view.ts";
import "./transbank.hbs";

interface TransbankPayableRecord extends PayableRecord {
  transbank_data?: { token_ws?: string } | null;
}

/** Payment on the provider's own page, which needs only the transaction's token. */
class TransbankView extends FormPostView {
  override template = "transbank";
  protected readonly formId = "transbankForm";
}

export default {
  ProviderView: { View: TransbankView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    completePaymentModel: (_KIV, model, { transbank_data }: TransbankPayableRecord) => ({
      ...model,
      token_ws: transbank_data?.token_ws ?? "",
    }),
  },
} satisfies ProviderModule;
