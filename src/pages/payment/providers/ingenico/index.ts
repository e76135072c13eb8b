import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import "./ingenico.hbs";

/** Names of all form fields, in the order that the payment page requires. `SHASIGN` is the platform's signature. */
const FIELD_NAMES =
  "AMOUNT CN COMPLUS CURRENCY EMAIL LANGUAGE OPERATION ORDERID OWNERADDRESS OWNERCTY OWNERTELNO OWNERTOWN OWNERZIP PARAMPLUS PSPID SHASIGN ACCEPTURL CANCELURL DECLINEURL EXCEPTIONURL".split(
    " ",
  );

interface IngenicoPayableRecord extends PayableRecord {
  /** Contains the form fields if the platform keeps them in a separate record. */
  ingenico_data?: Record<string, string | undefined> | null;
}

class IngenicoView extends FormPostView {
  override template = "ingenico";
  protected readonly formId = "ingenicoForm";

  override serializeData() {
    const fields = FIELD_NAMES.map((name) => ({ name, value: this.paymentModel[name] }));
    return { ...super.serializeData(), fields };
  }
}

export default {
  ProviderView: { View: IngenicoView },
  ProviderUtilities: {
    ...FORM_POST_UTILITIES,
    completePaymentModel(_KIV, model, { ingenico_data, ...entity }: IngenicoPayableRecord) {
      const fields: Record<string, unknown> = { ...entity, ...ingenico_data };
      return { ...model, ...Object.fromEntries(FIELD_NAMES.map((name) => [name, fields[name] ?? ""])) };
    },
  },
} satisfies ProviderModule;
