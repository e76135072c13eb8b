import { getTimestamp } from "../../utilities/clock.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import type { Kiv } from "../kiv.ts";
import { isSessionLost } from "../requests/response-check.ts";

/** The shortest time between two renewals. Without it a session that ends at once would be renewed forever. */
const MIN_RENEWAL_INTERVAL_S = 60;

/** The latest renewal: the id of the expired session, and a promise of the id that replaces it. */
let latestRenewal: { endedSessionid: string; next: Promise<string | undefined> } | undefined;

/**
 * Signs in again with the stored password. Returns undefined if the user must sign in, or if another session has
 * already begun. Rejects if there is no response, so that the next request tries again.
 */
async function signInWithStoredPassword(KIV: Kiv, endedSessionid: string): Promise<string | undefined> {
  const data = await KIV.getLoginDataWithPassword();
  const now = getTimestamp();
  if (
    KIV.getSessionid() !== endedSessionid ||
    now - (KIV.localStorage.get("sessionRenewedAt") ?? 0) < MIN_RENEWAL_INTERVAL_S
  )
    return undefined;
  if (!data?.password) return undefined;
  if (await KIV.LM.doLogin(data, undefined, undefined, true, true)) {
    KIV.localStorage.set("sessionRenewedAt", now);
    return KIV.getSessionid();
  }
  if (!KIV.getLoginData()) return undefined;
  latestRenewal = undefined;
  throw new Error("The platform did not answer");
}

/**
 * Renews an expired session in the phone app, where users stay signed in until they sign out. Returns the new session
 * id, or undefined if the user must sign in.
 */
export async function renewSession(KIV: Kiv, endedSessionid: string): Promise<string | undefined> {
  if (latestRenewal?.endedSessionid !== endedSessionid)
    latestRenewal = { endedSessionid, next: signInWithStoredPassword(KIV, endedSessionid) };
  const nextSessionid = await latestRenewal.next;
  return nextSessionid === KIV.getSessionid() ? nextSessionid : undefined;
}

/**
 * Waits for a running renewal. Call this before another session is opened, otherwise the renewal could replace that
 * session.
 */
export const waitForRenewal = async (): Promise<unknown> => latestRenewal?.next.catch(() => {});

/** Prevents requests from before the sign-out from renewing the session. */
export async function preventRenewal(KIV: Kiv): Promise<void> {
  await waitForRenewal();
  latestRenewal = { endedSessionid: KIV.getSessionid() ?? "", next: Promise.resolve(undefined) };
}

/**
 * Asks the platform whether the session is still valid, and renews it if not. The phone app may have been in the
 * background for days, and users should not have to wait at their first tap.
 */
export async function checkAndRenewSession(KIV: Kiv): Promise<void> {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  const request = { searchPath: `users/${encodePathSegment(userid)}/sessions`, background: true };
  const response = await KIV.ajaxRest({ ...request, ajax: { options: { method: "GET" } } });
  if (isSessionLost(response)) KIV.checkAjaxResponse(response);
}
