import { submitInAppBrowser } from "../../../../services/form-posting.ts";
import { isMobileApp } from "../../../../utilities/browser.ts";
import { DEFAULT_PROVIDER_UTILITIES } from "../../provider-contract.ts";
import { openPageWhenClosed } from "./open-page-when-closed.ts";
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

  protected override submitForm(form: HTMLFormElement): void {
    if (isMobileApp()) this.submitInPhoneApp(form);
    else super.submitForm(form);
  }

  /**
   * Opens the provider's page in a browser above the phone app, because the provider cannot return the patient to the
   * app's own web view. Afterwards reloads the payment page, which shows whether the payment has arrived.
   */
  protected submitInPhoneApp(form: HTMLFormElement): void {
    const { KIV } = this;
    const route = KIV.getCurrentRoute();
    openPageWhenClosed(KIV, submitInAppBrowser(KIV, form), () => KIV.changePage("payment", route, { force: true }));
  }
}

export const FORM_POST_UTILITIES = { ...DEFAULT_PROVIDER_UTILITIES, delayPostExternalPayment: () => 2500 };
