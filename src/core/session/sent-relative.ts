import type { Kiv, UserFields } from "../kiv.ts";

/**
 * Somebody who was sent for the family, and may be in it already as long as no answer has come. Nobody is sent once more
 * without a look there, also after a reload.
 */

const KEY = "relative_without_answer";

export interface SentRelative {
  holderid: string;
  named: Pick<UserFields, "fname" | "social_name" | "lname" | "lname_2">;
  /** Ids of the family before. */
  known: string[];
}

const holderOf = (KIV: Kiv) => String(KIV.getLoggedUserId() ?? "");

export function rememberSentRelative(KIV: Kiv, relative: Partial<UserFields>): void {
  const { fname, social_name, lname, lname_2 } = relative;
  const sent: SentRelative = {
    holderid: holderOf(KIV),
    named: { fname, social_name, lname, lname_2 },
    known: Object.keys(KIV.getLoggedUserData()?.parents ?? {}),
  };
  KIV.localStorage.set(KEY, sent);
  KIV.setLocalStorageDisposable(KEY);
}

export const forgetSentRelative = (KIV: Kiv): void => void KIV.localStorage.unset(KEY);

export function sentRelative(KIV: Kiv): SentRelative | undefined {
  const sent = KIV.localStorage.get(KEY);
  return sent?.holderid === holderOf(KIV) ? sent : undefined;
}
