import { t } from "../../../../translations/translator.ts";
import { PayViewWithoutCardEditor } from "./pay-view-without-card-editor.ts";

/**
 * Base class for providers whose script renders its own form after the patient has tapped the button. If the script
 * cannot be loaded, the page returns to its previous state, and the patient can try again.
 */
export abstract class ProviderScriptView extends PayViewWithoutCardEditor {
  private hiddenElements: HTMLElement[] = [];

  /** Shows the provider's form. Rejects if the form cannot be loaded. */
  protected abstract open(): Promise<void>;

  /** Hides everything that `open` has shown. */
  protected close(): void {}

  /** Shows the elements that were hidden while the provider's form was open. */
  protected showHiddenElements(): void {
    this.KIV.TM.show(this.hiddenElements);
  }

  override async submitClicked(): Promise<void> {
    const { KIV } = this;
    if (!(await this.prepareForPayment())) return;
    this.hiddenElements = this.findAll("#paymentConditionContainer, #billing_information_container:not(.qv-hide)");
    KIV.TM.hide(this.hiddenElements);
    try {
      await this.open();
    } catch (error) {
      KIV.log(`payment form: ${error}`);
      if (this.isDestroyed) return;
      this.close();
      this.showHiddenElements();
      KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Loaded") });
    }
  }
}
