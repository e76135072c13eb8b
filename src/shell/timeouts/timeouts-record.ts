import type { Kiv } from "../../core/kiv.ts";
import { readRecord } from "../../core/memory/web-storage.ts";
import { storesOfSession } from "../../core/session/browser-session.ts";
import { wholeOrZero } from "../../utilities/numbers.ts";

/** What the windows of one browser share about the limits of their session; moments are milliseconds since 1970. */
export interface TimeoutsRecord {
  idle_timer?: number;
  idle_timer_duration?: number;
  absolute_timer?: number;
  /** The person knows that the session will end, and need not be warned again. */
  absolute_accepted?: true;
}

/**
 * A browser that is closed in the middle of a session leaves its record behind. It names its session, so that the next
 * one begins with fresh limits.
 */
export function readTimeouts(KIV: Kiv): TimeoutsRecord {
  const { sessionid, ...record } = readRecord(KIV.permanentLocalStorage.get("timeouts") ?? null) ?? {};
  return sessionid && sessionid === KIV.getSessionid() ? record : {};
}

/** Members set to undefined are removed. */
export function changeTimeouts(KIV: Kiv, change: { [Name in keyof TimeoutsRecord]: TimeoutsRecord[Name] | undefined }) {
  if (KIV.isLoggedIn()) {
    const record = { ...readTimeouts(KIV), ...change, sessionid: KIV.getSessionid() };
    for (const store of storesOfSession(KIV)) store.set("timeouts", JSON.stringify(record));
  } else if (KIV.permanentLocalStorage.has("timeouts")) {
    KIV.permanentLocalStorage.unset("timeouts");
  }
}

/** The platform gives moments and durations in seconds; 0 stands for none. */
export const toMilliseconds = (seconds: number | string | undefined): number => 1000 * wholeOrZero(seconds);
