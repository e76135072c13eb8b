import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { DeferredObject } from "../../services/deferred.ts";

/** What the patient has typed so far: a reload, a new sign-in or adding a relative must not cost it. */
export interface KeptAnswers<Answers = Record<string, string>> {
  /** Who was signed in: on a shared device the next person must not find it. */
  ownerid: Id | undefined;
  activityid: Id | undefined;
  requestedFor: Id | undefined;
  answers: Answers;
  /** The request may have reached the clinic. */
  isUnanswered?: boolean;
}

const KEY = "deferredAnswers";

export function keepAnswers<Answers>(KIV: Kiv, kept: KeptAnswers<Answers>): void {
  KIV.localStorage.set(KEY, kept);
  // It tells of a person's health, so it goes when that person signs out.
  KIV.setLocalStorageDisposable(KEY);
}

export const forgetAnswers = (KIV: Kiv): void => void KIV.localStorage.unset(KEY);

export function findAnswers<Answers = Record<string, string>>(
  KIV: Kiv,
  { activityid }: DeferredObject,
): KeptAnswers<Answers> | undefined {
  const kept = KIV.localStorage.get<KeptAnswers<Answers> | null>(KEY);
  const isSame =
    kept && String(kept.activityid) === String(activityid) && String(kept.ownerid) === String(KIV.getLoggedUserId());
  return isSame ? kept : undefined;
}
