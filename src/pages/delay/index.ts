import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, View } from "../../framework/index.ts";
import "./delay.hbs";
import "./delay.css";

class DelayView extends View {
  override template = "delay";

  constructor(private readonly KIV: Kiv) {
    super();
  }

  override data() {
    return { phone: this.KIV.config.getInstanceConfig("adminPhone") };
  }

  override events() {
    return { "click .js-appointments": () => this.KIV.goToMyReservations() };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
  }
}

/** Registers the page that a clinic links to in its messages to waiting patients when it is running late. */
export function register(KIV: Kiv): void {
  const name = "DelayApp";
  KIV.registerSubApp({ name, page: "delay" });
  const show = () => KIV.mainRegion.show(new DelayView(KIV), "never ages");
  KIV.addInitializer(() => addRoutes({ "delay(/*path)": () => KIV.executeAction(name, show) }));
}
