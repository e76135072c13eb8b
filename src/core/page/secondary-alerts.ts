import type { View } from "../../framework/index.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { AlertRegion, getShownAlertOptions } from "./regions.ts";

/**
 * Returns a function that shows a secondary alert below the others, so that it never replaces the result of a change. A
 * secondary alert disappears with its page, unless the next page shows the same one.
 */
export function createSecondaryAlertDisplay(KIV: Kiv): (name: string, alert: View & { model: AlertOptions }) => void {
  const regionsByName: Record<string, AlertRegion> = {};
  // Alerts that the next page has shown just before the page change. They are kept when the others are removed.
  let nextPageAlertNames: string[] = [];
  KIV.on("route:action", () => {
    for (const name in regionsByName) if (!nextPageAlertNames.includes(name)) regionsByName[name]?.reset();
  });

  const createSecondaryAlertRegion = (name: string) => {
    const alertElement = document.createElement("div");
    alertElement.id = `secondary-alert-${name}`;
    alertElement.className = "qv-late-alert";
    KIV.alertRegion.el.after(alertElement);
    return new AlertRegion(`#${alertElement.id}`, () => {});
  };

  return (name, alert) => {
    regionsByName[name] ??= createSecondaryAlertRegion(name);
    const region = regionsByName[name];
    nextPageAlertNames.push(name);
    queueMicrotask(() => {
      nextPageAlertNames = [];
    });
    region.finishFadeOut();
    if (getShownAlertOptions(region)?.msg !== alert.model.msg) region.show(alert);
  };
}
