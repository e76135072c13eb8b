import { escapeHtml } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { createPageLeftCheck } from "./page-left-check.ts";

/**
 * Who has sent a change from which page, and how that user learns the result. Create it before you send the request,
 * and pass it on as the request's `requestContext`.
 */
export interface RequestContext {
  /**
   * True while the user is still on the page. Only then may a response redirect, choose something on the page or open a
   * session.
   */
  isStillOnPage(): boolean;
  /** True unless another user has signed in. Also true after the user has signed out, except at a kiosk. */
  isSameUser(): boolean;
  /**
   * Shows the result to the user who has sent the change, and to no one else. After a page change the message begins
   * with the record's name. `name` replaces that name if the change has renamed the record.
   */
  notify(alert: AlertOptions, name?: string): void;
}

interface RequestSubject {
  /** Plain text that the user knows: "Follow-up visit, Mon 9 February, 09:00", "Jacopo Neri". */
  subjectName: string;
  /**
   * Identifies the record if its name may change, such as "visit:7001" for an appointment. A new alert replaces older
   * ones with the same subject.
   */
  subject?: string;
  /** Whether the page still shows this record, for pages that show several records in turn. */
  isShown?(): boolean;
}

export function createRequestContext(
  KIV: Kiv,
  { subjectName, subject = subjectName, isShown = () => true }: RequestSubject,
): RequestContext {
  const senderId = KIV.getLoggedUserId() || undefined;
  const hasLeftPage = createPageLeftCheck();
  // Removes alerts about earlier changes to this record, because they may no longer be true.
  if (subject) KIV.trigger("change:begins", subject);
  const isSender = () => (KIV.getLoggedUserId() || undefined) === senderId;
  const isStillOnPage = () => isSender() && !hasLeftPage() && isShown();
  // A signed-out user still counts as the same user. This is different at a kiosk, because the next visitor may already
  // be there.
  const isSameUser = () => isSender() || (!KIV.isLoggedIn() && !KIV.isKioskKiv());
  return {
    isStillOnPage,
    isSameUser,
    notify(alert, name = subjectName) {
      if (!isSameUser()) return;
      // Leaves out the name after the sign-out, because other people may see the screen.
      const shouldAddName = name && alert.msg && isSender();
      const msg = shouldAddName ? `${escapeHtml(name)}: ${alert.msg}` : alert.msg;
      KIV.execute("KIV:alert", { subject, ...alert, ...(!isStillOnPage() && { msg, isFromPreviousPage: true }) });
    },
  };
}

/** The kinds of data that several pages show, with the names of their cached responses. */
const CACHE_NAMES_BY_DATA_KIND = {
  appointments: ["search_reservations", "reservations"],
  family: [],
  patients: [],
  documents: [],
  messages: [],
};

export type SharedDataKind = keyof typeof CACHE_NAMES_BY_DATA_KIND;

declare module "../kiv.ts" {
  interface KivEventMap {
    /** Data were changed, or may have been. Pages that show them refresh in the background. */
    "data:changed": [data: SharedDataKind];
    /** A new change to this subject begins, so older alerts about it are removed. */
    "change:begins": [subject: string];
  }
}

/** Call this before fetching data that must be up to date. */
export function clearCachedResponses(KIV: Kiv, data: SharedDataKind): void {
  for (const name of CACHE_NAMES_BY_DATA_KIND[data]) KIV.clearResponseCacheItemsByJsonFn(name);
}

/** Call this after a change was made or may have been made, whichever page the user is on. */
export function invalidateData(KIV: Kiv, data: SharedDataKind): void {
  clearCachedResponses(KIV, data);
  KIV.trigger("data:changed", data);
}
