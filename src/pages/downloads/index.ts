import { isOn } from "../../core/envelope.ts";
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import { registerDownloadRecords } from "../../records/downloads.ts";
import { addRoutes } from "../../screen/index.ts";
import { PASSWORD_STEP, showDownloads } from "./controller.ts";
// For a clinic's own view that lets a person choose among several results.
import "./downloads-multiple-execute.hbs";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "downloads:show": [];
  }
}

export function register(KIV: Kiv): void {
  const [name, page] = ["DownloadsApp", "downloads"];
  KIV.registerSubApp({ name, page });
  registerDownloadRecords(KIV);

  const mayEnter = () => {
    if (KIV.isLoggedIn() || !isOn(KIV.config.getInstanceConfig("viewOptions")?.isLoginRequired)) return true;
    KIV.changePage("login", null, { anchor: { page, route: KIV.getCurrentRoute() } });
    return false;
  };
  const show = () => KIV.executeAction(name, () => showDownloads(KIV), [], mayEnter);
  KIV.addInitializer(() => addRoutes({ downloads: show, [PASSWORD_STEP]: show }));
  KIV.on("downloads:show", () => {
    KIV.navigate(page);
    show();
  });
}
