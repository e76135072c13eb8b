import type { Kiv } from "../../core/kiv.ts";
import { getSessionStores } from "../../core/session/browser-session.ts";
import { parseStoredRecord } from "../../core/storage/web-storage.ts";
import { toIntegerOrZero } from "../../utilities/numbers.ts";

/** Limits of the session that all windows of the browser share. Timestamps are in ms. */
export interface SessionTimeouts {
  idle_timer?: number;
  idle_timer_duration?: number;
  absolute_timer?: number;
  /** The user has confirmed the warning, so it is not shown again. */
  absolute_accepted?: true;
}

/**
 * Loads the limits of the current session. Ignores those of an earlier session, which remain if the browser was closed.
 */
export function loadTimeouts(KIV: Kiv): SessionTimeouts {
  const { sessionid, ...record } = parseStoredRecord(KIV.permanentLocalStorage.get("timeouts") ?? null) ?? {};
  return sessionid && sessionid === KIV.getSessionid() ? record : {};
}

/** Saves changed limits and removes those that are undefined. Without a signed-in user, deletes all limits. */
export function saveTimeouts(KIV: Kiv, change: { [Name in keyof SessionTimeouts]: SessionTimeouts[Name] | undefined }) {
  if (KIV.isLoggedIn()) {
    const record = { ...loadTimeouts(KIV), ...change, sessionid: KIV.getSessionid() };
    for (const store of getSessionStores(KIV)) store.set("timeouts", JSON.stringify(record));
  } else if (KIV.permanentLocalStorage.has("timeouts")) {
    KIV.permanentLocalStorage.unset("timeouts");
  }
}

/** Converts the platform's timestamps and durations from seconds. Returns 0 if there is none. */
export const secondsToMilliseconds = (seconds: number | string | undefined): number => 1000 * toIntegerOrZero(seconds);
