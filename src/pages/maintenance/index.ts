import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, View } from "../../screen/index.ts";
import "../../shell/icons.ts";
import "./maintenance.css";
import "./maintenance.hbs";

class Maintenance extends View {
  override template = "maintenance";
}

export function register(KIV: Kiv): void {
  const name = "MaintenanceApp";
  KIV.registerSubApp({ name, page: "maintenance", onStop: () => KIV.bodyRegion.reset() });
  const index = () => KIV.bodyRegion.show(new Maintenance());
  KIV.addInitializer(() => addRoutes({ maintenance: () => KIV.executeAction(name, index) }));
}
