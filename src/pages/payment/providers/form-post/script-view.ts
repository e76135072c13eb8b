import { t } from "../../../../phrases/translator.ts";
import { ProviderPage } from "./provider-page.ts";

/**
 * The provider's script draws its own form into the page once the patient has pressed the button. Where it does not
 * arrive the page is as it was, and the button loads it again.
 */
export abstract class ScriptView extends ProviderPage {
  private hidden: HTMLElement[] = [];

  /** Shows the provider's form. It rejects when that cannot be had. */
  protected abstract open(): Promise<void>;

  /** Takes away what `open` has shown so far. */
  protected close(): void {}

  /** The button and what stands around it, as before the provider's form. */
  protected showPage(): void {
    this.KIV.TM.show(this.hidden);
  }

  override async submitClicked(): Promise<void> {
    const { KIV } = this;
    if (!(await this.mayPay())) return;
    this.hidden = this.findAll("#paymentConditionContainer, #billing_information_container:not(.qv-hide)");
    KIV.TM.hide(this.hidden);
    try {
      await this.open();
    } catch (error) {
      KIV.log(`payment form: ${error}`);
      if (this.isDestroyed) return;
      this.close();
      this.showPage();
      KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Payment Not Loaded") });
    }
  }
}
