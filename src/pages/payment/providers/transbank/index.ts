import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import "./transbank.hbs";

interface TransbankPayableRecord extends PayableRecord {
  token_ws?: string;
  /** Contains the token if the platform keeps it in a separate record. */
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
    completePaymentModel: (_KIV, model, { token_ws = "", transbank_data }: TransbankPayableRecord) => ({
      ...model,
      token_ws,
      ...transbank_data,
    }),
  },
} satisfies ProviderModule;
