import type { Kiv } from "../../core/kiv.ts";
import { kitView } from "../../kit/index.ts";
import { addRoutes } from "../../screen/index.ts";
import { prescriptionsPage } from "./page.tsx";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "prescription:show": [];
  }
}

/** A search that begins with a prescription. */
export function register(KIV: Kiv): void {
  const name = "PrescriptionsApp";
  KIV.registerSubApp({ name, page: "prescriptions" });
  const show = () => KIV.executeAction(name, () => KIV.mainRegion.show(kitView(KIV, prescriptionsPage)));
  KIV.addInitializer(() => addRoutes({ prescriptions: show }));
  KIV.on("prescription:show", () => {
    KIV.navigate("prescriptions");
    show();
  });
}
