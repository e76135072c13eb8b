import type { Kiv } from "../../../core/kiv.ts";
import { loadPendingFamilyMember } from "../../../core/storage/pending-family-member.ts";
import type { View } from "../../../framework/index.ts";

const CHECK_INTERVAL_MS = 10_000;

/**
 * Removes the reminder about a family member as soon as the saved entry has expired, because the page may stay open for
 * longer.
 */
export function removeReminderOnExpiry(KIV: Kiv, view: View): void {
  const timer = setInterval(() => {
    if (!view.isDestroyed && loadPendingFamilyMember(KIV)) return;
    clearInterval(timer);
    if (view.isDestroyed) return;
    // Reloads the page only if the user has typed nothing. Otherwise only removes the reminder.
    const fields = view.findAll<HTMLInputElement>("input");
    if (fields.every(({ value, defaultValue }) => value === defaultValue))
      KIV.forceNavigate(KIV.getCurrentRoute() ?? "login");
    else for (const reminder of view.findAll(".qv-reminder")) reminder.remove();
  }, CHECK_INTERVAL_MS);
}
