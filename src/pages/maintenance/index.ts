/*
 * Shows the maintenance page and asks the server once a minute whether the app can start again.
 * Opening the `maintenance` route runs the sub-app's action, which puts the view into the body
 * region; stopping the sub-app empties that region.
 */
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, View } from "../../framework/index.ts";
import "../../shell/icon-classes.ts";
import "./maintenance.css";
import "./maintenance.hbs";

const CHECK_INTERVAL_MS = 60_000;

class MaintenanceView extends View {
  override template = "maintenance";
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly KIV: Kiv) {
    super();
  }

  /** Reloads the app as soon as the maintenance is over, because a kiosk has no reload button. */
  override onShow(): void {
    this.timer = setInterval(async () => {
      if (!this.KIV.isMaintenanceMode) return;
      const ajax = { data: { isMobile: Number(this.KIV.config.isMobile()) } };
      const { result } = await this.KIV.ajaxRest({ fetch_fn: "start_new_kiv", ajax, background: true });
      // The view may have been closed while the request was under way, and clearing the timer does
      // not stop a request already sent.
      if (result === "OK" && !this.isDestroyed) this.KIV.refreshKIV();
    }, CHECK_INTERVAL_MS);
  }

  override onDestroy(): void {
    clearInterval(this.timer);
  }
}

export function register(KIV: Kiv): void {
  const name = "MaintenanceApp";
  KIV.registerSubApp({ name, page: "maintenance", onStop: () => KIV.bodyRegion.reset() });
  const index = () => KIV.bodyRegion.show(new MaintenanceView(KIV));
  KIV.addInitializer(() => addRoutes({ maintenance: () => KIV.executeAction(name, index) }));
}
