/*
 * Registers the messages page with its route and message records, and lets other code open it
 * through the "notifications:show" event. The route and the event share one function, which runs
 * the page under the sub-app's name.
 */
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { registerMessageRecords } from "../../records/message-records.ts";
import { showNotifications } from "./show-notifications.ts";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "notifications:show": [];
  }
}

export function register(KIV: Kiv): void {
  const name = "NotificationsApp";
  KIV.registerSubApp({ name, page: "notifications" });
  registerMessageRecords(KIV);
  const show = () => KIV.executeAction(name, () => showNotifications(KIV));
  KIV.addInitializer(() => addRoutes({ notifications: show }));
  KIV.on("notifications:show", () => {
    KIV.navigate("notifications");
    show();
  });
}
