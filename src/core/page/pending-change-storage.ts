import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { KeyValueStore } from "../storage/key-value-store.ts";
import { loadPendingChanges, type PendingChange, pendingChanges } from "./pending-changes.ts";

export const isPending = ({ state }: PendingChange) => state === "sent" || state === "unknown";

/**
 * Returns the changes of the current user that the platform may have made or may still make, including those from
 * before a reload or a new sign-in.
 */
export function getPendingChanges(KIV: Kiv): PendingChange[] {
  loadPendingChanges(KIV);
  return [...pendingChanges.values()];
}

/** Whether a change of this subject was sent and its outcome is not known yet. */
export const hasPendingChange = (KIV: Kiv, subject: string | undefined): boolean =>
  getPendingChanges(KIV).some((change) => change.subject === subject && isPending(change));

function updateStoredChanges(
  store: KeyValueStore<{ changes: PendingChange[] }>,
  entry: PendingChange,
  shouldStore: boolean,
): void {
  const otherChanges = (store.get("changes") ?? []).filter(({ subject }) => subject !== entry.subject);
  store.set("changes", shouldStore ? [...otherChanges, entry] : otherChanges);
}

/**
 * Saves the state of a change for the pages and for the next start of the app. Removes the change from storage when its
 * outcome is final.
 */
export function savePendingChange(KIV: Kiv, entry: PendingChange, mayStillArrive = false): void {
  // Saves the change for the user who has sent it, because that user's session may have ended since.
  const ownerStorage = KIV.localStorage.findUserSection(entry.ownerid);
  if (ownerStorage) updateStoredChanges(ownerStorage, entry, isPending(entry) || mayStillArrive);
  // Also stores the change permanently in the phone app, because phones may end the app at any time and delete the
  // window's storage.
  if (ownerStorage && entry.ownerid && isMobileApp())
    updateStoredChanges(KIV.permanentLocalStorage, entry, isPending(entry));
  loadPendingChanges(KIV);
  KIV.trigger("change:state", entry.subject);
}
