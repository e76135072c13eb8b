import { createHiddenFormInput } from "../../../../services/form-posting.ts";
import { t } from "../../../../translations/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import type { PayableRecord } from "../../payment-types.ts";
import type { ProviderModule } from "../../provider-contract.ts";
import { isBillingFormShown } from "../../view/billing-address.ts";
import { FORM_POST_UTILITIES, FormPostView } from "../without-card-editor/form-post-view.ts";
import { refetchPayment } from "../without-card-editor/refetch-payment.ts";
import "./redsys.hbs";
import "./refuse-card-storage.hbs";

type SignedFormName = "with_new_payment_method" | "without_saving_payment_method" | "with_saved_payment_method";

interface RedsysPayableRecord extends PayableRecord {
  /**
   * Signed forms, one for each choice: pay with a new card and store it, pay without storing the card, or pay with the
   * stored card.
   */
  redsys_data?: Partial<Record<SignedFormName, Record<string, string>>> | null;
}

const FIELD_NAMES = ["Ds_SignatureVersion", "Ds_MerchantParameters", "Ds_Signature"];

/**
 * Returns the name of the form for the patient's choice. A new card is stored only if the page shows the checkbox
 * against storing cards and the patient has not ticked it.
 */
export function getSignedFormName(choice: {
  isNewCard: boolean;
  hasStoredCard: boolean;
  refusesStoring?: boolean;
}): SignedFormName {
  if (choice.hasStoredCard && !choice.isNewCard) return "with_saved_payment_method";
  return choice.refusesStoring === false ? "with_new_payment_method" : "without_saving_payment_method";
}

class RedsysView extends FormPostView {
  override template = "redsys";
  protected readonly formId = "redsysForm";

  override async submitClicked(event?: Event): Promise<void> {
    const isNewCard = (event?.target as Element | null)?.closest("#redsys-submit-payment-button-with-new") != null;
    if (!(await this.prepareForPayment())) return;
    const entity = await this.fetchSignedEntity();
    const { form } = this;
    if (!entity || !form || this.isDestroyed) return;
    const formName = getSignedFormName({
      isNewCard,
      hasStoredCard: !empty(entity.user_payment),
      refusesStoring: this.find<HTMLInputElement>(`#redsysSavePayment${isNewCard ? "WithNew" : ""}`)?.checked,
    });
    const signedFields = entity.redsys_data?.[formName];
    if (!signedFields) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Provider Error") });
      return;
    }
    form.replaceChildren(...FIELD_NAMES.map((name) => createHiddenFormInput(name, signedFields[name] ?? "")));
    this.openProviderPage(form);
  }

  /** Fetches the forms again if the billing address may have changed, because the signature includes the address. */
  private async fetchSignedEntity(): Promise<RedsysPayableRecord | undefined> {
    return isBillingFormShown(this.KIV) ? (await refetchPayment(this.KIV, this.options))?.response : this.options.model;
  }
}

export default {
  ProviderView: { View: RedsysView },
  ProviderUtilities: FORM_POST_UTILITIES,
} satisfies ProviderModule;
