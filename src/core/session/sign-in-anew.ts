import { getTimestamp } from "../../utilities/clock.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { Kiv } from "../kiv.ts";
import { isSessionLost } from "../requests/answer-check.ts";

/** Seconds. Whose session ends as soon as it has begun would be signed in again for ever. */
const PAUSE = 60;

/** The latest session that has ended, and the one that took its place. */
let renewal: { ended: string; next: Promise<string | undefined> } | undefined;

/** Rejects where nobody has answered, so that the next request tries it again. */
async function renew(KIV: Kiv, ended: string): Promise<string | undefined> {
  const data = await KIV.getLoginDataWithPassword();
  const now = getTimestamp();
  if (KIV.getSessionid() !== ended || now - (KIV.localStorage.get("signedInAnewAt") ?? 0) < PAUSE) return undefined;
  if (!data?.password) return undefined;
  if (await KIV.LM.doLogin(data, undefined, undefined, true, true)) {
    KIV.localStorage.set("signedInAnewAt", now);
    return KIV.getSessionid();
  }
  if (!KIV.getLoginData()) return undefined;
  renewal = undefined;
  throw new Error("The platform did not answer");
}

/**
 * In the phone app a person stays signed in until they sign out. Where their session has ended it signs in by itself,
 * and nothing that they have begun is lost. Answers with the new session; nothing where only the person can sign in.
 */
export async function signInAnew(KIV: Kiv, ended: string): Promise<string | undefined> {
  if (renewal?.ended !== ended) renewal = { ended, next: renew(KIV, ended) };
  const next = await renewal.next;
  return next === KIV.getSessionid() ? next : undefined;
}

/** Settles once nobody is being signed in by the app: whoever comes by a link must not give way to the person before. */
export const untilSignedInAnew = async (): Promise<unknown> => renewal?.next.catch(() => {});

/** Whoever signs out is not signed in again by what was asked before. */
export async function stopSigningInAnew(KIV: Kiv): Promise<void> {
  await untilSignedInAnew();
  renewal = { ended: KIV.getSessionid() ?? "", next: Promise.resolve(undefined) };
}

/** The phone keeps the app for days, and nobody should wait for a new session once they do something. */
export async function askForSession(KIV: Kiv): Promise<void> {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  const request = { searchPath: `users/${pathSegment(userid)}/sessions`, background: true };
  const answer = await KIV.ajaxRest({ ...request, ajax: { options: { method: "GET" } } });
  if (isSessionLost(answer)) KIV.checkAjaxResponse(answer);
}
