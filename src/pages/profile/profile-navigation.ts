import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { saveListPosition } from "../../shell/list-position.ts";

/**
 * Opens a part of the profile and marks its history entry, so that `goBackToProfile` can return. `goBackToList` uses
 * another mark, because it returns to an interrupted booking.
 */
export function openProfilePart(KIV: Kiv, openPage: () => void): void {
  saveListPosition(KIV);
  openPage();
  window.history.replaceState({ ...window.history.state, isFromProfile: true }, "");
}

/** Goes back to the profile. Returns false if this part was not opened from there. */
export function goBackToProfile(KIV: Kiv): boolean {
  const isFromProfile = Boolean(window.history.state?.isFromProfile);
  if (isFromProfile) KIV.navigateBack();
  return isFromProfile;
}

/** Opens the profile and then shows the alert, because opening a page closes existing alerts. */
export function returnToProfileWithAlert(KIV: Kiv, alert: AlertOptions): void {
  KIV.once("route:action", () => KIV.execute("KIV:alert", alert));
  KIV.trigger("profile:edit");
}
