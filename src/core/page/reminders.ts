import type { View } from "../../screen/index.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { AlertRegion, getShownAlertOptions } from "./regions.ts";

/**
 * Returns a function that shows a reminder below the other alerts, so that it never replaces the result of a change. A
 * reminder disappears with its page, unless the next page shows the same reminder.
 */
export function createReminderDisplay(KIV: Kiv): (name: string, alert: View & { model: AlertOptions }) => void {
  const regionsByName: Record<string, AlertRegion> = {};
  // Reminders that the next page has shown just before the page change. They are kept when the others are removed.
  let nextPageReminders: string[] = [];
  KIV.on("route:action", () => {
    for (const name in regionsByName) if (!nextPageReminders.includes(name)) regionsByName[name]?.reset();
  });

  const createReminderRegion = (name: string) => {
    const reminderElement = document.createElement("div");
    reminderElement.id = `reminder-${name}`;
    reminderElement.className = "qv-late-alert";
    KIV.alertRegion.el.after(reminderElement);
    return new AlertRegion(`#${reminderElement.id}`, () => {});
  };

  return (name, alert) => {
    regionsByName[name] ??= createReminderRegion(name);
    const region = regionsByName[name];
    nextPageReminders.push(name);
    queueMicrotask(() => {
      nextPageReminders = [];
    });
    region.finishFadeOut();
    if (getShownAlertOptions(region)?.msg !== alert.model.msg) region.show(alert);
  };
}
