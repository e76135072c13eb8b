import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { keepListPlace } from "../../shell/list-place.ts";

/**
 * Opens a part of the profile from the row that leads to it, for `goBackToProfile`. The list from which a booking has led
 * here, and which `goBackToList` finds, is another one.
 */
export function openPart(KIV: Kiv, open: () => void): void {
  keepListPlace(KIV);
  open();
  window.history.replaceState({ ...window.history.state, isFromProfile: true }, "");
}

/** False when this part was not opened from the profile. */
export function goBackToProfile(KIV: Kiv): boolean {
  const isFromProfile = Boolean(window.history.state?.isFromProfile);
  if (isFromProfile) KIV.navigateBack();
  return isFromProfile;
}

/** Said before the profile opens, it would be taken away. */
export function reopenProfile(KIV: Kiv, alert: AlertOptions): void {
  KIV.once("route:action", () => KIV.execute("KIV:alert", alert));
  KIV.trigger("profile:edit");
}
