import { DEFAULT_PROVIDER_UTILITIES } from "../../provider-contract.ts";
import { PayViewWithoutCardEditor } from "./pay-view-without-card-editor.ts";

/** Payment on the provider's own page. The pay button submits a hidden form with the data from the platform. */
export abstract class FormPostView extends PayViewWithoutCardEditor {
  protected abstract readonly formId: string;

  protected get form(): HTMLFormElement | null {
    return this.find<HTMLFormElement>(`#${this.formId}`);
  }

  override async submitClicked(): Promise<void> {
    if (await this.prepareForPayment()) this.openProviderPage(this.form);
  }
}

export const FORM_POST_UTILITIES = { ...DEFAULT_PROVIDER_UTILITIES, delayPostExternalPayment: () => 2500 };
