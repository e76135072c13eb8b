import { t } from "../../../../phrases/translator.ts";
import { createHiddenFormInput } from "../../../../services/form-posting.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import type { ProviderModule } from "../../contract.ts";
import type { PaymentEntity } from "../../model.ts";
import { isBillingFormShown } from "../../view/billing.ts";
import { fetchAgain } from "../form-post/fetch-again.ts";
import { FormPostView, formPostUtilities } from "../form-post/form-post-view.ts";
import "./redsys.hbs";
import "./refuse-storing.hbs";

type Way = "with_new_payment_method" | "without_saving_payment_method" | "with_saved_payment_method";

interface RedsysEntity extends PaymentEntity {
  /** Complete forms, each signed by the platform for one thing that the patient may want. */
  redsys_data?: Partial<Record<Way, Record<string, string>>> | null;
}

const FIELDS = ["Ds_SignatureVersion", "Ds_MerchantParameters", "Ds_Signature"];

/**
 * Which form fits the patient's choice. A card is stored only where a switch to refuse that was offered and left alone.
 */
export function chosenWay(choice: { isNewCard: boolean; hasStoredCard: boolean; refusesStoring?: boolean }): Way {
  if (choice.hasStoredCard && !choice.isNewCard) return "with_saved_payment_method";
  return choice.refusesStoring === false ? "with_new_payment_method" : "without_saving_payment_method";
}

class RedsysView extends FormPostView {
  override template = "redsys";
  protected readonly formId = "redsysForm";

  override async submitClicked(event?: Event): Promise<void> {
    const isNewCard = (event?.target as Element | null)?.closest("#redsys-submit-payment-button-with-new") != null;
    if (!(await this.mayPay())) return;
    const entity = await this.signedEntity();
    const { form } = this;
    if (!entity || !form || this.isDestroyed) return;
    const way = chosenWay({
      isNewCard,
      hasStoredCard: !empty(entity.user_payment),
      refusesStoring: this.find<HTMLInputElement>(`#redsysSavePayment${isNewCard ? "WithNew" : ""}`)?.checked,
    });
    const set = entity.redsys_data?.[way];
    if (!set) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Provider Error") });
      return;
    }
    form.replaceChildren(...FIELDS.map((name) => createHiddenFormInput(name, set[name] ?? "")));
    this.handOver(form);
  }

  /** The signature covers the billing address, so that a saved one needs a new form. */
  private async signedEntity(): Promise<RedsysEntity | undefined> {
    return isBillingFormShown(this.KIV) ? (await fetchAgain(this.KIV, this.options))?.response : this.options.model;
  }
}

export default {
  ProviderView: { View: RedsysView },
  ProviderUtilities: formPostUtilities,
} satisfies ProviderModule;
