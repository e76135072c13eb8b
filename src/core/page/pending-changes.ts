import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { Id } from "../platform-data.ts";

/**
 * `notMade`: the change was not sent, or a check did not find it on the platform. `unknown`: no check could tell
 * whether the platform has made the change. In both cases the platform may still make a change that was sent.
 */
export type ChangeState = "sent" | "unknown" | "made" | "notMade" | "refused";

/** A change whose outcome is not known yet, as it is stored for the time after a reload. */
export interface PendingChange<Data extends object = object> {
  kind: string;
  /**
   * Identifies the changed record: "visit:7001" for an appointment. A new record has no id yet, so its subject contains
   * other data, such as the patient's name and birthday.
   */
  subject: string;
  /** The name that the user knows: "Follow-up visit, Mon 9 February". */
  subjectName: string;
  /** Only for staff, who may already be with another patient when the message appears. */
  patientName?: string | undefined;
  ownerid: Id | undefined;
  /** The changed values, but only those that are needed to check the change and to show a message about it. */
  data: Data;
  state: ChangeState;
  sentAt: number;
}

declare module "../kiv.ts" {
  interface KivEventMap {
    /** Fired when a change was sent, and whenever its state changes. */
    "change:state": [subject: string];
  }
}

/** The current user's pending changes by subject. The change tracker writes them, and pages read them. */
export const pendingChanges = new Map<string, PendingChange>();

export const isOwnChange = (KIV: Kiv, { ownerid }: PendingChange): boolean =>
  String(KIV.getLoggedUserId()) === String(ownerid);

/**
 * Older changes are ignored, because the outcome of some changes can never be known. Without this limit a phone would
 * check them at each start.
 */
const MAX_PENDING_CHANGE_AGE_MS = 96 * 3_600_000;

/**
 * Loads the current user's pending changes from the browser storage. Call this after another user has signed in, and
 * after a change was saved.
 */
export function loadPendingChanges(KIV: Kiv): void {
  const permanentChanges = isMobileApp() ? KIV.permanentLocalStorage.get("changes") : undefined;
  pendingChanges.clear();
  for (const entry of [...(permanentChanges ?? []), ...(KIV.localStorage.get("changes") ?? [])])
    if (isOwnChange(KIV, entry) && Date.now() - entry.sentAt < MAX_PENDING_CHANGE_AGE_MS)
      pendingChanges.set(entry.subject, entry);
}
