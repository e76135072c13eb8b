import type { ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import "./ingenico.hbs";

/** The payment page wants all of them, in this order; the last but four is the platform's signature. */
const FIELDS =
  "AMOUNT CN COMPLUS CURRENCY EMAIL LANGUAGE OPERATION ORDERID OWNERADDRESS OWNERCTY OWNERTELNO OWNERTOWN OWNERZIP PARAMPLUS PSPID SHASIGN ACCEPTURL CANCELURL DECLINEURL EXCEPTIONURL".split(
    " ",
  );

interface IngenicoEntity extends PaymentEntity {
  ingenico_data?: Record<string, string | undefined> | null;
}

class IngenicoView extends FormPostView {
  override template = "ingenico";
  protected readonly formId = "ingenicoForm";

  override serializeData() {
    const fields = FIELDS.map((name) => ({ name, value: this.paymentModel[name] }));
    return { ...super.serializeData(), fields };
  }
}

export default {
  ProviderView: { View: IngenicoView },
  ProviderUtilities: {
    ...formPostUtilities,
    completePaymentModel: (_KIV, model, { ingenico_data }: IngenicoEntity) => ({
      ...model,
      ...Object.fromEntries(FIELDS.map((name) => [name, ingenico_data?.[name] ?? ""])),
    }),
  },
} satisfies ProviderModule;
