import { getTimestamp } from "../../utilities/clock.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { Kiv } from "../kiv.ts";
import { isSessionLost } from "../requests/answer-check.ts";

/** Seconds. Whose session ends as soon as it has begun would be signed in again for ever. */
const PAUSE = 60;

/** Nobody is told anything any more before the next start. */
export let startsAnew = false;

/**
 * In the phone app a person stays signed in until they sign out: it signs in by itself when it starts. False where only
 * the person can sign in.
 */
export function signInAnew(KIV: Kiv): boolean {
  const now = getTimestamp();
  const before = KIV.localStorage.get("signedInAnewAt") ?? 0;
  if (!KIV.getLoginData()?.user || now - before < PAUSE) return false;
  KIV.resetSession({ isAwaited: true, keepsLoginData: true });
  KIV.localStorage.set("signedInAnewAt", now);
  startsAnew = true;
  KIV.refreshKIV();
  return true;
}

/** The phone keeps the app for days, and nobody should learn of their session's end by what they send. */
export async function askForSession(KIV: Kiv): Promise<void> {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  const request = { searchPath: `users/${pathSegment(userid)}/sessions`, background: true };
  const answer = await KIV.ajaxRest({ ...request, ajax: { options: { method: "GET" } } });
  if (isSessionLost(answer)) KIV.checkAjaxResponse(answer);
}
