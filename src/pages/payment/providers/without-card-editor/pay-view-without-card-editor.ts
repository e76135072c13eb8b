import { Pay } from "../../view/pay-view.ts";
import "../cards/brand-icons.ts";
import "./no-card-editor.hbs";

/**
 * Base class for providers with which users cannot add or change a card in the profile. Some of them can store a card
 * during a payment.
 */
export abstract class PayViewWithoutCardEditor extends Pay {
  override render(): this {
    if (!this.options.isCompletePayment) this.template = "no-card-editor";
    return super.render();
  }

  override events() {
    return { "click #closeProfilePaymentForm": () => void this.KIV.trigger("profile:edit"), ...super.events() };
  }

  override onShow(): void {
    if (!this.options.isCompletePayment) return;
    this.KIV.trigger("showBack", false);
    this.KIV.trigger("hideBottomBar", true);
  }

  back(): void {
    this.KIV.navigateBack();
  }
}
