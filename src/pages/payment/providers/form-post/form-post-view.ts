import { defaultUtilities } from "../../contract.ts";
import { ProviderPage } from "./provider-page.ts";

/**
 * The patient pays on the provider's own page. The platform has prepared all that the page needs; it stands in a hidden
 * form of the template.
 */
export abstract class FormPostView extends ProviderPage {
  /** The id of the hidden form. */
  protected abstract readonly formId: string;

  protected get form(): HTMLFormElement | null {
    return this.find<HTMLFormElement>(`#${this.formId}`);
  }

  override async submitClicked(): Promise<void> {
    if (await this.mayPay()) this.handOver(this.form);
  }
}

export const formPostUtilities = { ...defaultUtilities, delayPostExternalPayment: () => 2500 };
