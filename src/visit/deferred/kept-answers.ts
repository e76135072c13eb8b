import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { UploadedDocument } from "../../kit/clinic/upload-document.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import type { UnfinishedWork } from "../../shell/words-question.ts";
import { empty } from "../../utilities/emptiness.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { findWritten, forgetWritten, keepWritten, nameOfWritten } from "../written.ts";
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
  /** Set if the user has written something, so that a sign-out asks about it. */
  work?: UnfinishedWork | undefined;
}

type Asked = Pick<KeptAnswers, "activityid" | "requestedFor">;

const nameOf = (KIV: Kiv, { activityid, requestedFor }: Asked, ownerid?: Id) =>
  nameOfWritten(KIV, "request", requestedFor, activityid, ownerid);

/** Without the contacts that the app has filled in: they may be corrected in the profile on the way. */
export function withoutOwnContacts<Value>(KIV: Kiv, answers: Record<string, Value>): Record<string, Value> {
  const { email, phone } = KIV.getLoggedUserData() ?? {};
  const own: Record<string, unknown> = { communication_email: email, communication_phone: phone };
  const isOwn = ([name, value]: [string, Value]) => name in own && (value || "") === (own[name] || "");
  return Object.fromEntries(Object.entries(answers).filter((answer) => !isOwn(answer)));
}

export function keepAnswers<Answers>(
  KIV: Kiv,
  requestForm: KeptAnswers<Answers>,
  ownerid?: Id,
  files: UploadedDocument[] = [],
): void {
  const { activityid } = requestForm;
  const name = nameOf(KIV, requestForm, ownerid);
  if (name) keepWritten(KIV, name, requestForm, files, ownerid);
  changeVisit(KIV, { requestForm: name ? undefined : requestForm }, ownerid);
  KIV.localStorage.of(ownerid)?.memory.set("requestFiles", name ? undefined : { activityid, files });
}

/** `asked`: what staff have asked for, and for which patient. */
export function forgetAnswers(KIV: Kiv, asked?: Asked): void {
  changeVisit(KIV, { requestForm: undefined });
  if (asked) forgetWritten(KIV, nameOf(KIV, asked));
}

const findOfPatient = <Answers>(KIV: Kiv, { activityid }: DeferredObject) =>
  findWritten<KeptAnswers<Answers>>(KIV, nameOf(KIV, { activityid, requestedFor: visitedPerson(KIV) }));

export function findAnswers<Answers = Record<string, string>>(
  KIV: Kiv,
  request: DeferredObject,
): KeptAnswers<Answers> | undefined {
  const written = findOfPatient<Answers>(KIV, request);
  if (written) return written.form;
  const kept = readVisit(KIV, "requestForm") as KeptAnswers<Answers> | undefined;
  const isSame =
    kept &&
    String(kept.activityid) === String(request.activityid) &&
    // What staff have written down about one patient must not reach the next one.
    (!KIV.isAdminLoggedIn() || empty(kept.requestedFor) || String(kept.requestedFor) === String(visitedPerson(KIV)));
  return isSame ? kept : undefined;
}

/** The files that go with these answers, until the page is loaded anew. */
export function takeFilesOfAnswers(KIV: Kiv, request: DeferredObject): UploadedDocument[] | undefined {
  const kept = KIV.localStorage.memory.take("requestFiles");
  return findOfPatient(KIV, request)?.files ?? (kept?.activityid === request.activityid ? kept?.files : undefined);
}
