/*
 * Registers the downloads page: its sub-app, its records and its two routes. The routes and the
 * downloads:show event lead to one show function, which passes the login check along with the
 * action.
 */
import { isFlagOn } from "../../core/platform-data.ts";
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { registerDownloadRecords } from "../../records/downloads.ts";
import { PASSWORD_ROUTE, showDownloads } from "./show-downloads.ts";
// Registers a template that only clinics with their own results page use. There the user can choose among several
// results.
import "./downloads-multiple-execute.hbs";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "downloads:show": [];
  }
}

export function register(KIV: Kiv): void {
  const [name, page] = ["DownloadsApp", "downloads"];
  KIV.registerSubApp({ name, page });
  registerDownloadRecords(KIV);

  // Guests may enter unless isLoginRequired is on. A refused guest is sent to the login page with
  // this page and the current route as anchor.
  const canEnter = () => {
    if (KIV.isLoggedIn() || !isFlagOn(KIV.config.getInstanceConfig("viewOptions")?.isLoginRequired)) return true;
    KIV.changePage("login", null, { anchor: { page, route: KIV.getCurrentRoute() } });
    return false;
  };
  const show = () => KIV.executeAction(name, () => showDownloads(KIV), [], canEnter);
  KIV.addInitializer(() => addRoutes({ downloads: show, [PASSWORD_ROUTE]: show }));
  KIV.on("downloads:show", () => {
    KIV.navigate(page);
    show();
  });
}
