import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { empty } from "../../utilities/emptiness.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { visitedPerson } from "./person.ts";

/** What the patient has typed so far: a reload, a new sign-in or adding a relative must not cost it. */
export interface KeptAnswers<Answers = Record<string, string>> {
  activityid: Id | undefined;
  requestedFor: Id | undefined;
  answers: Answers;
  /** Some of them were there when the person was changed. */
  isAnsweredBefore?: boolean | undefined;
  /** By person: questionnaires answered as somebody who is not asked for at the moment. */
  ofOthers?: Record<string, Record<string, unknown>> | undefined;
  /** The request may have reached the clinic. */
  isUnanswered?: boolean;
}

export const keepAnswers = <Answers>(KIV: Kiv, requestForm: KeptAnswers<Answers>, ownerid?: Id): void =>
  changeVisit(KIV, { requestForm }, ownerid);

export const forgetAnswers = (KIV: Kiv): void => changeVisit(KIV, { requestForm: undefined });

export function findAnswers<Answers = Record<string, string>>(
  KIV: Kiv,
  { activityid }: DeferredObject,
): KeptAnswers<Answers> | undefined {
  const kept = readVisit(KIV, "requestForm") as KeptAnswers<Answers> | undefined;
  const isSame =
    kept &&
    String(kept.activityid) === String(activityid) &&
    // What staff have written down about one patient must not reach the next one.
    (!KIV.isAdminLoggedIn() || empty(kept.requestedFor) || String(kept.requestedFor) === String(visitedPerson(KIV)));
  return isSame ? kept : undefined;
}
