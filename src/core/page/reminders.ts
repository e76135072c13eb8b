import type { View } from "../../screen/index.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { AlertRegion, alertOf } from "./regions.ts";

/**
 * What somebody is reminded of stands below the messages, and never in the place of what has become of their doing. It
 * goes with its page; where the next one reminds of the same, it stands still.
 */
export function reminders(KIV: Kiv): (name: string, alert: View & { model: AlertOptions }) => void {
  const shown: Record<string, AlertRegion> = {};
  // The guard reminds before its page takes the place of the one before.
  let ofNextPage: string[] = [];
  KIV.on("route:action", () => {
    for (const name in shown) if (!ofNextPage.includes(name)) shown[name]?.reset();
  });

  const makePlace = (name: string) => {
    const place = document.createElement("div");
    place.id = `reminder-${name}`;
    place.className = "qv-late-alert";
    KIV.alertRegion.el.after(place);
    return new AlertRegion(`#${place.id}`, () => {});
  };

  return (name, alert) => {
    shown[name] ??= makePlace(name);
    const region = shown[name];
    ofNextPage.push(name);
    queueMicrotask(() => {
      ofNextPage = [];
    });
    region.makeRoom();
    if (alertOf(region)?.msg !== alert.model.msg) region.show(alert);
  };
}
