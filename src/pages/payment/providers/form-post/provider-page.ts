/*
 * Serves as the base of payment views that can also appear in the profile. Without
 * `isCompletePayment`, it shows a substitute template and leaves the page's navigation bars alone.
 */
import { Pay } from "../../view/pay-view.ts";
import "../cards/brand-icons.ts";
import "./no-card-editor.hbs";

/** A payment page of a provider that keeps no cards for the profile. */
export abstract class ProviderPage extends Pay {
  override render(): this {
    // Must run before `super.render()`, which would otherwise use the subclass's template.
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
