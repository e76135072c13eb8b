import type { Id, ListReturn, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import type { RequestData, RequestMethod } from "../../core/requests/request-types.ts";
import { heard } from "../../shell/form-request.ts";
import { pathSegment } from "../../utilities/path-segment.ts";

/** One conversation of a patient with a doctor, as lists tell of it. */
export interface TalkIssue {
  id: Id;
  resourceid: Id;
  subject: string;
  /** 1 open, 0 closed. */
  status: number | string;
  /** As they are shown. */
  created: string;
  updated: string;
  /** Unix seconds. */
  updated_timestamp: number | string;
  user_name?: string;
  additional_info?: { last_modifierid?: Id | null } | null;
}

export interface TalkNote {
  text: string;
  senderid: Id;
  /** As it is shown; null for one that was written on the open page. */
  created: string | null;
}

export interface Conversation {
  id: Id;
  status: number | string;
  resource_name: string;
  subject?: string;
  /** For the doctor, who writes to this patient. */
  patient?: string;
  notes: TalkNote[];
}

export interface Question {
  resourceid: Id;
  subject: string;
  /** The first message. */
  note: string;
}

const ISSUES = "talkToDoctor/issues";

/** Settles in any case: without a value once the person has been told of an exception. */
const ask = <Value>(KIV: Kiv, searchPath: string, method: RequestMethod, data?: RequestData, outcome?: Outcome) => {
  const ajax = { options: { method }, data };
  const request = KIV.ajaxRest<Value>({ searchPath, ajax, background: true, outcome });
  return outcome === unasked ? request.catch(() => undefined) : heard(KIV, request, outcome);
};

type Answer<Value = unknown> = Promise<ResponseEnvelope<Value> | undefined>;

/** Nobody has asked for what is read again behind the page, so nobody hears why it does not come. */
export const unasked: Outcome = { isHere: () => false, isOurs: () => true, tell() {} };

/** What is read to learn of a change speaks through the `outcome` of that change. */
export const fetchIssues = (KIV: Kiv, outcome?: Outcome): Answer<ListReturn<TalkIssue>> =>
  ask(KIV, ISSUES, "GET", undefined, outcome);

export const fetchConversation = (KIV: Kiv, id: Id, outcome?: Outcome): Answer<Conversation> =>
  ask(KIV, `${ISSUES}/${pathSegment(id)}`, "GET", undefined, outcome);

export const startIssue = (KIV: Kiv, question: Question, outcome: Outcome): Answer =>
  ask(KIV, ISSUES, "POST", { ...question }, outcome);

export const sendNote = (KIV: Kiv, id: Id, note: string, outcome: Outcome): Answer =>
  ask(KIV, `${ISSUES}/${pathSegment(id)}`, "PUT", { note }, outcome);

export const closeIssue = (KIV: Kiv, id: Id, resourceid: Id, outcome: Outcome): Answer =>
  ask(KIV, `${ISSUES}/${pathSegment(id)}/_close`, "PUT", { resourceid }, outcome);
